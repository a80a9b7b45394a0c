/*
 * Checks line wrapping and fitting with made-up character widths, so that no result depends on an
 * installed font. Listed cases pin down where lines may break. Random texts then check two rules
 * that hold for any input: the wrapped lines join to the same text, and no line's visible part is
 * wider than allowed.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "kit/base/line_breaks.h"
#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// Letters are 10 pixels wide, all else 20.
int Measure(std::string_view text) {
  int width = 0;
  while (!text.empty()) {
    // At least one byte is taken per turn, as a length of 0 would keep the loop from ending.
    const size_t length = std::max<size_t>(Utf8CharLength(text), 1);
    width += length == 1 ? 10 : 20;
    text.remove_prefix(length);
  }
  return width;
}

TEST(WordWrap, BreaksWhereReadersExpectIt) {
  using Lines = std::vector<std::string>;
  // Widths follow Measure. In "今天天，很好" at 70, the first three characters take 60, but the comma
  // would make 80 and may not begin a line, so 天 moves down with it. Lines without a line feed
  // join the next one: "ghi" and "jk" become "ghijk".
  const struct {
    const char* what;
    int width;
    Lines lines, wrapped;
  } kCases[] = {
      {"narrow lines stay", 100, {"ab cd\n", "", "ef"}, {"ab cd\n", "", "ef"}},
      {"blanks stay on the line they end", 60, {"abc  defg\n"}, {"abc  ", "defg\n"}},
      {"long words are cut", 30, {"abcdefgh"}, {"abc", "def", "gh"}},
      {"at least one character stays", 5, {"a中b"}, {"a", "中", "b"}},
      {"a word that fits exactly stays", 30, {"abc\n"}, {"abc\n"}},
      {"so do several words", 50, {"ab cd"}, {"ab cd"}},
      {"Chinese breaks anywhere", 70, {"今天天氣很好"}, {"今天天", "氣很好"}},
      {"no line begins with a comma", 70, {"今天天，很好"}, {"今天", "天，很", "好"}},
      {"between Chinese and letters", 70, {"今天abcd天氣"}, {"今天", "abcd天", "氣"}},
      {"dates stay whole", 110, {"on 2024-05-06"}, {"on ", "2024-05-06"}},
      {"so do phone numbers", 130, {"電話02-2345-6789"}, {"電話", "02-2345-6789"}},
      {"words may part behind a hyphen", 60, {"an e-mail"}, {"an e-", "mail"}},
      {"addresses part behind a slash", 90, {"a.io/bc/d?e=f"}, {"a.io/bc/", "d?e=f"}},
      {"Thai parts between its words", 90, {"สวัสดีครับวันนี้"}, {"สวัสดี", "ครับ", "วันนี้"}},
      {"closing marks stay behind a sentence", 80, {"他說「好。」嗎"}, {"他說", "「好。」", "嗎"}},
      {"and so does a friendly wave", 60, {"謝謝你～"}, {"謝謝", "你～"}},
      {"an emoji is never cut",
       50,
       {"👨‍👩👍🏽👍🏽"},
       {"👨‍👩👍🏽", "👍🏽"}},
      {"line feeds inside a line break it", 200, {"ab cd\nef\n"}, {"ab cd\n", "ef\n"}},
      {"paragraphs flow on", 60, {"abc def ghi", "jk l\n"}, {"abc ", "def ", "ghijk ", "l\n"}},
      {"paragraphs end at a line feed", 60, {"abc defg\n", "h\n"}, {"abc ", "defg\n", "h\n"}},
      {"broken bytes are never lost",
       30,
       {"ab\xFF\xFF"
        "cd\xFF"},
       {"ab\xFF",
        "\xFF"
        "cd",
        "\xFF"}},
  };
  for (const auto& test : kCases) {
    StringList list(test.lines);
    list.WrapLines(test.width, Measure);
    EXPECT_THAT(list, testing::ElementsAreArray(test.wrapped)) << test.what;
  }
}

// A font's letters are smaller than its em where its size was cut to a whole number.
TEST(FitText, FillsTheLineWithLettersSmallerThanTheEm) {
  std::string text;
  for (int i = 0; i < 40; ++i) text += "中";
  const auto measure = [](std::string_view text) { return static_cast<int>(text.size()) / 3 * 14; };
  // Each character is three bytes and 14 wide, so 280 holds 20 of them, or 60 bytes. Dividing by
  // the em of 16 would stop at 17.
  EXPECT_EQ(FitText(text, 20 * 14, BreakAt::kWords, /*em=*/16, measure), 20 * 3);
}

TEST(WordWrap, LosesNothingAndNeverOverflows) {
  const std::string_view kPieces[] = {"a",  "bc",   "defghijklmn", " ",    "  ",
                                      "中", "文字", "，",          "👍🏽", "\n"};
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    std::string text;
    // The count may be 0, so empty texts are tried too.
    for (int i = random() % 40; i > 0; --i) text += kPieces[random() % std::size(kPieces)];
    const int width = 20 + random() % 150;

    StringList list;
    // Line feeds must stay in the lines, or the joined text below would lack them.
    list.SetText(text, StringList::LineEnds::kKeep);
    list.WrapLines(width, Measure);
    EXPECT_EQ(list.GetText(), text);
    for (const std::string& line : list) {
      // Blanks and line feeds at the end may hang over the width, so they aren't measured. If a
      // line holds nothing else, the search returns npos, and npos + 1 wraps to 0: the visible
      // part is empty.
      const std::string_view visible =
          std::string_view(line).substr(0, line.find_last_not_of(" \n") + 1);
      EXPECT_LE(Measure(visible), width) << text;
    }
  }
}

}  // namespace
}  // namespace quorli
