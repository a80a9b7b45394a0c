#pragma once

#include "app/screens/photo/photo_sketch.h"
#include "kit/graphics/font.h"

namespace quorli {

class CustomUI;
class KW_BitButton;
class KW_BitPanel;
class KW_Button;
class KW_Control;

// The bubble above the photo editor's tools, in which colour and width are chosen.
class PenOptions {
 public:
  explicit PenOptions(const CustomUI& screen);

  // The bubble points at this button, and shows its picture in each colour.
  void SetToolButton(KW_BitButton* button) { tool_button_ = button; }

  PhotoSketch::Pen GetPen() const;
  // Returns the font in the chosen colour, size and weight.
  KW_Font StyleFont(KW_Font font) const;

 private:
  Color GetColor() const;
  Rect GetColorCell(int index) const;
  Rect GetWidthCell(int index) const;
  void DrawBubble() const;
  void DrawColors() const;
  void DrawWidths() const;

  KW_Control& bubble_;
  KW_Control& palette_;
  KW_Control& weights_;
  KW_BitPanel& dot_;
  KW_Button& bold_;
  KW_BitButton* tool_button_ = nullptr;
  int color_ = 0;
  int width_ = 2;
};

}  // namespace quorli
