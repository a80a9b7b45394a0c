/*
 * Checks how a line that mixes reading directions is cut into parts for display, and how
 * characters that force text from right to left are removed.
 */
#include "kit/base/text_direction.h"

#include <gmock/gmock.h>

namespace quorli {
namespace {

// The parts of a line from the left to the right, with "<" before those that are read from the
// right.
std::string Show(std::string_view line) {
  std::string shown;
  // start and end count bytes in line, so the parts can be cut from it directly.
  for (const DirectedText& part : GetDisplayOrder(line)) {
    if (!shown.empty()) shown += '|';
    if (part.is_right_to_left) shown += '<';
    shown += line.substr(part.start, part.end - part.start);
  }
  return shown;
}

TEST(TextDirection, LinesAreOrderedAsTheyAreRead) {
  // The first letter decides the direction of the whole line: שלום Dana 12 begins at the right, so
  // Dana 12 comes first from the left.
  const struct {
    const char* line;
    const char* shown;
  } cases[] = {
      {"", ""},
      {"今天 8 點 👩‍👧, ok", "今天 8 點 👩‍👧, ok"},
      {"שלום עולם!", "<שלום עולם!"},
      {"say שלום עולם!", "say |<שלום עולם|!"},
      {"שלום Dana 12", "Dana 12|<שלום "},
      {"عندي 12 كتابا", "< كتابا|12|<عندي "},
      {"👋 שלום", "<👋 שלום"},
      {"\xFF\xFFש", "<\xFF\xFFש"},
      {"invoice_\u202Efdp.desktop", "invoice_\u202Efdp.desktop"},
      {"\u2067invoice_\u202Bfdp\u2069.desktop", "\u2067invoice_\u202Bfdp\u2069.desktop"},
  };
  for (const auto& test : cases) EXPECT_EQ(Show(test.line), test.shown) << test.line;
}

TEST(TextDirection, NothingInvisibleTurnsNumbersAround) {
  // U+200E, which marks left to right, stays, while U+200F, its opposite, goes.
  constexpr const char* kCases[][2] = {
      {"匯到 \u200F812 0034 5678\u200F。", "匯到 812 0034 5678。"},
      {"\u061C812 0034\u070F 5678", "812 0034 5678"},
      {"\u202E8765 4321\u202C", "8765 4321"},
      {"👩‍👧 a\u200E, \xFF", "👩‍👧 a\u200E, \xFF"},
      {"C++\u200E שלום\u200F!\u202E", "C++\u200E שלום\u200F!"},
      {"נעם׃", "נעם׃"},
  };
  for (const auto& [text, rest] : kCases) EXPECT_EQ(WithoutForcedDirections(text), rest);
}

}  // namespace
}  // namespace quorli
