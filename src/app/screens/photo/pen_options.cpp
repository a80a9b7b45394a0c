/*
 * Turns a colour and a width, chosen from two rows of cells, into a pen or a font. The constructor
 * hooks mouse, keys and drawing to the screen's panels; presses and arrow keys change color_ and
 * width_, which GetPen, StyleFont and the drawing read back. Hit tests and drawing share the same
 * cell functions, so a press lands on what is seen. Until SetToolButton has supplied a button, the
 * bubble and the colours aren't drawn.
 */
#include "app/screens/photo/pen_options.h"

#include <algorithm>
#include <iterator>

#include "app/core/drawing.h"
#include "app/core/screen/custom_ui.h"
#include "kit/ui/controls/button.h"
#include "kit/ui/controls/panel.h"

namespace quorli {
namespace {

constexpr uint8_t kPalette[][3] = {{255, 59, 48},  {255, 149, 0},  {255, 204, 0},
                                   {76, 217, 100}, {90, 200, 250}, {0, 122, 255},
                                   {88, 86, 214},  {20, 20, 20},   {255, 255, 255}};
// Factors for both the dot's width and the font's size. The index starts at 2, which is 0.8.
constexpr float kWidths[] = {1.25f, 1.0f, 0.8f, 0.6f, 0.5f, 0.4f, 0.3f};
constexpr int kColorCount = std::size(kPalette);
constexpr int kWidthCount = std::size(kWidths);

constexpr Color kBubble{0.5f, 0.5f, 0.5f, 1};
constexpr Color kHighlight{1, 1, 1, 0.5f};

Color GetPaletteColor(int index) {
  const auto& [red, green, blue] = kPalette[index];
  return {red / 255.0f, green / 255.0f, blue / 255.0f, 1};
}

void DrawTinted(const KW_Image& image, const Rect& place, const Color& color) {
  Canvas canvas;
  canvas.color = color;
  canvas.MoveTo(place.left, place.top);
  canvas.DrawImageSized(place.width(), place.height(), image, /*tint=*/true);
}

void DrawMiddleLine(const Rect& area, int margin, float alpha) {
  Canvas canvas;
  canvas.color = {1, 1, 1, alpha};
  const int y = (area.top + area.bottom) / 2;
  canvas.MoveTo(area.left + margin, y);
  canvas.LineTo(area.right - margin, y);
}

}  // namespace

PenOptions::PenOptions(const CustomUI& screen)
    : bubble_(*screen.Require("BubblePanel")),
      palette_(*screen.Require("PalettePanel")),
      weights_(*screen.Require("WeightPanel")),
      dot_(*screen.Require<KW_BitPanel>("DotPanel")),
      bold_(*screen.Require<KW_Button>("BoldButton")) {
  // The handlers hold this and a reference to color_ or width_, so the object must stay at its
  // address while the panels can call them.
  const auto choose_on_press = [this](KW_Control& panel, int count, auto get_cell, int& chosen) {
    panel.on_mouse_down = [=, this, &panel, &chosen](MouseButton, int x, int) {
      for (int i = 0; i < count; ++i) {
        // The panel's top stands in for the pointer's height, so x alone decides. A press in a gap
        // between cells leaves the choice as it was.
        if ((this->*get_cell)(i).Contains({panel.left() + x, panel.top()})) chosen = i;
      }
      return true;
    };
    panel.SetFocusable(true);
    panel.on_key_down = [count, &chosen](KeyCode key) {
      // Right gives 1, left -1 and other keys 0, which are passed on as not handled. At either end
      // the choice stays put, but the key still counts as handled.
      const int step = (key == KeyCode::kRight) - (key == KeyCode::kLeft);
      chosen = std::clamp(chosen + step, 0, count - 1);
      return step != 0;
    };
  };
  choose_on_press(palette_, kColorCount, &PenOptions::GetColorCell, color_);
  choose_on_press(weights_, kWidthCount, &PenOptions::GetWidthCell, width_);
  bubble_.on_after_draw = [this] { DrawBubble(); };
  palette_.on_after_draw = [this] { DrawColors(); };
  weights_.on_after_draw = [this] { DrawWidths(); };
}

Color PenOptions::GetColor() const { return GetPaletteColor(color_); }

PhotoSketch::Pen PenOptions::GetPen() const {
  // A dot 40 wide at 0.5 gives 40 * 0.5 / 2 = 10. A tiny dot would be cut to 0, hence the lower
  // bound.
  return {.color = GetColor(),
          .width = std::max(static_cast<int>(dot_.width() * kWidths[width_] / 2), 1),
          .arrow_size = dot_.width()};
}

KW_Font PenOptions::StyleFont(KW_Font font) const {
  font.color = GetColor();
  // The factor applies to the size passed in, so a font that was styled before shrinks again: at
  // 0.5, 48 becomes 24 and then 12.
  font.size = static_cast<int>(font.size * kWidths[width_]);
  font.bold = bold_.down();
  return font;
}

// Squares with equal gaps, from one end of the panel to the other.
Rect PenOptions::GetColorCell(int index) const {
  const int side = palette_.height();
  // Multiplying before dividing brings the last cell flush with the right end: in a panel of 320
  // by 32, index 8 lies at 8 * 288 / 8 = 288.
  const int left = index * (palette_.width() - side) / (kColorCount - 1);
  return Rect::At(palette_.left() + left, palette_.top(), side, side);
}

Rect PenOptions::GetWidthCell(int index) const {
  const int side = weights_.height();
  return Rect::At(weights_.left() + index * side, weights_.top(), side, side);
}

void PenOptions::DrawBubble() const {
  if (!tool_button_) return;
  const Point tip{(tool_button_->left() + tool_button_->right()) / 2, tool_button_->top()};
  bubble_.canvas().SetClipRect(std::nullopt);  // the arrow lies outside the panel
  FillBubble(bubble_.bounds(), 0, kBubble, kCardCorner, Side::kBottom, tip);
  DrawMiddleLine(bubble_.bounds(), palette_.height() / 4, 0.2f);
  // Half the height is half a cell, so the line starts in the middle of the first dot.
  DrawMiddleLine(weights_.bounds(), weights_.height() / 2, 0.8f);
}

void PenOptions::DrawColors() const {
  if (!tool_button_) return;
  FillRoundRect(GetColorCell(color_), 0, kHighlight, kSmallCorner);
  for (int i = 0; i < kColorCount; ++i) {
    DrawTinted(tool_button_->glyph(), GetColorCell(i), GetPaletteColor(i));
  }
}

void PenOptions::DrawWidths() const {
  FillRoundRect(GetWidthCell(width_), 0, kHighlight, kCardCorner);
  for (int i = 0; i < kWidthCount; ++i) {
    const Rect cell = GetWidthCell(i);
    // In a cell of 48, a dot 40 wide at 0.5 becomes 20 and is inset by 14. At 1.25 it becomes 50,
    // and the inset of -1 lets it overlap its neighbours.
    const int side = static_cast<int>(dot_.width() * kWidths[i]);
    DrawTinted(dot_.glyph(), cell.Inset((cell.width() - side) / 2), GetColor());
  }
}

}  // namespace quorli
