#pragma once

#include <string>

#include "app/screens/photo/stroke.h"
#include "kit/graphics/font.h"

namespace quorli {

class Bitmap;

// A text or a sticker on the picture, or a rectangle while it is being pulled open. Places are
// window pixels.
class DrawObject {
 public:
  static constexpr float kLargestFont = 135;

  static DrawObject MakeRectangle(Point corner, int line_width, const Color& color);
  static DrawObject MakeSticker(Bitmap& bitmap, Point center);
  static DrawObject MakeText(std::string text, const KW_Font& font, Point center);

  Rect GetBounds() const;
  bool Contains(Point point) const { return GetBounds().Contains(point); }
  const KW_Font& font() const { return font_; }

  void MoveBy(Point distance);
  // Pulls the corner that isn't the first one.
  void ResizeTo(Point corner);
  // Keeps its centre.
  void ScaleBy(float factor);
  // Enlarges it about the window's corner, then moves it.
  void Transform(float scale, Vertex offset);

  // The outline of a rectangle.
  Stroke ToStroke() const;
  void Draw(bool is_selected) const;

  bool is_over_delete = false;

 private:
  DrawObject() = default;
  Vertex MeasureText() const;
  void Resize(Vertex size);

  Vertex position_;
  Vertex size_;  // negative for a rectangle that is pulled up or to the left
  int line_width_ = 0;
  Bitmap* bitmap_ = nullptr;  // owned by the BitmapCache
  std::string text_;
  KW_Font font_;  // its colour is also that of a rectangle and of the highlight
  float font_size_ = 0;
};

}  // namespace quorli
