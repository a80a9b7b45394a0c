#pragma once

#include "kit/graphics/image.h"
#include "kit/ui/control.h"

namespace quorli {

enum class BevelStyle { kNone, kRaised, kLowered, kFlat };

// A coloured rectangle under other controls. With an invisible colour it draws neither fill nor
// edge.
class KW_Panel : public KW_Control {
 public:
  const Color& color() const { return color_; }
  void SetColor(const Color& color) { color_ = color; }
  void SetBevelStyle(BevelStyle style) { bevel_style_ = style; }

  void VisitProperties(PropertyVisitor& visitor) override;
  void Draw() override;

 protected:
  virtual void DrawBackground();
  virtual void DrawFrame();

 private:
  Color color_{0.75f, 0.75f, 0.75f, 1};
  BevelStyle bevel_style_ = BevelStyle::kLowered;
};

// A panel with a picture on it.
class KW_BitPanel : public KW_Panel {
 public:
  KW_Image& glyph() { return glyph_; }
  const KW_Image& glyph() const { return glyph_; }

  void VisitProperties(PropertyVisitor& visitor) override;

 protected:
  void DrawBackground() override;

 private:
  KW_Image glyph_;
};

}  // namespace quorli
