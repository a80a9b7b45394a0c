#pragma once

#include <string>
#include <vector>

#include "kit/graphics/pixel_buffer.h"

namespace quorli {

// A text as a pattern that phones read. It has no border; readers want one of four modules.
class QRCodeImage {
 public:
  // False for a text that is too long or empty.
  bool Encode(const std::string& text);

  // Pixels of a module's side, 1 at first.
  void SetScale(int pixels);
  // Pixels of the whole side.
  int GetPixelSize() const { return modules_ * scale_; }
  // Black on white, without alpha.
  PixelBuffer Render() const;

 private:
  int modules_ = 0;  // of a side
  int scale_ = 1;
  std::vector<bool> dark_;  // row by row from the top
};

}  // namespace quorli
