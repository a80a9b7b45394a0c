#include "platform/linux/desktop/clipboard_imp.h"

#include <SDL.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <memory>
#include <utility>

#include "kit/base/files/file_system.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/base/tasks/own_thread.h"
#include "kit/graphics/image_file.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/media_folder.h"
#include "platform/service.h"
#include "texts/common.h"

namespace quorli {
namespace {

constexpr guint kPictureMilliseconds = 20'000;

// The best first. The last is for all others, which nobody here can read.
constexpr ClipboardImp::PictureType kPictureTypes[] = {
    {"image/png", ".png"}, {"image/jpeg", ".jpg"}, {"image/webp", ".webp"},
    {"image/bmp", ".bmp"}, {"image/gif", ".gif"},  {"image/", ""}};

std::string g_own_picture;  // the file, while the clipboard has it from this program

GtkClipboard* GetGtkClipboard() { return gtk_clipboard_get(GDK_SELECTION_CLIPBOARD); }

// Another program's answer. It may still come when nobody waits for it any more.
struct Answer {
  bool has_come = false;
  std::optional<std::string> content = {};
};
using AnswerPtr = std::shared_ptr<Answer>;

void Finish(gpointer pointer, std::optional<std::string> content) {
  const std::unique_ptr<AnswerPtr> answer(static_cast<AnswerPtr*>(pointer));
  **answer = {.has_come = true, .content = std::move(content)};
}

void OnText(GtkClipboard*, const char* text, gpointer answer) {
  Finish(answer, text ? std::optional<std::string>(text) : std::nullopt);
}

// All content types in one text, each between line breaks.
void OnContentTypes(GtkClipboard*, GdkAtom* types, int count, gpointer answer) {
  std::string list = "\n";
  for (int i = 0; i < count; ++i) {
    char* const name = gdk_atom_name(types[i]);
    list.append(name) += '\n';
    g_free(name);
  }
  Finish(answer, std::move(list));
}

// The program stands still meanwhile, so that what is typed next comes behind the text. GTK answers
// each request once, in the end by itself.
std::optional<std::string> Ask(const std::function<void(gpointer answer)>& request) {
  const auto answer = std::make_shared<Answer>();
  request(new AnswerPtr(answer));
  if (!GtkHost::WaitUntil([&] { return answer->has_come; })) PostNotice(Text::CopyWasKept);
  return answer->content;
}

std::optional<std::string> AskForTypes() {
  return Ask([](gpointer answer) {
    gtk_clipboard_request_targets(GetGtkClipboard(), OnContentTypes, answer);
  });
}

// Null when there is no picture, or a text beside it.
const ClipboardImp::PictureType* FindPictureType(const std::string& types) {
  if (types.find("\nUTF8_STRING\n") != std::string::npos) return nullptr;
  const auto* const found = std::ranges::find_if(kPictureTypes, [&](const auto& type) {
    const std::string end = *type.ending ? "\n" : "";
    return types.find("\n" + std::string(type.content_type) + end) != std::string::npos;
  });
  return found != std::end(kPictureTypes) ? found : nullptr;
}

// Ends with the picture or with the time for it, whichever comes first.
class PictureRequest {
 public:
  using Handler = std::function<void(const PastedPicture& picture)>;

  PictureRequest(const char* ending, Handler on_picture)
      : path(MakeMediaPath("pasted", ending)), on_picture_(std::move(on_picture)) {}

  void Finish(const PastedPicture& picture) {
    if (const Handler on_picture = std::exchange(on_picture_, nullptr)) on_picture(picture);
  }

  const std::string path;

 private:
  Handler on_picture_;
};
using PictureRequestPtr = std::shared_ptr<PictureRequest>;

// Returns whether the clipboard is ours now.
bool KeepForOthers() {
  gtk_clipboard_set_can_store(GetGtkClipboard(), nullptr, 0);
  return gdk_selection_owner_get(GDK_SELECTION_CLIPBOARD) != nullptr;
}

PastedPicture SavePicture(const std::string& path, const std::string& content) {
  if (SaveFileAtomically(path, content) && ReadImageInfo(path)) return {.file = path};
  std::remove(path.c_str());
  return {.is_unreadable = true};
}

void OnPicture(GtkClipboard*, GtkSelectionData* data, gpointer pointer) {
  const std::unique_ptr<PictureRequestPtr> request(static_cast<PictureRequestPtr*>(pointer));
  const int size = gtk_selection_data_get_length(data);
  if (size <= 0) return (*request)->Finish({});
  const auto* const bytes = reinterpret_cast<const char*>(gtk_selection_data_get_data(data));
  RunOnOwnThread([request = *request, content = std::string(bytes, size)] {
    const PastedPicture picture = SavePicture(request->path, content);
    RunOnMainThread([=] { request->Finish(picture); });
  });
}

}  // namespace

ClipboardImp::~ClipboardImp() {
  if (GtkHost::IsRunning()) gtk_clipboard_store(GetGtkClipboard());
}

std::optional<std::string> ClipboardImp::GetText() {
  if (GtkHost::Init()) {
    const std::optional<std::string> types = AskForTypes();
    // Some programs hand over their picture to whoever asks for a text.
    if (!types || FindPictureType(*types)) return std::nullopt;
    return Ask(
        [](gpointer answer) { gtk_clipboard_request_text(GetGtkClipboard(), OnText, answer); });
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
  return KeepForOthers();
}

bool ClipboardImp::HasBitmap() {
  picture_type_ = GtkHost::Init() ? FindPictureType(AskForTypes().value_or("")) : nullptr;
  return picture_type_;
}

void ClipboardImp::GetBitmap(std::function<void(const PastedPicture& picture)> on_picture) {
  if (!picture_type_) return on_picture({});
  if (!g_own_picture.empty()) return on_picture({.file = g_own_picture});
  if (!*picture_type_->ending) return on_picture({.is_unreadable = true});
  const auto request =
      std::make_shared<PictureRequest>(picture_type_->ending, std::move(on_picture));
  const auto give_up = +[](gpointer request) -> gboolean {
    (*static_cast<PictureRequestPtr*>(request))->Finish({});
    return G_SOURCE_REMOVE;
  };
  const auto forget = +[](gpointer request) { delete static_cast<PictureRequestPtr*>(request); };
  g_timeout_add_full(G_PRIORITY_DEFAULT, kPictureMilliseconds, give_up,
                     new PictureRequestPtr(request), forget);
  gtk_clipboard_request_contents(GetGtkClipboard(),
                                 gdk_atom_intern(picture_type_->content_type, FALSE), OnPicture,
                                 new PictureRequestPtr(request));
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
  // The clipboard alone holds it, until something else is copied.
  g_object_weak_ref(G_OBJECT(picture), +[](gpointer, GObject*) { g_own_picture.clear(); }, nullptr);
  g_own_picture = image_file;
  g_object_unref(picture);
  g_bytes_unref(bytes);
  return KeepForOthers();
}

}  // namespace quorli
