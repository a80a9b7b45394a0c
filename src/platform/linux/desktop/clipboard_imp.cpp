#include "platform/linux/desktop/clipboard_imp.h"

#include <SDL.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <memory>
#include <utility>

#include "kit/base/debug_log.h"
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

using ReplyPtr = std::shared_ptr<ClipboardReply>;

// So long the program stands still, so that what is typed next comes behind the text.
constexpr int kReplyMilliseconds = 200;
constexpr guint kPictureMilliseconds = 20'000;

// The best first. The last is for all others, which nobody here can read.
constexpr ClipboardImp::PictureType kPictureTypes[] = {
    {"image/png", ".png"}, {"image/jpeg", ".jpg"}, {"image/webp", ".webp"},
    {"image/bmp", ".bmp"}, {"image/gif", ".gif"},  {"image/", ""}};

GtkClipboard* GetGtkClipboard() { return gtk_clipboard_get(GDK_SELECTION_CLIPBOARD); }

void Finish(gpointer pointer, std::optional<std::string> content) {
  const std::unique_ptr<ReplyPtr> reply(static_cast<ReplyPtr*>(pointer));
  (*reply)->content = std::move(content);
  (*reply)->has_come = true;
  if (!(*reply)->on_late) return;
  RunOnMainThread([on_late = std::exchange((*reply)->on_late, nullptr), reply = *reply] {
    on_late(reply->content);
  });
}

// GTK calls back exactly once, with the pointer that `ask` has been given.
ReplyPtr Ask(const std::function<void(gpointer)>& ask) {
  const auto reply = std::make_shared<ClipboardReply>();
  reply->asked_at = g_get_monotonic_time();
  ask(new ReplyPtr(reply));
  return reply;
}

// Whether it has come.
bool WaitFor(const ClipboardReply& reply) {
  const auto waited = static_cast<int>((g_get_monotonic_time() - reply.asked_at) / 1000);
  if (!reply.has_come && waited < kReplyMilliseconds) {
    GtkHost::WaitUntil([&] { return reply.has_come; }, kReplyMilliseconds - waited);
  }
  return reply.has_come;
}

// GTK gives up by itself, after half a minute.
void WhenAnswered(ClipboardReply& reply, Clipboard::TextHandler handler) {
  if (WaitFor(reply)) return handler(reply.content);
  DebugLog("The program that keeps the clipboard is slow");
  reply.on_late = [handler = std::move(handler)](const std::optional<std::string>& content) {
    if (!content) PostNotice(Text::CopyWasKept);
    handler(content);
  };
}

void OnText(GtkClipboard*, const char* text, gpointer reply) {
  Finish(reply, text ? std::optional<std::string>(text) : std::nullopt);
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
  if (!types_) return;
  g_signal_handlers_disconnect_by_data(GetGtkClipboard(), this);
  gtk_clipboard_store(GetGtkClipboard());
}

bool ClipboardImp::Start() {
  if (!GtkHost::Init()) return false;
  if (types_) return true;
  const auto on_copied = +[](GtkClipboard*, GdkEvent*, ClipboardImp* self) { self->AskForTypes(); };
  g_signal_connect(GetGtkClipboard(), "owner-change", G_CALLBACK(on_copied), this);
  AskForTypes();
  return true;
}

void ClipboardImp::AskForTypes() {
  types_ = Ask([](gpointer reply) {
    gtk_clipboard_request_targets(GetGtkClipboard(), OnContentTypes, reply);
  });
}

void ClipboardImp::GetText(TextHandler on_text) {
  if (Start()) {
    const bool is_late = !WaitFor(*ReplyPtr(types_));
    return WhenAnswered(*ReplyPtr(types_), [=](const auto& types) {
      if (!types) return on_text({});
      // Some programs hand over their picture to whoever asks for a text.
      if (FindPictureType(*types)) {
        if (is_late) PostNotice(Text::CopyWasKept);  // HasBitmap didn't know of it
        return on_text({});
      }
      const ReplyPtr reply =
          Ask([](gpointer reply) { gtk_clipboard_request_text(GetGtkClipboard(), OnText, reply); });
      WhenAnswered(*reply, on_text);
    });
  }
  if (!SDL_HasClipboardText()) return on_text({});
  char* const text = SDL_GetClipboardText();
  const std::string result = text;
  SDL_free(text);
  on_text(result);
}

bool ClipboardImp::SetText(const std::string& text) {
  if (!Start()) return SDL_SetClipboardText(text.c_str()) == 0;
  gtk_clipboard_set_text(GetGtkClipboard(), text.data(), static_cast<int>(text.size()));
  return OfferOurs();
}

bool ClipboardImp::HasBitmap() {
  const bool is_known = Start() && WaitFor(*ReplyPtr(types_));
  picture_type_ = is_known ? FindPictureType(types_->content.value_or("")) : nullptr;
  return picture_type_;
}

void ClipboardImp::GetBitmap(std::function<void(const PastedPicture& picture)> on_picture) {
  if (!picture_type_) return on_picture({});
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
  if (!Start()) return false;
  std::optional<PixelBuffer> pixels = LoadImageFile(image_file);
  if (!pixels) return false;
  MirrorPixels(*pixels, false, true);  // GTK begins at the top
  GBytes* const bytes = g_bytes_new(pixels->bytes.data(), pixels->bytes.size());
  GdkPixbuf* const picture =
      gdk_pixbuf_new_from_bytes(bytes, GDK_COLORSPACE_RGB, pixels->HasAlpha(), 8, pixels->width,
                                pixels->height, static_cast<int>(pixels->RowSize()));
  gtk_clipboard_set_image(GetGtkClipboard(), picture);
  g_object_unref(picture);
  g_bytes_unref(bytes);
  return OfferOurs();
}

// Returns whether the clipboard is ours now.
bool ClipboardImp::OfferOurs() {
  gtk_clipboard_set_can_store(GetGtkClipboard(), nullptr, 0);
  AskForTypes();
  return gdk_selection_owner_get(GDK_SELECTION_CLIPBOARD) != nullptr;
}

}  // namespace quorli
