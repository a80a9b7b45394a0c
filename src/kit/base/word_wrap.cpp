#include <algorithm>
#include <iterator>

#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r'; }

// An invalid byte counts as a character of its own.
size_t CharStep(std::string_view line, size_t position) {
  return std::max<size_t>(CharLengthAt(line, position), 1);
}

// Where a word that is too wide must be cut: behind the last character that fits, at least one.
size_t FittingLength(std::string_view word, int width, const StringList::MeasureText& measure) {
  size_t length = CharStep(word, 0);
  while (length < word.size()) {
    const size_t next = length + CharStep(word, length);
    if (measure(word.substr(0, next)) > width) break;
    length = next;
  }
  return length;
}

// The spaces and the line feed that end a line stay on it.
size_t SkipLineEnd(std::string_view line, size_t position) {
  while (position < line.size() && IsBlank(line[position])) ++position;
  if (position < line.size() && line[position] == '\n') ++position;
  return position;
}

// Where the line must be broken, or its length when it may stay whole.
size_t FindBreak(std::string_view line, int width, const StringList::MeasureText& measure) {
  // Words are measured at their end, but no character is narrower than a pixel: one that goes on
  // beyond this needn't be measured whole.
  const size_t longest = std::min<size_t>(line.size(), std::max(width, 0) + 1);
  size_t best = 0;
  size_t end = 0;
  for (size_t position = 0; position < line.size(); position = end) {
    end = position + CharStep(line, position);
    const bool multi_byte = end - position > 1;
    const bool line_feed = line[position] == '\n';
    const bool blank = IsBlank(line[position]);
    if (!multi_byte && !line_feed && !blank && end < longest) continue;

    if (measure(line.substr(0, line_feed ? position : end)) >= width) {
      return SkipLineEnd(line,
                         best > 0 ? best : FittingLength(line.substr(0, end), width, measure));
    }
    if (line_feed) return end;
    if (multi_byte) best = end;
    if (blank) best = position;
  }
  return line.size();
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
