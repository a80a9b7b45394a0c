/*
 * Lays out, scrolls and draws a control's text in lines of one height. Layout wraps the text to
 * the control's width and gives the resulting size to the scroll bars; the queries for lines,
 * rectangles and positions run it first, so their answers fit the current font and size. Widths
 * are measured with the control's canvas, so its font has to be set before one is asked for.
 */
#include "kit/ui/text/text_pane.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "kit/base/string_list.h"

namespace quorli {
namespace {

constexpr int kTextLeft = 1;
// For the caret behind a line.
constexpr int kRoomBehindText = 3;

}  // namespace

void TextPane::VisitProperties(PropertyVisitor& visitor) {
  StringList lines;
  lines.SetText(text(), StringList::LineEnds::kDrop);
  const std::vector<std::string> old_lines(lines.begin(), lines.end());
  std::vector<std::string> new_lines = old_lines;
  visitor.Visit("Lines", new_lines);
  // Written back only when the visitor has changed a line; otherwise the text stays byte for byte.
  if (new_lines != old_lines) SetText(JoinText(new_lines, '\n'));
  visitor.VisitLength("LineHeight", line_height_);
  visitor.Visit("AutoLineHeight", has_auto_line_height_);
  bars_.VisitProperties(visitor);
}

void TextPane::Rescale(float scale) {
  line_height_ = static_cast<int>(std::lround(static_cast<float>(line_height_) * scale));
}

void TextPane::UseFont() {
  Canvas& canvas = owner_.canvas();
  canvas.SetFont(font_);
  canvas.font.align = HorizontalAlign::kLeft;
  canvas.font.vertical_align = VerticalAlign::kTop;
}

int TextPane::MeasureWidth(std::string_view text) const {
  return owner_.canvas().TextExtent(text).width;
}

void TextPane::SetText(std::string_view text) {
  UseFont();
  lines_.SetText(text, [this](std::string_view part) { return MeasureWidth(part); });
}

void TextPane::Layout() {
  UseFont();
  // SetFormat returns early when the format is the same and there are lines, so they have to go.
  if (font_ != measured_font_) lines_.Forget();
  measured_font_ = font_;
  lines_.SetFormat({owner_.width(), max_lines_},
                   [this](std::string_view part) { return MeasureWidth(part); });
  if (has_auto_line_height_) line_height_ = owner_.canvas().GetLineHeight();
  // LineAt divides by it.
  line_height_ = std::max(line_height_, 1);
  bars_.SetContentSize(
      {max_lines_ > 0 ? MeasureWidestLine() : 0, static_cast<int>(lines_.size()) * line_height_});
}

int TextPane::MeasureWidestLine() const {
  int width = 0;
  for (size_t i = 0; i < lines_.size(); ++i) width = std::max(width, MeasureWidth(lines_[i]));
  // A widest line of 40 pixels gives 1 + 40 + 3 = 44.
  return kTextLeft + width + kRoomBehindText;
}

const WrappedText& TextPane::lines() {
  Layout();
  return lines_;
}

int TextPane::line_height() {
  Layout();
  return line_height_;
}

Rect TextPane::GetLineRect(size_t line) {
  Layout();
  const Point offset = bars_.offset();
  const int top = static_cast<int>(line) * line_height_ - offset.y;
  return Rect::At(kTextLeft - offset.x, top, MeasureWidth(lines_[line]), line_height_);
}

size_t TextPane::LineAt(int y) {
  Layout();
  const int line = std::max(y + bars_.offset().y, 0) / line_height_;
  return std::min<size_t>(line, lines_.size() - 1);
}

void TextPane::DrawLines(const DrawLine& draw_line) {
  // LineAt also runs Layout, which sets the font that GetLetterSize and the drawing below need.
  const size_t last = LineAt(owner_.height());
  Canvas& canvas = owner_.canvas();
  const int space_above_text = (line_height_ - canvas.GetLetterSize().height) / 2;
  const Point offset = bars_.offset();
  for (size_t line = LineAt(0); line <= last; ++line) {
    const int top = static_cast<int>(line) * line_height_ - offset.y;
    canvas.MoveTo(kTextLeft - offset.x, top + space_above_text);
    draw_line(line, lines_[line]);
  }
}

}  // namespace quorli
