#pragma once

#include <string>

#include "kit/graphics/image.h"
#include "kit/ui/controls/label.h"

namespace quorli {

// A label whose characters are cells of a picture. Without the picture it is a common label.
class KW_BitLabel : public KW_Label {
 public:
  KW_Image& glyph() { return glyph_; }

  void AutoSize() override;

  void VisitProperties(PropertyVisitor& visitor) override;
  void Rescale(float scale) override;
  void Update() override;

 protected:
  void DrawCaption() override;

 private:
  enum class Align { kNear, kFar, kCenter };
  enum class Orientation { kHorizontal, kVertical };

  bool IsHorizontal() const { return orientation_ == Orientation::kHorizontal; }
  // What one cell measures in the window: in the picture, or stretched to fill the label.
  Vector2<float> CellSize(bool stretched) const;
  float CrossPlace(float room) const;

  std::string index_text_;  // the characters of the cells, a byte each
  KW_Image glyph_;
  Align align_ = Align::kNear;
  Orientation orientation_ = Orientation::kHorizontal;
  float overlap_ = 0;  // of neighbouring cells, in pixels
};

}  // namespace quorli
