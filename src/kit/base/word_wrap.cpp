#include <algorithm>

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
  size_t best = 0;
  size_t length = 0;
  for (size_t position = 0; position < line.size(); position += length) {
    length = CharStep(line, position);
    const size_t end = position + length;
    const bool multi_byte = length > 1;
    const bool line_feed = line[position] == '\n';
    if (!multi_byte && !line_feed && !IsBlank(line[position]) && end < line.size()) continue;

    if (measure(line.substr(0, line_feed ? position : end)) >= width) {
      return SkipLineEnd(line,
                         best > 0 ? best : FittingLength(line.substr(0, end), width, measure));
    }
    if (line_feed) return end;
    best = multi_byte ? end : position;
  }
  return line.size();
}

}  // namespace

void StringList::WrapLines(int width, const MeasureText& measure) {
  for (size_t i = 0; i < lines_.size(); ++i) i += WrapLine(i, width, measure);
}

size_t StringList::WrapLine(size_t index, int width, const MeasureText& measure) {
  const size_t first = index;
  while (true) {
    std::string& line = lines_[index];
    const size_t end = FindBreak(line, width, measure);
    if (end == line.size()) return index - first;

    std::string rest = line.substr(end);
    line.resize(end);
    ++index;
    if (index == lines_.size() || rest.ends_with('\n')) {
      Insert(index, std::move(rest));
    } else {
      lines_[index].insert(0, rest);
    }
  }
}

}  // namespace quorli
