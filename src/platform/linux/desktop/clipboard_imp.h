#pragma once

#include <optional>
#include <string>

#include "kit/base/clipboard.h"

namespace quorli {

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

  std::optional<std::string> GetText() override;
  bool SetText(const std::string& text) override;
  bool HasBitmap() override;
  void GetBitmap(std::function<void(const PastedPicture& picture)> on_picture) override;
  bool SetBitmap(const std::string& image_file) override;

 private:
  const PictureType* picture_type_ = nullptr;  // that HasBitmap has found
};

}  // namespace quorli
