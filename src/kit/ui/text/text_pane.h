#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "kit/ui/controls/docked_scrollbars.h"
#include "kit/ui/text/wrapped_text.h"

namespace quorli {

// The wrapped and scrolled text of a control. It is drawn line by line with the control's canvas,
// in the control's font, from the left.
class TextPane {
 public:
  TextPane(KW_Control& owner, const KW_Font& font) : owner_(owner), font_(font), bars_(owner) {}

  void VisitProperties(PropertyVisitor& visitor);

  const std::string& text() const { return lines_.text(); }
  void SetText(std::string_view text);
  // 0 is no limit. With one, the last line takes what is left and may have to be scrolled sideways.
  void SetMaxLines(int max_lines) { max_lines_ = max_lines; }
  void Rescale(float scale);
  // The size of all texts has changed.
  void Forget() { lines_.Forget(); }

  // Breaks the text and sets the range of the scroll bars, where the text, the font or the
  // control's size has changed. All that follows does so first.
  void Layout();
  const WrappedText& lines();
  int line_height();
  // In the control, as wide as its text.
  Rect GetLineRect(size_t line);
  // The first or last line when the point is above or below all.
  size_t LineAt(int y);
  // Those in sight, with the font set and the pen where the text begins.
  using DrawLine = std::function<void(size_t line, std::string_view text)>;
  void DrawLines(const DrawLine& draw_line);

  DockedScrollbars& bars() { return bars_; }

 private:
  void UseFont();
  int MeasureWidth(std::string_view text) const;
  int MeasureWidestLine() const;

  KW_Control& owner_;
  const KW_Font& font_;
  DockedScrollbars bars_;
  WrappedText lines_;
  KW_Font measured_font_;
  int max_lines_ = 0;
  int line_height_ = 10;
  bool has_auto_line_height_ = true;
};

}  // namespace quorli
