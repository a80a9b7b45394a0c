#include <iterator>

#include "kit/base/line_breaks.h"
#include "kit/base/string_list.h"

namespace quorli {
namespace {

// Where the line must be broken, or its length when it may stay whole. A line feed stays on the
// line that it ends.
size_t FindBreak(std::string_view line, int width, const StringList::MeasureText& measure) {
  const std::string_view paragraph = line.substr(0, line.find('\n'));
  const size_t length = paragraph.empty() ? 0 : FitLine(paragraph, width, measure);
  return length == paragraph.size() && length < line.size() ? length + 1 : length;
}

}  // namespace

void StringList::WrapLines(int width, const MeasureText& measure) {
  for (size_t i = 0; i < lines_.size(); ++i) i += WrapLine(i, width, measure);
}

size_t StringList::WrapLine(size_t index, int width, const MeasureText& measure) {
  std::string text = std::move(lines_[index]);
  size_t next = index + 1;
  std::vector<std::string> wrapped;
  for (size_t start = 0;;) {
    const std::string_view rest = std::string_view(text).substr(start);
    const size_t length = FindBreak(rest, width, measure);
    wrapped.emplace_back(rest.substr(0, length));
    if (length == rest.size()) break;
    start += length;
    // A paragraph that a caller has cut into lines flows on into the next of them.
    if (!text.ends_with('\n') && next < lines_.size()) text += lines_[next++];
  }
  lines_.erase(lines_.begin() + index, lines_.begin() + next);
  lines_.insert(lines_.begin() + index, std::move_iterator(wrapped.begin()),
                std::move_iterator(wrapped.end()));
  return wrapped.size() - 1;
}

}  // namespace quorli
