#pragma once

#include <string>
#include <string_view>

#include "kit/base/string_list.h"
#include "kit/graphics/font.h"
#include "kit/ui/control.h"

namespace quorli {

// A text of one or more lines. It is laid out when it, its font or the label's size has changed;
// the frames in between draw the same lines.
class KW_Label : public KW_Control {
 public:
  const std::string& caption() const { return caption_; }
  void SetCaption(std::string_view caption);
  const KW_Font& font() const { return font_; }
  void SetFont(const KW_Font& font);
  void SetTextColor(const Color& color) { font_.color = color; }

  // Takes the size of the text, when the label is one that does.
  virtual void AutoSize();
  // What its lines need at the present width.
  int GetTextHeight();

  void VisitProperties(PropertyVisitor& visitor) override;
  void OnPropertiesLoaded() override { layout_needed_ = true; }
  void Rescale(float scale) override;
  void Realign() override;
  void Update() override;
  void Draw() override;

 protected:
  virtual void DrawCaption() { DrawLines(font_); }
  // In the font size that fits, which may be smaller than the font's own.
  void DrawLines(const KW_Font& font);

  std::string caption_;
  KW_Font font_;
  bool auto_size_ = false;
  bool auto_wrap_ = false;
  bool auto_scale_ = false;
  int padding_ = 0;

 private:
  enum class Truncate { kNone, kCut, kEllipsis };

  void Layout();
  void SplitCaption();
  void WrapLines();
  void TruncateLines();
  void ShrinkFont();
  void PlaceFollower();
  int MeasureWidth(std::string_view text) const { return canvas_.TextExtent(text).width; }

  std::string follow_label_name_;  // a control of the same project that stays right of this one
  int follow_padding_ = 1;
  Truncate truncate_ = Truncate::kNone;

  StringList lines_;
  int line_height_ = 0;
  int font_size_ = 0;  // after shrinking
  bool layout_needed_ = true;
  Size laid_out_size_;
};

}  // namespace quorli
