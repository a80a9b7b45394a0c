#include "platform/linux/desktop/clipboard_imp.h"

#include <SDL.h>
#include <gtk/gtk.h>

#include <cstdio>
#include <memory>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/graphics/image_file.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/media_folder.h"

namespace quorli {
namespace {

// Another program's answer. It may come after we have given up waiting.
struct Reply {
  bool has_come = false;
  std::optional<std::string> content;
};
using ReplyPtr = std::shared_ptr<Reply>;

// The best first.
constexpr struct {
  const char* content_type;
  const char* ending;
} kPictureTypes[] = {{"image/png", ".png"}, {"image/jpeg", ".jpg"}, {"image/bmp", ".bmp"}};

GtkClipboard* GetGtkClipboard() { return gtk_clipboard_get(GDK_SELECTION_CLIPBOARD); }

void Finish(gpointer pointer, std::optional<std::string> content) {
  const std::unique_ptr<ReplyPtr> reply(static_cast<ReplyPtr*>(pointer));
  (*reply)->content = std::move(content);
  (*reply)->has_come = true;
}

// GTK calls back exactly once, with the pointer that `ask` has been given.
std::optional<std::string> WaitForReply(const std::function<void(gpointer)>& ask) {
  const auto reply = std::make_shared<Reply>();
  ask(new ReplyPtr(reply));
  if (!GtkHost::WaitUntil([&] { return reply->has_come; })) {
    DebugLog("The program that keeps the clipboard doesn't answer");
  }
  return std::move(reply->content);
}

void OnText(GtkClipboard*, const char* text, gpointer reply) {
  Finish(reply, text ? std::optional<std::string>(text) : std::nullopt);
}

void OnContent(GtkClipboard*, GtkSelectionData* data, gpointer reply) {
  const int size = gtk_selection_data_get_length(data);
  const auto* bytes = reinterpret_cast<const char*>(gtk_selection_data_get_data(data));
  Finish(reply, size > 0 ? std::optional(std::string(bytes, size)) : std::nullopt);
}

std::optional<std::string> GetContent(const char* content_type) {
  return WaitForReply([&](gpointer reply) {
    gtk_clipboard_request_contents(GetGtkClipboard(), gdk_atom_intern(content_type, FALSE),
                                   OnContent, reply);
  });
}

// All content types in one text, each between line breaks.
void OnContentTypes(GtkClipboard*, GdkAtom* types, int count, gpointer reply) {
  std::string list = "\n";
  for (int i = 0; i < count; ++i) {
    char* const name = gdk_atom_name(types[i]);
    list.append(name) += '\n';
    g_free(name);
  }
  Finish(reply, std::move(list));
}

std::string GetContentTypes() {
  return WaitForReply([](gpointer reply) {
           gtk_clipboard_request_targets(GetGtkClipboard(), OnContentTypes, reply);
         })
      .value_or("");
}

bool IsOurs() { return gdk_selection_owner_get(GDK_SELECTION_CLIPBOARD) != nullptr; }

}  // namespace

ClipboardImp::~ClipboardImp() {
  if (GtkHost::IsRunning()) gtk_clipboard_store(GetGtkClipboard());
}

std::optional<std::string> ClipboardImp::GetText() {
  if (GtkHost::Init()) {
    return WaitForReply(
        [](gpointer reply) { gtk_clipboard_request_text(GetGtkClipboard(), OnText, reply); });
  }
  if (!SDL_HasClipboardText()) return std::nullopt;
  char* const text = SDL_GetClipboardText();
  const std::string result = text;
  SDL_free(text);
  return result;
}

bool ClipboardImp::SetText(const std::string& text) {
  if (!GtkHost::Init()) return SDL_SetClipboardText(text.c_str()) == 0;
  gtk_clipboard_set_text(GetGtkClipboard(), text.data(), static_cast<int>(text.size()));
  gtk_clipboard_set_can_store(GetGtkClipboard(), nullptr, 0);
  return IsOurs();
}

std::optional<std::string> ClipboardImp::GetBitmap() {
  if (!GtkHost::Init()) return std::nullopt;
  const std::string types = GetContentTypes();
  if (types.find("\nUTF8_STRING\n") != std::string::npos) return std::nullopt;
  for (const auto& [content_type, ending] : kPictureTypes) {
    if (types.find("\n" + std::string(content_type) + "\n") == std::string::npos) continue;
    const std::string path = MakeMediaPath("pasted", ending);
    const std::optional<std::string> picture = GetContent(content_type);
    if (!picture || !SaveFileAtomically(path, *picture)) return std::nullopt;
    if (ReadImageInfo(path)) return path;
    std::remove(path.c_str());
    return std::nullopt;
  }
  return std::nullopt;
}

bool ClipboardImp::SetBitmap(const std::string& image_file) {
  if (!GtkHost::Init()) return false;
  std::optional<PixelBuffer> pixels = LoadImageFile(image_file);
  if (!pixels) return false;
  MirrorPixels(*pixels, false, true);  // GTK begins at the top
  GBytes* const bytes = g_bytes_new(pixels->bytes.data(), pixels->bytes.size());
  GdkPixbuf* const picture =
      gdk_pixbuf_new_from_bytes(bytes, GDK_COLORSPACE_RGB, pixels->HasAlpha(), 8, pixels->width,
                                pixels->height, static_cast<int>(pixels->RowSize()));
  gtk_clipboard_set_image(GetGtkClipboard(), picture);
  gtk_clipboard_set_can_store(GetGtkClipboard(), nullptr, 0);
  g_object_unref(picture);
  g_bytes_unref(bytes);
  return IsOurs();
}

}  // namespace quorli
