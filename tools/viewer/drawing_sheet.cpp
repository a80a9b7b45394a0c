/*
 * Draws one sheet that shows the drawing functions side by side, each sample with a caption
 * beneath it. DrawDrawingSheet builds a Sheet, which paints its two test bitmaps in memory, and
 * then runs its sections from top to bottom between Begin2D and End2D. Most samples draw through a
 * fresh Canvas from CanvasAt, so their colours and fonts don't carry over; others call the device
 * directly. Line width, transform and the blend mode of the shared ball do outlast a sample, so
 * whoever changes them sets them back.
 */
#include "tools/viewer/drawing_sheet.h"

#include <cmath>
#include <numbers>
#include <vector>

#include "kit/graphics/bitmap.h"
#include "kit/graphics/canvas.h"

namespace quorli {
namespace {

constexpr Color kInk{0.12f, 0.17f, 0.22f, 1};
constexpr Color kPrimary{0.06f, 0.39f, 0.52f, 1};
constexpr Color kAccent{0.96f, 0.73f, 0.25f, 1};
constexpr Color kMuted{0.37f, 0.4f, 0.46f, 1};
constexpr Color kWhiteColor{1, 1, 1, 1};

// How much of a pixel lies inside a disc.
float DiscCoverage(float x, float y, float center, float radius) {
  // Measured at the pixel's middle, with an edge one pixel wide: for a radius of 16 a distance of
  // 15.5 gives 1, 16 gives a half and 16.5 gives 0. The centre is the same on both axes.
  return std::clamp(radius - std::hypot(x - center, y - center) + 0.5f, 0.0f, 1.0f);
}

// A ball lit from the upper left, so that it shows how it is turned.
PixelBuffer PaintBall(int size) {
  PixelBuffer pixels(size, size, 4);
  const float middle = static_cast<float>(size) / 2;
  for (int row = 0; row < size; ++row) {
    for (int column = 0; column < size; ++column) {
      const float x = static_cast<float>(column) + 0.5f;
      // Runs against the rows: for a size of 96, row 0 gets 95.5 and row 95 gets 0.5. The light at
      // 28.8 on both axes is thus near column 28 and row 67.
      const float y = static_cast<float>(size - row) - 0.5f;
      const float light =
          std::max(0.0f, 1 - std::hypot(x - middle * 0.6f, y - middle * 0.6f) / size);
      // The radius is one less than half the size, so that the soft edge ends inside the bitmap.
      const PackedColor color = PackColor({0.2f + 0.8f * light, 0.3f + 0.5f * light, 0.55f,
                                           DiscCoverage(x, y, middle, middle - 1)});
      // The lowest byte of the packed colour goes first.
      for (int c = 0; c < 4; ++c) pixels.Row(row)[column * 4 + c] = color >> (8 * c) & 0xFF;
    }
  }
  return pixels;
}

// White, with round corners of 16 pixels.
PixelBuffer PaintPlate() {
  PixelBuffer pixels(40, 40, 4);
  for (int row = 0; row < 40; ++row) {
    for (int column = 0; column < 40; ++column) {
      // How far the pixel lies beyond the flat middle, columns 16 to 23, where this is negative
      // and counts as 0. Column 0 gets 15.5: halfway down the edge that is still opaque, but in
      // the corner the distance is about 21.9 and the pixel stays clear.
      const float x = std::abs(static_cast<float>(column) - 19.5f) - 4;
      const float y = std::abs(static_cast<float>(row) - 19.5f) - 4;
      const float alpha = DiscCoverage(std::max(x, 0.0f), std::max(y, 0.0f), 0, 16);
      uint8_t* pixel = pixels.Row(row) + column * 4;
      pixel[0] = pixel[1] = pixel[2] = 255;
      pixel[3] = static_cast<uint8_t>(alpha * 255);
    }
  }
  return pixels;
}

class Sheet {
 public:
  explicit Sheet(RenderDevice& device) : device_(device) {
    ball_.CreateFromPixels(PaintBall(96));
    ball_.SetBlendMode(BlendMode::kAlpha);
    plate_.CreateFromPixels(PaintPlate());
    plate_.SetBlendMode(BlendMode::kAlpha);
  }

  // The numbers are the tops of the sections. A section that grows has to push the later ones
  // down: the seven styles of DrawTexts, 45 apart, reach from 180 to 495, just short of the next
  // at 510.
  void Draw() {
    DrawShapes(20);
    DrawTexts(180);
    DrawAlignments(510);
    DrawImages(655);
    DrawBlending(925);
    DrawFreeGeometry(1120);
  }

 private:
  Canvas CanvasAt(int x, int y, int width, int height) {
    Canvas canvas;
    canvas.SetBounds(Rect::At(x, y, width, height));
    canvas.color = kPrimary;
    canvas.font.size = 18;
    canvas.font.color = kInk;
    return canvas;
  }

  // The canvas has no size, so the text is centred on x and hangs down from y.
  void Name(int x, int y, const char* name) {
    Canvas canvas = CanvasAt(x, y, 0, 0);
    canvas.font.size = 12;
    canvas.font.color = kMuted;
    canvas.font.align = HorizontalAlign::kCenter;
    canvas.font.vertical_align = VerticalAlign::kTop;
    canvas.MoveTo(0, 0);
    canvas.TextOut(name);
  }

  void DrawShapes(int y) {
    Canvas canvas = CanvasAt(20, y, 100, 100);
    for (int i = 0; i < 12; ++i) {
      // Steps of 15 degrees. Half a turn is enough, since each line runs through the middle to
      // both sides: the first from (2, 50) to (98, 50), the seventh straight up and down.
      const double angle = i * std::numbers::pi / 12;
      const int dx = static_cast<int>(std::lround(48 * std::cos(angle)));
      const int dy = static_cast<int>(std::lround(48 * std::sin(angle)));
      canvas.MoveTo(50 - dx, 50 - dy);
      canvas.LineTo(50 + dx, 50 + dy);
    }
    Name(70, y + 110, "LineTo");

    device_.SetLineWidth(2);
    canvas = CanvasAt(140, y, 100, 100);
    canvas.MoveTo(0, 0);
    canvas.FrameRect(99, 99);
    canvas.MoveTo(10, 90);
    canvas.LineTo(90, 10);
    // The width belongs to the device, not to the canvas. Left at 2, it would also thicken the
    // lines of later samples.
    device_.SetLineWidth(1);
    canvas.MoveTo(10, 10);
    canvas.FrameRect(30, 30);
    Name(190, y + 110, "FrameRect, 2 / 1");

    canvas = CanvasAt(260, y, 100, 100);
    canvas.MoveTo(0, 0);
    canvas.FillRect(100, 60);
    canvas.color = kAccent.WithAlpha(0.5f);
    canvas.MoveTo(20, 40);
    canvas.FillRect(60, 60);
    Name(310, y + 110, "FillRect");

    canvas = CanvasAt(380, y, 100, 100);
    const Point star[] = {{50, 0}, {98, 35}, {80, 92}, {20, 92}, {2, 35}};
    canvas.FillPolygon(star);
    Name(430, y + 110, "FillPolygon");

    std::vector<Vertex> round;
    // A rectangle with round corners, 19 points to each. Dividing by 18.0 includes both ends of
    // every quarter turn: point 0 is at (600, y + 70), point 18 at (570, y + 100), and point 19
    // begins the next corner at (530, y + 100). The straight sides come from joining the corners.
    for (int i = 0; i < 76; ++i) {
      const int quarter = i / 19;
      const double angle = (quarter + i % 19 / 18.0) * std::numbers::pi / 2;
      round.push_back(
          {static_cast<float>((quarter == 0 || quarter == 3 ? 570 : 530) + 30 * std::cos(angle)),
           static_cast<float>((quarter < 2 ? y + 70 : y + 30) + 30 * std::sin(angle))});
    }
    // The device has a colour of its own for these calls, so it is set before each.
    device_.SetColor(PackColor(kAccent));
    device_.FillPolygon(round);
    device_.SetColor(PackColor(kInk));
    device_.DrawLineLoop(round);
    Name(550, y + 110, "DrawLineLoop");

    canvas = CanvasAt(620, y, 110, 45);
    canvas.color = {0.5f, 0.6f, 0.65f, 1};
    canvas.MoveTo(0, 0);
    canvas.FillRect(111, 46);
    canvas.DrawBevel(110, 45, false);
    canvas.SetBounds(Rect::At(620, y + 55, 110, 45));
    canvas.MoveTo(0, 0);
    canvas.FillRect(111, 46);
    canvas.DrawBevel(110, 45, true);
    Name(675, y + 110, "DrawBevel");
  }

  void DrawTexts(int y) {
    // The changes are plain function pointers, so their lambdas can't capture anything.
    const struct {
      const char* text;
      void (*change)(KW_Font&);
    } kStyles[] = {
        {"晚安，明天見 Good night 123 😀", [](KW_Font&) {}},
        {"粗體 Bold 123", [](KW_Font& font) { font.bold = true; }},
        {"斜體 Italic 123", [](KW_Font& font) { font.italic = true; }},
        {"底線 Underline gjpqy", [](KW_Font& font) { font.underline = true; }},
        {"外框 Outline 123 😀",
         [](KW_Font& font) {
           font.outline = true;
           font.color = kAccent;
         }},
        {"陰影 Shadow 123",
         [](KW_Font& font) {
           font.shadow = true;
           font.shadow_color = kAccent;
         }},
        {"半透明 Half 123 😀", [](KW_Font& font) { font.color.a = 0.5f; }},
    };
    int top = y;
    for (const auto& style : kStyles) {
      Canvas canvas = CanvasAt(20, top, 350, 40);
      style.change(canvas.font);
      // Its extent, which the text must fill exactly.
      const Size size = canvas.TextExtent(style.text);
      canvas.color = {0, 0, 0, 0.06f};
      canvas.MoveTo(0, 0);
      canvas.FillRect(size.width, size.height);
      canvas.TextOut(style.text);
      top += 45;
    }

    top = y;
    for (const int size : {9, 12, 15, 18, 24, 36, 48}) {
      Canvas canvas = CanvasAt(400, top, 340, 80);
      canvas.font.size = size;
      canvas.MoveTo(0, 0);
      canvas.TextOut("社群 " + std::to_string(size) + " 存股小島 Quorli");
      // Follows the letter height of each size, so that the lines don't need a table of positions.
      top += canvas.GetLetterSize().height + 2;
    }
  }

  void DrawAlignments(int y) {
    const struct {
      const char* text;
      HorizontalAlign horizontal;
      VerticalAlign vertical;
    } kAlignments[] = {
        {"左上", HorizontalAlign::kLeft, VerticalAlign::kAuto},
        {"右上", HorizontalAlign::kRight, VerticalAlign::kAuto},
        {"正中", HorizontalAlign::kCenter, VerticalAlign::kAuto},
        {"中上", HorizontalAlign::kCenter, VerticalAlign::kTop},
        {"左下", HorizontalAlign::kLeft, VerticalAlign::kBottom},
        {"右中", HorizontalAlign::kRight, VerticalAlign::kMiddle},
    };
    int x = 70;
    for (const auto& alignment : kAlignments) {
      // Without a size, the canvas is just the point that the text is aligned to. The red cross
      // drawn over it afterwards marks that point.
      Canvas canvas = CanvasAt(x, y + 40, 0, 0);
      canvas.font.align = alignment.horizontal;
      canvas.font.vertical_align = alignment.vertical;
      canvas.MoveTo(0, 0);
      canvas.TextOut(alignment.text);
      canvas.color = {0.8f, 0.2f, 0.2f, 1};
      canvas.MoveTo(-50, 0);
      canvas.LineTo(50, 0);
      canvas.MoveTo(0, -35);
      canvas.LineTo(0, 35);
      x += 120;
    }
    Name(375, y + 85, "TextOut: align, vertical_align");
  }

  void DrawImages(int y) {
    const struct {
      const char* name;
      void (*change)(KW_Image&);
    } kImages[] = {
        {"DrawImage", [](KW_Image&) {}},
        {"color", [](KW_Image& image) { image.color = {1, 0.6f, 0.3f, 1}; }},
        {"alpha", [](KW_Image& image) { image.color.a = 0.4f; }},
        {"flip", [](KW_Image& image) { image.flip = Flip::kHorizontal; }},
        {"flip", [](KW_Image& image) { image.flip = Flip::kVertical; }},
        {"rotation 30", [](KW_Image& image) { image.rotation = 30; }},
        {"uv", [](KW_Image& image) { image.uv = {0, 0, 0.5f, 0.75f}; }},
    };
    int x = 10;
    for (const auto& each : kImages) {
      // A new image for each sample, or the changes would add up.
      KW_Image image;
      image.bitmap = &ball_;
      each.change(image);
      Canvas canvas = CanvasAt(x, y, 96, 96);
      canvas.MoveTo(0, 0);
      canvas.DrawImage(image);
      Name(x + 48, y + 98, each.name);
      x += 105;
    }

    x = 20;
    KW_Image plate;
    plate.bitmap = &plate_;
    plate.stretch = true;
    plate.color = kPrimary;
    // The same 16 pixels that PaintPlate rounds.
    plate.corner = 16;
    // The painted size first, then two larger ones. The last is narrower than two corners
    // together, 24 against 32, to show what becomes of them when they don't fit.
    for (const Size size : {Size{40, 40}, Size{90, 60}, Size{200, 80}, Size{24, 24}}) {
      Canvas canvas = CanvasAt(x, y + 130, size.width, size.height);
      canvas.MoveTo(0, 0);
      canvas.DrawImage(plate);
      x += size.width + 15;
    }
    Name(220, y + 215, "corner 16");
    // The same plate stretched as a whole, for comparison.
    plate.corner = 0;
    Canvas canvas = CanvasAt(440, y + 130, 140, 80);
    canvas.MoveTo(0, 0);
    canvas.DrawImage(plate);
    Name(510, y + 215, "corner 0");
    canvas = CanvasAt(600, y + 130, 0, 0);
    canvas.color = kWhiteColor;
    canvas.MoveTo(0, 0);
    canvas.StretchDraw(60, 60, ball_);
    canvas.MoveTo(70, 0);
    canvas.StretchDraw(30, 30, ball_);
    canvas.MoveTo(110, 0);
    canvas.StretchDraw(16, 16, ball_);
    Name(670, y + 215, "StretchDraw");
  }

  void DrawBlending(int y) {
    int x = 20;
    for (const auto& [mode, name] :
         {std::pair{BlendMode::kOpaque, "kOpaque"}, std::pair{BlendMode::kAlpha, "kAlpha"},
          std::pair{BlendMode::kAdditive, "kAdditive"}}) {
      Canvas canvas = CanvasAt(x, y, 130, 130);
      // Stripes of 13 pixels with gaps as wide, so that each mode is seen over colour and over the
      // white sheet.
      for (int i = 0; i < 130; i += 26) {
        canvas.MoveTo(0, i);
        canvas.FillRect(130, 13);
      }
      ball_.SetBlendMode(mode);
      canvas.color = kWhiteColor;
      // Centres the ball of 96 pixels: (130 - 96) / 2 = 17.
      canvas.MoveTo(17, 17);
      canvas.Draw(ball_);
      // The mode is kept in the bitmap, which later samples draw too and expect to blend by alpha.
      ball_.SetBlendMode(BlendMode::kAlpha);
      Name(x + 65, y + 135, name);
      x += 150;
    }

    Canvas canvas = CanvasAt(x, y, 130, 130);
    canvas.MoveTo(0, 0);
    canvas.FrameRect(130, 130);
    // One pixel in from the frame's left and top. The text, the ball and the triangle below all
    // reach past the area, so that there is something to cut off.
    canvas.SetClipRect(Rect{1, 1, 130, 130});
    canvas.font.size = 36;
    canvas.MoveTo(-20, 20);
    canvas.TextOut("剪下來的字");
    canvas.color = kWhiteColor;
    canvas.MoveTo(70, 60);
    canvas.Draw(ball_);
    const Point triangle[] = {{-20, 90}, {60, 100}, {20, 150}};
    canvas.color = kAccent;
    canvas.FillPolygon(triangle);
    // Lifted before the caption, which lies below the clipped area.
    canvas.SetClipRect(std::nullopt);
    Name(x + 65, y + 135, "SetClipRect");
  }

  void DrawFreeGeometry(int y) {
    const auto at = [y](int x, int dy) {
      return Vertex{static_cast<float>(x), static_cast<float>(y + dy)};
    };
    // A strip needs its corners in zigzag, left and right sides in turn from top to bottom: the
    // first three points make one triangle, the last three the other. The upper right corner is
    // clear, so the colour fades out towards it.
    const ColoredVertex strip[] = {{at(20, 0), PackColor(kPrimary)},
                                   {at(20, 130), PackColor(kAccent)},
                                   {at(150, 0), PackColor(kPrimary.WithAlpha(0))},
                                   {at(150, 130), PackColor(kAccent)}};
    device_.DrawColoredVertices(strip, Primitive::kTriangleStrip);
    Name(85, y + 135, "DrawColoredVertices");

    device_.SetColor(0xFFFFFFFF);
    // The middle comes first, then the rim from the left over the top and the right to the bottom.
    // That makes three triangles; the lower left quarter stays open, as the first rim point isn't
    // repeated. Texture coordinates follow the position: 170 to 300 across is 0 to 1.
    const TexturedVertex fan[] = {{at(235, 65), {0.5f, 0.5f}},
                                  {at(170, 65), {0, 0.5f}},
                                  {at(235, 0), {0.5f, 0}},
                                  {at(300, 65), {1, 0.5f}},
                                  {at(235, 130), {0.5f, 1}}};
    device_.DrawVertices(ball_.GetTexture(), fan, Primitive::kTriangleFan);
    Name(235, y + 135, "DrawVertices");

    // A quarter of the ball as a mask, turned for each corner.
    const Rect corner{0, 0, 48, 48};
    // By rows: upper left, upper right, lower left, lower right.
    const float degrees[] = {0, -90, 90, 180};
    for (int i = 0; i < 4; ++i) {
      const int column = i % 2;
      const int row = i / 2;
      // The four parts cover the ball from 16 to 80. Each is 32 pixels wide and drawn 48 wide, so
      // together they fill a square of 96 around the caption's middle, 340 + 48 = 388.
      const Rect part = Rect::At(16 + column * 32, 16 + row * 32, 32, 32);
      device_.DrawTextureMasked(*ball_.GetTexture(), &part, *ball_.GetTexture(), &corner,
                                degrees[i], Rect::At(340 + column * 48, y + 17 + row * 48, 48, 48));
    }
    Name(388, y + 135, "DrawTextureMasked");

    // The point is the middle of the rectangle filled below, 480 + 70 and y + 35 + 30, so that it
    // turns in place.
    device_.SetTransform({1, 1, 15, {550, static_cast<float>(y + 65)}});
    device_.SetColor(PackColor(kPrimary));
    device_.FillRect(480, y + 35, 140, 60);
    device_.SetFont("", 18, 0);
    device_.SetTextColors(0xFFFFFFFF, 0);
    device_.DrawText("轉十五度", 500, y + 50);
    // The transform stays with the device; without this the caption would be turned as well.
    device_.SetTransform({});
    Name(550, y + 135, "SetTransform");
  }

  RenderDevice& device_;
  Bitmap ball_;
  Bitmap plate_;
};

}  // namespace

void DrawDrawingSheet(RenderDevice& device) {
  // The bitmaps are painted here, before drawing begins, and live until after End2D.
  Sheet sheet(device);
  device.Clear(0xFFFFFFFF);
  device.Begin2D();
  sheet.Draw();
  device.End2D();
}

}  // namespace quorli
