/*
 * Makes, moves, scales and draws the things that lie on a picture. One class serves for three
 * kinds, told apart by their data: text has a string, a sticker has a bitmap, and a rectangle has
 * neither. All three share position_ and size_, and drawing goes through GetBounds, which puts a
 * negative size right.
 */
#include "app/screens/photo/draw_object.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "kit/graphics/bitmap.h"
#include "kit/graphics/canvas.h"

namespace quorli {
namespace {

// Smaller ones couldn't be picked up again.
constexpr float kSmallestFont = 8;
constexpr float kSmallestSticker = 16;
constexpr float kLargestSticker = 4096;

Vertex ToVertex(Point point) { return {static_cast<float>(point.x), static_cast<float>(point.y)}; }

}  // namespace

DrawObject DrawObject::MakeRectangle(Point corner, int line_width, const Color& color) {
  DrawObject object;
  object.position_ = ToVertex(corner);
  object.size_ = ToVertex({line_width, line_width});
  object.line_width_ = line_width;
  object.font_.color = color;
  return object;
}

DrawObject DrawObject::MakeSticker(Bitmap& bitmap, Point center) {
  DrawObject object;
  object.bitmap_ = &bitmap;
  object.font_.color = {0, 0, 0, 1};
  object.position_ = ToVertex(center);
  // Position holds the centre while the size is still zero, so Resize moves it to the corner: a
  // 100 x 60 bitmap centred on (200, 200) gets position (150, 170).
  object.Resize(ToVertex({bitmap.width(), bitmap.height()}));
  return object;
}

DrawObject DrawObject::MakeText(std::string text, const KW_Font& font, Point center) {
  DrawObject object;
  object.text_ = std::move(text);
  object.font_ = font;
  object.font_.align = HorizontalAlign::kLeft;
  object.font_.vertical_align = VerticalAlign::kTop;
  object.font_size_ = static_cast<float>(font.size);
  object.position_ = ToVertex(center);
  object.Resize(object.MeasureText());
  return object;
}

// A size of -30 from x = 100 gives left 70 and width 30.
Rect DrawObject::GetBounds() const {
  return Rect::At(static_cast<int>(position_.x + std::min(size_.x, 0.0f)),
                  static_cast<int>(position_.y + std::min(size_.y, 0.0f)),
                  static_cast<int>(std::abs(size_.x)), static_cast<int>(std::abs(size_.y)));
}

void DrawObject::MoveBy(Point distance) {
  position_ = {position_.x + distance.x, position_.y + distance.y};
}

void DrawObject::ResizeTo(Point corner) {
  size_ = {corner.x - position_.x, corner.y - position_.y};
}

Vertex DrawObject::MeasureText() const {
  Canvas canvas;
  canvas.SetFont(font_);
  const Size size = canvas.TextExtent(text_);
  return ToVertex({size.width, size.height});
}

// About the centre.
void DrawObject::Resize(Vertex size) {
  position_ = {position_.x + (size_.x - size.x) / 2, position_.y + (size_.y - size.y) / 2};
  size_ = size;
}

void DrawObject::ScaleBy(float factor) {
  if (factor <= 0) return;
  if (text_.empty()) {
    const float side = std::max({size_.x, size_.y, 1.0f});
    // Limits the longer side and leaves the proportions alone: 20 pixels scaled by 0.5 would be
    // 10, so the factor becomes 16 / 20 = 0.8.
    factor = std::clamp(side * factor, kSmallestSticker, kLargestSticker) / side;
    return Resize({size_.x * factor, size_.y * factor});
  }
  font_size_ = std::clamp(font_size_ * factor, kSmallestFont, kLargestFont);
  // The fraction stays in font_size_, so that small steps add up: three steps of 1.02 from 20 give
  // 21.2, though the first alone still shows 20.
  font_.size = static_cast<int>(font_size_);
  Resize(MeasureText());
}

void DrawObject::Transform(float scale, Vertex offset) {
  position_ = {position_.x * scale + offset.x, position_.y * scale + offset.y};
  size_ = {size_.x * scale, size_.y * scale};
  if (text_.empty()) return;
  // Fonts follow the window by themselves, but not as the picture does.
  font_size_ *= size_.y / std::max(MeasureText().y, 1.0f);
  font_.size = static_cast<int>(std::lround(font_size_));
}

Stroke DrawObject::ToStroke() const {
  const Rect box = GetBounds();
  Stroke stroke(font_.color, line_width_);
  stroke.Begin({box.left, box.top});
  // The last side overshoots, so that it fills the first corner.
  for (const Point corner :
       {Point{box.right, box.top}, Point{box.right, box.bottom}, Point{box.left, box.bottom},
        Point{box.left, box.top - line_width_ / 2}}) {
    stroke.AddPoint(corner, /*append=*/true);
  }
  stroke.BuildMesh();
  return stroke;
}

void DrawObject::Draw(bool is_selected) const {
  if (text_.empty() && !bitmap_) return ToStroke().Draw();
  const Rect box = GetBounds();
  Canvas canvas;
  canvas.MoveTo(box.left, box.top);
  if (is_selected) {
    canvas.color = font_.color.WithAlpha(0.25f);
    // Filled before the content, so that the highlight lies behind it.
    canvas.FillRect(box.width(), box.height());
    if (is_over_delete) canvas.opacity = 0.5f;
  }
  canvas.color = {1, 1, 1, canvas.opacity};
  if (bitmap_) return canvas.StretchDraw(box.width(), box.height(), *bitmap_);
  canvas.SetFont(font_);
  // There are no letters as large as some pictures need.
  const float enlargement = size_.y / std::max(canvas.TextExtent(text_).height, 1);
  RenderDevice& device = *GetRenderDevice();
  // The device keeps its transform, which is why it is reset after the text; otherwise whatever is
  // drawn next would be enlarged too.
  if (enlargement > 1.05f) device.SetTransform({enlargement, enlargement, 0, position_});
  canvas.TextOut(text_);
  device.SetTransform({});
}

}  // namespace quorli
