#include "app/core/drawing.h"

#include <gtest/gtest.h>

#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

TEST(DrawingTest, APictureIsCutAboutItsMiddle) {
  EXPECT_EQ(GetFillCropRect({100, 100}, {300, 200}), Rect::At(50, 0, 200, 200));
  EXPECT_EQ(GetFillCropRect({300, 100}, {300, 200}), Rect::At(0, 50, 300, 100));
  EXPECT_EQ(GetFillCropRect({30, 20}, {300, 200}), Rect::At(0, 0, 300, 200));
}

// Whether there is something at each corner of a shape of 60 x 60, from the upper left clockwise.
TEST(DrawingLookTest, ABubbleHasOneSquareCorner) {
  const OffscreenWindow window(100, 100);
  window.device().SetTextScale(1);
  const Point corners[] = {{21, 21}, {78, 21}, {78, 78}, {21, 78}};
  for (int square = 0; square < 4; ++square) {
    window.device().Clear(0xFF000000);
    window.device().Begin2D();
    FillRoundRectCorners(Rect::At(20, 20, 60, 60), 0, {1, 1, 1, 1}, kCardCorner,
                         static_cast<Corner>(square));
    window.device().End2D();
    const PixelBuffer pixels = window.ReadPixels();
    for (int i = 0; i < 4; ++i) {
      // The rows are read from below.
      const uint8_t* const pixel = pixels.Row(99 - corners[i].y) + 4 * corners[i].x;
      EXPECT_EQ(pixel[0], i == square ? 255 : 0) << i << " of " << square;
    }
  }
}

}  // namespace
}  // namespace quorli
