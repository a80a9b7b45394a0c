#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace quorli {

struct PastedPicture {
  std::string file = {};       // empty when there is none
  bool is_unreadable = false;  // otherwise the other program has kept it
};

// The system's clipboard, for the main thread. The platform's implementation is installed at start.
class Clipboard {
 public:
  virtual ~Clipboard() = default;

  // Waits for the other program, for a few seconds at most. Nothing when there is no text.
  virtual std::optional<std::string> GetText() = 0;
  virtual bool SetText(const std::string& text) = 0;

  // Whether there is a picture, and no text: tables and documents bring a picture of themselves,
  // but the text is what is meant.
  virtual bool HasBitmap() { return false; }
  // Then hands it over, at once or later: a large one takes the other program some time.
  virtual void GetBitmap(std::function<void(const PastedPicture& picture)> on_picture) {
    on_picture({});
  }
  virtual bool SetBitmap(const std::string& image_file) { return false; }
};

// Null before a clipboard is installed.
Clipboard* GetClipboard();
void SetClipboard(std::unique_ptr<Clipboard> clipboard);

}  // namespace quorli
