#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "kit/base/geometry.h"
#include "kit/graphics/font.h"
#include "kit/graphics/image.h"

namespace quorli {

class Bitmap;

// What a control draws with: positions from the control's top left corner, a pen, a colour with an
// opacity, and a font. It draws nothing while there is no render device or the colour is invisible.
class Canvas {
 public:
  Canvas() = default;

  // The control's place in the window.
  void SetBounds(const Rect& bounds) { bounds_ = bounds; }
  const Rect& bounds() const { return bounds_; }

  void MoveTo(int x, int y);
  void LineTo(int x, int y);
  void FrameRect(int width, int height);
  void FillRect(int width, int height);
  void FillPolygon(std::span<const Point> points);
  void DrawBevel(int width, int height, bool lowered);

  void Draw(Bitmap& bitmap);
  void StretchDraw(int width, int height, Bitmap& bitmap);
  // With tint, the canvas colour is multiplied in. A stretched image fills the control, or the
  // size.
  void DrawImage(const KW_Image& image, bool tint = false);
  void DrawImageSized(int width, int height, const KW_Image& image, bool tint = false);

  // At the pen, aligned as the font says.
  void TextOut(std::string_view text);
  Size TextExtent(std::string_view text) const;
  Size GetLetterSize() const;
  // With the space between two lines of a longer text.
  int GetLineHeight() const;

  // Relative to the control; none removes the clip.
  void SetClipRect(const std::optional<Rect>& clip);
  Rect GetClipRect() const;

  void SetFont(const KW_Font& font) { this->font = font; }

  Color color{0, 0, 0, 1};
  float opacity = 1;
  KW_Font font;

 private:
  bool IsDrawable() const;
  void ApplyColor() const;

  Rect bounds_;
  Point pen_;  // window pixels
};

}  // namespace quorli
