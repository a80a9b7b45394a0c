#include "kit/base/line_breaks.h"

#include <algorithm>
#include <vector>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// Marks that never end a line, and those that never begin one.
constexpr std::string_view kOpeningMarks = "([{（［｛「『【《〈〔“‘";
constexpr std::string_view kClosingMarks = "!?%)]},.:;！？％）］｝，。、：；」』】》〉〕”…～";
// From here on, characters are symbols, emoji and those of Chinese, Japanese and Korean.
constexpr std::string_view kFirstSymbol = "←";

bool IsLetterOrDigit(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

bool Contains(std::string_view marks, std::string_view character) {
  return marks.find(character) != marks.npos;
}

// An invalid byte counts as a character of its own.
size_t FirstCharLength(std::string_view text) { return std::max<size_t>(CharLengthAt(text, 0), 1); }

std::string_view LastCodePoint(std::string_view text) {
  size_t start = text.size() - 1;
  while (start > 0 && (text[start] & 0xC0) == 0x80) --start;
  return text.substr(start);
}

struct Break {
  size_t position;
  float ems;  // the likely width of the text up to here
};

// All that a line of that many ems can reach, even with the narrowest letters.
std::vector<Break> FindBreaks(std::string_view text, BreakAt where, float ems_per_line) {
  constexpr float kUsualLetter = 0.55f;
  constexpr float kNarrowLetter = 0.2f;
  std::vector<Break> breaks;
  float ems = 0;
  float least_ems = 0;
  for (size_t position = 0; position < text.size() && least_ems <= ems_per_line;) {
    const std::string_view rest = text.substr(position);
    const bool is_wide = rest >= kFirstSymbol;
    ems += is_wide ? 1 : kUsualLetter;
    least_ems += is_wide ? 1 : kNarrowLetter;
    position += FirstCharLength(rest);
    if (where == BreakAt::kCharacters ||
        MayBreakBetween(text.substr(0, position), text.substr(position))) {
      breaks.push_back({position, ems});
    }
  }
  return breaks;
}

}  // namespace

bool IsHeldTogether(std::string_view before, std::string_view after) {
  if (before.empty() || after.empty() || before.back() == ' ') return false;
  if (Contains(kOpeningMarks, LastCodePoint(before))) return true;
  const std::string_view next = after.substr(0, FirstCharLength(after));
  if (!Contains(kClosingMarks, next)) return false;
  // Between letters the mark belongs to an address, which may be long.
  return !(Contains("!?%)]}", next) && IsLetterOrDigit(before.back()) && after.size() > 1 &&
           IsLetterOrDigit(after[1]));
}

bool MayBreakBetween(std::string_view before, std::string_view after) {
  if (before.empty() || after.empty()) return true;
  if (after.front() == ' ') return false;
  if (before.back() == ' ') return true;
  if (IsHeldTogether(before, after)) return false;
  if (Contains("!?%()-{}[]", after.substr(0, 1))) return true;
  const std::string_view last = LastCodePoint(before);
  return last >= kFirstSymbol || (last.size() > 1 && Contains(kClosingMarks, last));
}

std::string_view WithoutBlanksBehind(std::string_view text) {
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

size_t LastBreak(std::string_view text) {
  size_t last = 0;
  for (size_t position = 0; position < text.size();) {
    if (MayBreakBetween(text.substr(0, position), text.substr(position))) last = position;
    position += FirstCharLength(text.substr(position));
  }
  return last;
}

size_t FitText(std::string_view text, int width, BreakAt where, int em,
               const std::function<int(std::string_view)>& measure) {
  width = std::max(width, 0);
  const auto room = static_cast<float>(width);
  float pixels_per_em = static_cast<float>(std::max(em, 1));
  const std::vector<Break> breaks = FindBreaks(text, where, room / pixels_per_em);

  // Each measured width tells better where the line will end.
  constexpr int kGuesses = 4;
  size_t fitting = 0;
  size_t too_many = breaks.size() + 1;
  for (int tries = 0; fitting + 1 < too_many; ++tries) {
    size_t count = (fitting + too_many) / 2;
    if (tries < kGuesses) {
      const auto beyond = std::partition_point(breaks.begin(), breaks.end(), [&](const Break& b) {
        return b.ems * pixels_per_em <= room;
      });
      count = std::clamp<size_t>(beyond - breaks.begin(), fitting + 1, too_many - 1);
    }
    const Break& end = breaks[count - 1];
    const int measured = measure(WithoutBlanksBehind(text.substr(0, end.position)));
    (measured <= width ? fitting : too_many) = count;
    pixels_per_em = static_cast<float>(measured) / end.ems;
  }
  if (fitting > 0) return breaks[fitting - 1].position;
  return where == BreakAt::kCharacters ? FirstCharLength(text) : 0;
}

size_t FitLine(std::string_view text, int width,
               const std::function<int(std::string_view)>& measure) {
  const int em = measure("中");
  const size_t length = FitText(text, width, BreakAt::kWords, em, measure);
  return length > 0 ? length : FitText(text, width, BreakAt::kCharacters, em, measure);
}

}  // namespace quorli
