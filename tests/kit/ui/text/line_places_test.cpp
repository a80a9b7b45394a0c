/*
 * Checks how positions in a line of text map to pixels and back when left-to-right and
 * right-to-left text mix. Positions are byte offsets, and a fixed width for each character keeps
 * the expected pixels easy to work out.
 */
#include "kit/ui/text/line_places.h"

#include <gmock/gmock.h>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// Every character is 10 pixels wide.
int Measure(std::string_view text) { return static_cast<int>(CountChars(text)) * 10; }

LinePlaces Places(std::string_view line) { return {line, {IsRightToLeft(line)}, Measure}; }

std::string ShowStretches(std::string_view line, TextRange range) {
  std::string shown;
  for (const auto& [left, right] : Places(line).GetStretches(range)) {
    shown += std::to_string(left) + "-" + std::to_string(right) + " ";
  }
  return shown;
}

// "ab אבג" is seen as "ab גבא"; the letters of Hebrew take two bytes.
TEST(LinePlacesTest, CaretAndPointerMeetAtTheSamePlace) {
  const struct {
    const char* line;
    std::vector<int> caret_x;  // at each character
    // At the edges of the mixed line, x = 32 hits the left half of the last Hebrew letter, which
    // is its end, 9; x = 62 lies past the text and also gives 9.
    std::vector<size_t> hits;  // what a click on the left half of each 10 pixels means
  } cases[] = {
      {"", {0}, {0}},
      {"abc", {0, 10, 20, 30}, {0, 1, 2, 3}},
      {"אבג", {30, 20, 10, 0}, {6, 4, 2, 0}},
      {"ab אבג", {0, 10, 20, 30, 50, 40, 30}, {0, 1, 2, 9, 7, 5, 9}},
      {"אב 12", {50, 40, 30, 20, 10, 20}, {5, 6, 5, 4, 2, 0}},
  };
  for (const auto& test : cases) {
    const std::string_view line = test.line;
    const LinePlaces places = Places(line);
    std::vector<int> caret_x;
    for (size_t position = 0; position <= line.size(); ++position) {
      caret_x.push_back(places.GetX(position));
      // Together with the loop's own step this moves on by one whole character. At the end it adds
      // nothing, so the caret behind the last character is checked too.
      position += position < line.size() ? CharLengthAt(line, position) - 1 : 0;
    }
    EXPECT_EQ(caret_x, test.caret_x) << line;
    std::vector<size_t> hits;
    for (int x = 2; hits.size() < test.hits.size(); x += 10) {
      hits.push_back(places.HitTest(x).nearest);
    }
    EXPECT_EQ(hits, test.hits) << line;
  }
}

TEST(LinePlacesTest, ASelectionMayBeTornApart) {
  EXPECT_EQ(ShowStretches("abcd", {1, 3}), "10-30 ");
  EXPECT_EQ(ShowStretches("אבג", {0, 2}), "20-30 ");
  // Bytes 1 to 5 are "b", the space and the first Hebrew letter, which is seen at the far right,
  // so the selection has two parts.
  EXPECT_EQ(ShowStretches("ab אבג", {1, 5}), "10-30 50-60 ");
  EXPECT_EQ(ShowStretches("abc", {1, 1}), "");
}

}  // namespace
}  // namespace quorli
