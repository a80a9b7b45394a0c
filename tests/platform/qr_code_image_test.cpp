#include "platform/qr_code_image.h"

#include <gtest/gtest.h>
#include <zbar.h>

namespace quorli {
namespace {

// What a phone's camera would make of it: the picture on white paper.
std::string ReadCode(const PixelBuffer& code, int border) {
  const int side = code.width + 2 * border;
  std::string paper(side * side, '\xFF');
  for (int y = 0; y < code.height; ++y) {
    for (int x = 0; x < code.width; ++x) {
      paper[(side - 1 - border - y) * side + border + x] = code.Row(y)[3 * x];
    }
  }
  zbar::Image image(side, side, "Y800", paper.data(), paper.size());
  zbar::ImageScanner().scan(image);
  return image.symbol_begin() == image.symbol_end() ? "" : image.symbol_begin()->get_data();
}

TEST(QRCodeImageTest, IsReadBack) {
  QRCodeImage code;
  for (const std::string text : {"https://quorli.example/join/10723515?from=%E7%A4%BE", "1"}) {
    ASSERT_TRUE(code.Encode(text));
    code.SetScale(4);
    const PixelBuffer pixels = code.Render();
    EXPECT_EQ(pixels.width, code.GetPixelSize());
    EXPECT_EQ(ReadCode(pixels, 4 * 4), text);
  }
}

TEST(QRCodeImageTest, RefusesWhatDoesNotFit) {
  QRCodeImage code;
  EXPECT_FALSE(code.Encode(""));
  EXPECT_FALSE(code.Encode(std::string(3000, 'x')));
}

}  // namespace
}  // namespace quorli
