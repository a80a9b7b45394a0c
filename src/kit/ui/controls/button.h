#pragma once

#include "kit/graphics/image.h"
#include "kit/ui/controls/label.h"

namespace quorli {

// A push button. A selectable one stays down until it is clicked again.
class KW_Button : public KW_Label {
 public:
  KW_Button();

  const Color& color() const { return color_; }
  void SetColor(const Color& color) { color_ = color; }
  bool down() const { return down_; }
  void SetDown(bool down) { down_ = down; }
  bool selectable() const { return selectable_; }
  void SetSelectable(bool selectable) { selectable_ = selectable; }

  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override;
  void Draw() override;
  bool OnMouseDown(MouseButton button, int x, int y) override;
  bool OnMouseMove(int x, int y) override;
  void OnMouseUp(MouseButton button, int x, int y, bool cancelled) override;
  void OnMouseEnter() override;
  void OnMouseLeave() override;
  void OnClick() override;
  void OnDetach() override { LetGo(); }

 protected:
  virtual void DrawBackground();
  void DrawCaption() override;
  // Whether what lies on the button moves with it, by a pixel.
  bool IsSunk() const { return down_ && !flat_; }

 private:
  enum class Bevel { kNone, kRaised, kFlat };

  void DrawBevel();
  void LetGo() { down_ = down_ && selectable_; }
  bool IsInside(int x, int y) const { return x >= 0 && y >= 0 && x <= width() && y <= height(); }

  Color color_{0.75f, 0.75f, 0.75f, 1};
  Bevel bevel_ = Bevel::kRaised;
  bool flat_ = false;
  bool selectable_ = false;
  bool down_ = false;
  bool use_down_font_ = false;
  KW_Font down_font_;
  std::string click_sound_;
  FileName enter_sound_;
  FileName down_sound_;
  FileName up_sound_;
};

// A button with a picture for each state. Those that are missing are made up for by the others.
class KW_BitButton : public KW_Button {
 public:
  KW_Image& glyph() { return glyph_; }
  KW_Image& down_glyph() { return down_glyph_; }
  KW_Image& disable_glyph() { return disable_glyph_; }
  KW_Image& enter_glyph() { return enter_glyph_; }

  void VisitProperties(PropertyVisitor& visitor) override;

 protected:
  void DrawBackground() override;

 private:
  KW_Image glyph_;
  KW_Image down_glyph_;
  KW_Image disable_glyph_;
  KW_Image enter_glyph_;
};

}  // namespace quorli
