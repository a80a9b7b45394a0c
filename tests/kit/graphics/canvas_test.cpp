/*
 * Tests what a canvas draws, mostly by comparing the window with a picture of one letter per
 * pixel. The canvas covers a control whose corner is at (1, 1), so its coordinates are one less
 * than those of the picture. Drawing starts from the pen, which MoveTo sets, and color, opacity
 * and clip rectangle stay in force until they are changed.
 */
#include "kit/graphics/canvas.h"

#include <algorithm>

#include "kit/graphics/bitmap.h"
#include "tests/kit/graphics/drawing_fixture.h"

namespace quorli {
namespace {

constexpr Color kWhiteColor{1, 1, 1, 1};

class CanvasTest : public DrawingTest {
 protected:
  CanvasTest() {
    canvas_.SetBounds({1, 1, 11, 5});
    canvas_.color = kWhiteColor;
  }

  // Opaque pixels of the letters that the pictures show, from the top left.
  void Paint(Bitmap& bitmap, int width, std::string_view letters) {
    PixelBuffer pixels(width, static_cast<int>(letters.size()) / width, 3);
    for (size_t i = 0; i < letters.size(); ++i) {
      // Rows go from the bottom up while the letters start at the top: of "rgbw" with width 2, the
      // b at index 2 lands in row 2 - 1 - 1 = 0, column 0.
      uint8_t* pixel = pixels.Row(pixels.height - 1 - static_cast<int>(i) / width) + i % width * 3;
      pixel[0] = letters[i] == 'r' || letters[i] == 'w' ? 255 : 0;
      pixel[1] = letters[i] == 'g' || letters[i] == 'w' ? 255 : 0;
      pixel[2] = letters[i] == 'b' || letters[i] == 'w' ? 255 : 0;
    }
    ASSERT_TRUE(bitmap.CreateFromPixels(std::move(pixels)));
  }

  Canvas canvas_;
};

TEST_F(CanvasTest, DrawsFromTheControlsCorner) {
  EXPECT_EQ(Show([&] {
              canvas_.MoveTo(0, 0);
              canvas_.LineTo(3, 0);
              canvas_.color.a = 0;
              canvas_.LineTo(9, 3);  // invisible, and the pen stays
              canvas_.color = {1, 0, 0, 1};
              // Starts at (3, 0), over the end of the white line. Had the invisible line moved the
              // pen, this one would start at (9, 3).
              canvas_.LineTo(3, 2);
              // The clip is in the control's coordinates too: of the square from 4 to 9 only x = 5
              // and 6 remain, columns 6 and 7 of the picture.
              canvas_.SetClipRect(Rect{5, 0, 7, 4});
              EXPECT_EQ(canvas_.GetClipRect(), (Rect{5, 0, 7, 4}));
              const Point square[] = {{4, 1}, {9, 1}, {9, 3}, {4, 3}};
              canvas_.FillPolygon(square);
              canvas_.SetClipRect(std::nullopt);
              canvas_.opacity = 0;
              canvas_.FillRect(9, 9);
            }),
            R"(
............
.wwwr.......
....r.rr....
....r.rr....
............
............)");
}

TEST_F(CanvasTest, ImagesAreCutStretchedFlippedAndTurned) {
  Bitmap bitmap;
  Paint(bitmap, 2, "rgbw");
  EXPECT_EQ(Show([&] {
              KW_Image image;
              image.bitmap = &bitmap;
              // An image may start outside the bounds: this is the window's first pixel.
              canvas_.MoveTo(-1, -1);
              canvas_.DrawImage(image);
              image.flip = Flip::kHorizontal;
              canvas_.MoveTo(2, -1);
              canvas_.DrawImage(image);
              image.flip = Flip::kVertical;
              canvas_.MoveTo(5, -1);
              canvas_.DrawImage(image);
              // The vertical flip is still set and comes first: bw over rg, turned clockwise, is
              // rb over gw.
              image.rotation = 90;
              canvas_.MoveTo(8, -1);
              canvas_.DrawImage(image);
              // Replaces the whole image, so flip and rotation are gone. The uv are left, top,
              // width and height, which makes this the right half, g over w.
              image = {.uv = {0.5f, 0, 0.5f, 1}, .bitmap = &bitmap};
              canvas_.MoveTo(-1, 2);
              canvas_.DrawImage(image);
              image.uv = {};
              image.stretch = true;
              canvas_.MoveTo(1, 2);
              canvas_.DrawImageSized(4, 2, image);
              canvas_.MoveTo(7, 2);
              canvas_.StretchDraw(2, 2, bitmap);
            }),
            R"(
rg.gr.bw.rb.
bw.wb.rg.gw.
............
g.r??g..rg..
w.b??w..bw..
............)");
}

TEST_F(CanvasTest, PlateKeepsItsCornersAtEverySize) {
  Bitmap plate;
  Paint(plate, 6, "rggggrgwwwwggwwwwggwwwwggwwwwgrggggr");
  const auto draw = [&](int width, int height) {
    return Show([&] {
      KW_Image image;
      image.bitmap = &plate;
      image.stretch = true;
      // The outer 2 pixels on each side keep their size and only the middle stretches: a width of
      // 9 is 2 + 5 + 2, and at 4 no middle is left.
      image.corner = 2;
      canvas_.MoveTo(0, 0);
      canvas_.DrawImageSized(width, height, image);
    });
  };
  EXPECT_EQ(draw(9, 4), R"(
............
.rgggggggr..
.gwwwwwwwg..
.gwwwwwwwg..
.rgggggggr..
............)");
  EXPECT_EQ(draw(4, 5), R"(
............
.rggr.......
.gwwg.......
.gwwg.......
.gwwg.......
.rggr.......)");
  // A bitmap that is drawn at half its size has corners half as large: one pixel of mixed colours.
  plate.SetDisplaySize({3, 3});
  draw(9, 4);
  EXPECT_NE(PixelAt(1, 1), kRed);
  EXPECT_EQ(PixelAt(2, 2), kWhite);
}

TEST_F(CanvasTest, ImageColorsMultiplyAndBrightnessAdds) {
  Bitmap bitmap;
  Paint(bitmap, 1, "w");
  KW_Image image;
  image.bitmap = &bitmap;
  // Otherwise the single pixel would not reach (5, 3), where the result is read.
  image.stretch = true;
  image.color = {1, 0.5f, 0.5f, 0.5f};
  const auto draw = [&](bool tint) {
    Draw([&] {
      canvas_.color = {0, 0, 1, 1};
      canvas_.MoveTo(0, 0);
      canvas_.FillRect(10, 4);
      canvas_.color = {0.5f, 1, 1, 1};
      canvas_.DrawImage(image, tint);
    });
    return PixelAt(5, 3);
  };
  const auto expect_near = [](PackedColor color, int red, int green, int blue) {
    EXPECT_NEAR(color & 0xFF, red, 3);
    EXPECT_NEAR(color >> 8 & 0xFF, green, 3);
    EXPECT_NEAR(color >> 16 & 0xFF, blue, 3);
  };
  // Half the image over blue: red 1 * 0.5, green 0.5 * 0.5, and blue 0.5 * 0.5 + 0.5 = 0.75, about
  // 192. The tint then halves red to 64.
  expect_near(draw(false), 128, 64, 192);
  expect_near(draw(true), 64, 64, 192);
  image.brightness = true;
  // Brightness adds without dimming what is below: blue 64 + 255 stops at 255.
  expect_near(draw(false), 128, 64, 255);
  canvas_.opacity = 0.5f;
  expect_near(draw(false), 64, 32, 255);
  EXPECT_EQ(bitmap.GetTexture()->blend_mode, bitmap.blend_mode()) << "it was only borrowed";
}

TEST_F(CanvasTest, TextStandsWhereItsFontSays) {
  using enum HorizontalAlign;
  // The text is a block of 4 x 2, and the pen is at (5, 3) in the window. Right alignment gives x
  // = 5 - 4 = 1, and bottom gives y = 3 - 2 = 1. Here kAuto acts as the middle for centered text
  // and as the top for the others.
  const struct {
    HorizontalAlign horizontal;
    VerticalAlign vertical;
    Point corner;
  } kCases[] = {
      {kLeft, VerticalAlign::kAuto, {5, 3}},   {kRight, VerticalAlign::kAuto, {1, 3}},
      {kCenter, VerticalAlign::kAuto, {3, 2}}, {kCenter, VerticalAlign::kTop, {3, 3}},
      {kLeft, VerticalAlign::kBottom, {5, 1}}, {kRight, VerticalAlign::kMiddle, {1, 2}},
  };
  device_.SetShapeFont(std::make_unique<BlockFont>());
  canvas_.font.size = 2;
  for (const auto& test : kCases) {
    canvas_.font.align = test.horizontal;
    canvas_.font.vertical_align = test.vertical;
    const std::string picture = Show([&] {
      canvas_.MoveTo(4, 2);
      canvas_.TextOut("\xFF\xFF");
    });
    // The picture starts with a line break, hence the - 1, and 12 letters with their line break
    // make 13 to a row.
    const int first = static_cast<int>(picture.find('w')) - 1;
    EXPECT_EQ((Point{first % 13, first / 13}), test.corner) << picture;
    EXPECT_EQ(std::count(picture.begin(), picture.end(), 'w'), 8);
  }
}

}  // namespace
}  // namespace quorli
