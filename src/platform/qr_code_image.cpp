/*
 * Encodes a text into a grid of dark and light modules, which Render enlarges to pixels. Scale and
 * text can be set in either order, since they only meet there.
 */
#include "platform/qr_code_image.h"

#include <qrencode.h>

#include <algorithm>

#include "kit/base/debug_log.h"

namespace quorli {

bool QRCodeImage::Encode(const std::string& text) {
  // Version 0 lets the library choose the smallest size that fits.
  QRcode* const code = QRcode_encodeString(text.c_str(), 0, QR_ECLEVEL_M, QR_MODE_8, 1);
  if (!code) {
    DebugLog("No QR code can hold these %zu bytes", text.size());
    return false;
  }
  modules_ = code->width;
  dark_.resize(modules_ * modules_);
  // The lowest bit is the colour; the others describe the module's role.
  std::transform(code->data, code->data + dark_.size(), dark_.begin(),
                 [](uint8_t module) { return module & 1; });
  QRcode_free(code);
  return true;
}

void QRCodeImage::SetScale(int pixels) { scale_ = std::max(1, pixels); }

PixelBuffer QRCodeImage::Render() const {
  const int side = GetPixelSize();
  PixelBuffer pixels(side, side, 3);
  for (int y = 0; y < side; ++y) {
    uint8_t* out = pixels.Row(side - 1 - y);
    for (int x = 0; x < side; ++x) {
      // At scale 4 with 21 modules a side, y = 9 and x = 6 give 2 * 21 + 1 = 43.
      const bool dark = dark_[y / scale_ * modules_ + x / scale_];
      out = std::fill_n(out, 3, dark ? 0 : 255);
    }
  }
  return pixels;
}

}  // namespace quorli
