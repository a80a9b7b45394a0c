/*
 * Keeps text and a picture's file name in two public fields, which a test can fill or inspect
 * directly, so the system's clipboard stays untouched.
 */
#pragma once

#include <optional>
#include <string>

#include "kit/base/clipboard.h"

namespace quorli {

// Nobody else sees what is on it.
class MemoryClipboard : public Clipboard {
 public:
  std::optional<std::string> GetText() override { return text; }
  bool SetText(const std::string& new_text) override {
    text = new_text;
    return true;
  }
  bool HasBitmap() override { return picture_file.has_value(); }
  void GetBitmap(std::function<void(const PastedPicture& picture)> on_picture) override {
    // Runs before GetBitmap returns, with an empty file name when there is no picture.
    on_picture({.file = picture_file.value_or("")});
  }

  std::optional<std::string> text;
  std::optional<std::string> picture_file;
};

}  // namespace quorli
