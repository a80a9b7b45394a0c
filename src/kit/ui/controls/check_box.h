#pragma once

#include <string>
#include <string_view>

#include "kit/ui/controls/panel.h"

namespace quorli {

// A box with a mark, and a caption to its right that belongs to it although it lies outside.
class KW_CheckBox : public KW_Panel {
 public:
  KW_CheckBox() {
    tab_stop_ = true;
    on_click = [] {};  // a press does something, even if nobody listens
    SetSize(10, 8);
  }

  bool checked() const { return checked_; }
  void SetChecked(bool checked) { checked_ = checked; }
  const std::string& caption() const { return caption_; }
  void SetCaption(std::string_view caption);

  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override { caption_is_measured_ = false; }
  void Rescale(float scale) override;
  void Realign() override { caption_is_measured_ = false; }
  KW_Control* HitTest(int x, int y) override;
  void Draw() override;
  void OnClick() override;

 protected:
  virtual void DrawBox() { KW_Panel::Draw(); }
  virtual void DrawMark();

  Color mark_color_{1, 0, 0, 1};

 private:
  void DrawCaption();
  // Where the caption lies, from the control's corner.
  Rect CaptionPlace();

  std::string caption_;
  KW_Font font_;
  bool checked_ = false;
  bool use_checked_font_ = false;
  KW_Font checked_font_;
  int caption_padding_ = 0;
  FileName checked_sound_;
  FileName unchecked_sound_;

  Size caption_size_;
  bool caption_is_measured_ = false;
};

// A check box made of two pictures.
class KW_BitCheckBox : public KW_CheckBox {
 public:
  KW_Image& box() { return box_; }
  KW_Image& mark() { return mark_; }

  void VisitProperties(PropertyVisitor& visitor) override;

 protected:
  void DrawBox() override;
  void DrawMark() override;

 private:
  KW_Image box_;
  KW_Image mark_;
  bool apply_color_ = false;
};

}  // namespace quorli
