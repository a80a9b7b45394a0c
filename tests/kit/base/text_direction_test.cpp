#include "kit/base/text_direction.h"

#include <gmock/gmock.h>

namespace quorli {
namespace {

// The parts of a line from the left to the right, with "<" before those that are read from the
// right.
std::string Show(std::string_view line, bool is_right_to_left) {
  std::string shown;
  for (const DirectedText& part : GetDisplayOrder(line, is_right_to_left)) {
    if (!shown.empty()) shown += '|';
    if (part.is_right_to_left) shown += '<';
    shown += line.substr(part.start, part.end - part.start);
  }
  return shown;
}

TEST(TextDirection, LinesAreOrderedAsTheyAreRead) {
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
  for (const auto& test : cases) {
    EXPECT_EQ(Show(test.line, IsRightToLeft(test.line)), test.shown) << test.line;
  }
}

TEST(TextDirection, ALineKeepsThatOfItsParagraph) {
  EXPECT_FALSE(IsRightToLeft("12\nשלום"));
  EXPECT_EQ(WithDirection("abc", false), "abc");
  EXPECT_EQ(WithDirection("שלום", true), "שלום");
  for (const char* line : {"abc, שלום", "שלום, abc", "123!"}) {
    for (const bool is_right_to_left : {false, true}) {
      EXPECT_EQ(IsRightToLeft(WithDirection(line, is_right_to_left)), is_right_to_left) << line;
    }
  }
}

}  // namespace
}  // namespace quorli
