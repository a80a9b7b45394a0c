/*
 * Keeps the byte positions at which the lines of a text begin, in rising order, so that lookups
 * can use a binary search. SetFormat breaks the whole text, while SetText can replace just the
 * lines of the changed paragraphs and shift those behind them. Both do so through Wrap, which has
 * AppendLines break one paragraph at a time.
 */
#include "kit/ui/text/wrapped_text.h"

#include <algorithm>
#include <utility>

#include "kit/base/line_breaks.h"

namespace quorli {
namespace {

size_t CommonStart(std::string_view a, std::string_view b) {
  const size_t shorter = std::min(a.size(), b.size());
  return std::mismatch(a.begin(), a.begin() + shorter, b.begin()).first - a.begin();
}

size_t CommonEnd(std::string_view a, std::string_view b) {
  const size_t shorter = std::min(a.size(), b.size());
  return std::mismatch(a.rbegin(), a.rbegin() + shorter, b.rbegin()).first - a.rbegin();
}

}  // namespace

void WrappedText::SetText(std::string_view text, const MeasureText& measure) {
  if (text == text_) return;
  const std::string old_text = std::exchange(text_, std::string(text));
  if (lines_.empty()) return;
  // With a limit, the room of a paragraph depends on the others, so all are broken again. The end
  // is one past the text so that an empty last paragraph gets its line too.
  if (format_.max_lines > 0) return Wrap(0, text.size() + 1, 0, lines_.size(), measure);

  // From the start of the first paragraph that differs up to the next one that doesn't.
  const size_t same_start = CommonStart(text, old_text);
  const size_t start = text.substr(0, same_start).rfind('\n') + 1;
  // Compared only behind the common start, so that no byte counts twice: from "aa" to "aaa" the
  // start takes 2 and the end 0.
  const size_t same_end =
      CommonEnd(text.substr(same_start), std::string_view(old_text).substr(same_start));
  const size_t line_feed = text.find('\n', text.size() - same_end);

  const auto line_at = [this](size_t position) {
    return std::lower_bound(lines_.begin(), lines_.end(), position) - lines_.begin();
  };
  const size_t first_line = line_at(start);
  if (line_feed == text.npos) {
    return Wrap(start, text.size() + 1, first_line, lines_.size(), measure);
  }
  // Wraps around when the text gets shorter, and the additions below wrap back. From "ab\ncd\nef"
  // to "ab\ncXd\nef" it is 1: the line at 6 moves to 7, and only the paragraph from 3 is broken
  // again.
  const size_t growth = text.size() - old_text.size();
  const size_t last_line = line_at(line_feed + 1 - growth);
  // Shifted before Wrap, which may change the number of lines and with it these indexes.
  for (size_t line = last_line; line < lines_.size(); ++line) lines_[line] += growth;
  Wrap(start, line_feed + 1, first_line, last_line, measure);
}

void WrappedText::SetFormat(const Format& format, const MeasureText& measure) {
  if (format == format_ && !lines_.empty()) return;
  format_ = format;
  Wrap(0, text_.size() + 1, 0, lines_.size(), measure);
}

void WrappedText::Wrap(size_t start, size_t end, size_t first_line, size_t last_line,
                       const MeasureText& measure) {
  std::vector<size_t> lines;
  while (start < end) {
    const TextRange paragraph{start, std::min(text_.find('\n', start), text_.size())};
    AppendLines(paragraph, measure, &lines);
    start = paragraph.end + 1;
  }
  const auto place = lines_.erase(lines_.begin() + first_line, lines_.begin() + last_line);
  lines_.insert(place, lines.begin(), lines.end());
}

void WrappedText::AppendLines(TextRange paragraph, const MeasureText& measure,
                              std::vector<size_t>* lines) const {
  size_t room = std::string::npos;
  if (format_.max_lines > 0) {
    // Each paragraph behind this one needs a line at least.
    const size_t taken =
        lines->size() + std::count(text_.begin() + paragraph.end, text_.end(), '\n');
    const size_t max_lines = format_.max_lines;
    // With 3 lines allowed and two paragraphs, the first gets 3 - 1 = 2 and the second what is
    // left. When there are more paragraphs than lines, each still gets one.
    room = max_lines > taken ? max_lines - taken : 1;
  }
  const std::string_view text = std::string_view(text_).substr(0, paragraph.end);
  size_t start = paragraph.start;
  do {
    lines->push_back(start);
    if (room-- == 1 || format_.width <= 0 || paragraph.IsEmpty()) return;
    start += FitLine(text.substr(start), format_.width, measure);
  } while (start < paragraph.end);
}

TextRange WrappedText::GetRange(size_t line) const {
  if (line + 1 == lines_.size()) return {lines_[line], text_.size()};
  const size_t next = lines_[line + 1];
  return {lines_[line], text_[next - 1] == '\n' ? next - 1 : next};
}

std::string_view WrappedText::operator[](size_t line) const {
  const TextRange range = GetRange(line);
  return std::string_view(text_).substr(range.start, range.length());
}

size_t WrappedText::LineOf(size_t position) const {
  return std::upper_bound(lines_.begin(), lines_.end(), position) - lines_.begin() - 1;
}

}  // namespace quorli
