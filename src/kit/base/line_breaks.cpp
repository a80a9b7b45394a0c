#include "kit/base/line_breaks.h"

#include <unicode/ubrk.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// From here on, characters are symbols, emoji and those of Chinese, Japanese and Korean.
constexpr std::string_view kFirstSymbol = "←";
// Bytes beside a place that decide whether a line may end there. They may begin and end within a
// character.
constexpr size_t kContext = 32;

// An invalid byte counts as a character of its own.
size_t FirstCharLength(std::string_view text) { return std::max<size_t>(CharLengthAt(text, 0), 1); }

// Walks through the places where Unicode's rules let a line end. There is one at a time.
class BreakFinder {
 public:
  explicit BreakFinder(std::string_view text) : text_(text) {
    UErrorCode error = U_ZERO_ERROR;
    utext_openUTF8(&source_, text.data(), static_cast<int64_t>(text.size()), &error);
    ubrk_setUText(Rules(), &source_, &error);
  }
  ~BreakFinder() { utext_close(&source_); }
  BreakFinder(const BreakFinder&) = delete;
  BreakFinder& operator=(const BreakFinder&) = delete;

  // The first one behind the position, or the end of the text.
  size_t FindNext(size_t position) {
    size_t next = ubrk_following(Rules(), static_cast<int32_t>(position));
    // Friendly sentences end with it～
    while (text_.substr(next).starts_with("～")) next = ubrk_next(Rules());
    return next;
  }

 private:
  static UBreakIterator* Rules() {
    thread_local const auto rules = [] {
      UErrorCode error = U_ZERO_ERROR;
      return std::unique_ptr<UBreakIterator, decltype(&ubrk_close)>(
          ubrk_open(UBRK_LINE, "zh_Hant", nullptr, 0, &error), ubrk_close);
    }();
    return rules.get();
  }

  const std::string_view text_;
  UText source_ = UTEXT_INITIALIZER;
};

struct Break {
  size_t position;
  float ems;  // the likely width of the text up to here
};

// All that a line of that many ems can reach, even with the narrowest letters.
std::vector<Break> FindBreaks(std::string_view text, BreakAt where, float ems_per_line) {
  constexpr float kUsualLetter = 0.55f;
  constexpr float kNarrowLetter = 0.2f;
  // Fonts are cut to whole sizes, which small ones feel.
  constexpr float kNarrowSymbol = 0.75f;
  std::vector<Break> breaks;
  size_t position = 0;
  float ems = 0;
  float least_ems = 0;
  while (position < text.size() && least_ems <= ems_per_line) {
    const std::string_view rest = text.substr(position);
    const bool is_wide = rest >= kFirstSymbol;
    ems += is_wide ? 1 : kUsualLetter;
    least_ems += is_wide ? kNarrowSymbol : kNarrowLetter;
    position += FirstCharLength(rest);
    breaks.push_back({position, ems});
  }
  if (where == BreakAt::kCharacters) return breaks;
  BreakFinder finder(text.substr(0, position + kContext));
  size_t next = 0;
  std::erase_if(breaks, [&](const Break& place) {
    if (next < place.position) next = finder.FindNext(place.position - 1);
    return next != place.position;
  });
  return breaks;
}

}  // namespace

bool MayBreakBetween(std::string_view before, std::string_view after) {
  if (before.empty() || after.empty()) return true;
  before.remove_prefix(before.size() - std::min(before.size(), kContext));
  const std::string text = std::string(before) + std::string(after.substr(0, kContext));
  return BreakFinder(text).FindNext(before.size() - 1) == before.size();
}

std::string_view WithoutBlanksBehind(std::string_view text) {
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

size_t LastBreak(std::string_view text) {
  BreakFinder finder(text);
  size_t last = 0;
  for (size_t next = 0; next < text.size(); next = finder.FindNext(next)) last = next;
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
