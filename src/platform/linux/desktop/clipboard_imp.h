#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "kit/base/clipboard.h"

namespace quorli {

// Another program's answer.
struct ClipboardReply {
  int64_t asked_at = 0;
  bool has_come = false;
  std::optional<std::string> content;
  Clipboard::TextHandler on_late;  // of whoever doesn't wait any more
};

// The desktop's clipboard, by GTK, which starts with the first copy or paste. SDL stays out of it:
// two owners in one process would wait for each other. Only without an X display SDL keeps the
// texts.
class ClipboardImp final : public Clipboard {
 public:
  struct PictureType {
    const char* content_type;
    const char* ending;
  };

  // What was copied outlives the program where the desktop has a clipboard manager.
  ~ClipboardImp() override;

  void GetText(TextHandler on_text) override;
  bool SetText(const std::string& text) override;
  bool HasBitmap() override;
  void GetBitmap(std::function<void(const PastedPicture& picture)> on_picture) override;
  bool SetBitmap(const std::string& image_file) override;

 private:
  // False without an X display.
  bool Start();
  void AskForTypes();
  bool OfferOurs();

  // The content types of what was copied. They are asked for at once, and not only when it is
  // pasted: a program that is busy by then isn't waited for.
  std::shared_ptr<ClipboardReply> types_;
  const PictureType* picture_type_ = nullptr;  // that HasBitmap has found
};

}  // namespace quorli
