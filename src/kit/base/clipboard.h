#pragma once

#include <memory>
#include <optional>
#include <string>

namespace quorli {

// The system's clipboard, for the main thread. The platform's implementation is installed at start.
class Clipboard {
 public:
  virtual ~Clipboard() = default;

  // Nothing when the clipboard holds no text.
  virtual std::optional<std::string> GetText() = 0;
  virtual bool SetText(const std::string& text) = 0;

  // The clipboard's picture, written to a new file whose path is the answer. Nothing when there is
  // a text as well: tables and documents bring a picture of themselves, but the text is what is
  // meant.
  virtual std::optional<std::string> GetBitmap() { return std::nullopt; }
  virtual bool SetBitmap(const std::string& image_file) { return false; }
};

// Null before a clipboard is installed.
Clipboard* GetClipboard();
void SetClipboard(std::unique_ptr<Clipboard> clipboard);

}  // namespace quorli
