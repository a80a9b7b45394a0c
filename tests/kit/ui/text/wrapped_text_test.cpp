/*
 * Checks how text is split into lines by measured width, and how little is measured again after an
 * edit. Lines reads the result back for whole comparisons. The random test feeds one long-lived
 * object edit by edit and compares it with a fresh one, while recording callbacks show which parts
 * were measured.
 */
#include "kit/ui/text/wrapped_text.h"

#include <gmock/gmock.h>

#include <random>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// Every character is 10 pixels wide.
int Measure(std::string_view text) { return static_cast<int>(CountChars(text)) * 10; }

std::vector<std::string> Lines(const WrappedText& text) {
  std::vector<std::string> lines;
  for (size_t i = 0; i < text.size(); ++i) lines.emplace_back(text[i]);
  return lines;
}

TEST(WrappedTextTest, EndsAndBreaks) {
  WrappedText text;
  text.SetFormat({60}, Measure);
  EXPECT_THAT(Lines(text), ElementsAre(""));
  text.SetText("one two\n\nthree\n", Measure);
  EXPECT_THAT(Lines(text), ElementsAre("one ", "two", "", "three", ""));
  // Offset 3 is the space that ends "one ", 7 the break after "two", 8 the break that makes the
  // empty line. 15 is the end of the text and falls on the empty line behind the last break.
  EXPECT_EQ(text.LineOf(3), 0u);
  EXPECT_EQ(text.LineOf(4), 1u);
  EXPECT_EQ(text.LineOf(7), 1u);
  EXPECT_EQ(text.LineOf(8), 2u);
  EXPECT_EQ(text.LineOf(15), 4u);

  text.SetFormat({0}, Measure);
  EXPECT_THAT(Lines(text), ElementsAre("one two", "", "three", ""));
}

TEST(WrappedTextTest, TheLastAllowedLineTakesTheRest) {
  WrappedText text;
  text.SetFormat({20, 3}, Measure);
  text.SetText("a b c d e f", Measure);
  EXPECT_THAT(Lines(text), ElementsAre("a ", "b ", "c d e f"));
  text.SetText("a b\nc d\ne", Measure);
  // Each paragraph keeps a line of its own: three paragraphs under a limit of 3 leave nothing for
  // wrapping, a limit of 4 lets the first one wrap once, and a limit of 2 still gives three lines.
  EXPECT_THAT(Lines(text), ElementsAre("a b", "c d", "e"));
  text.SetFormat({20, 4}, Measure);
  EXPECT_THAT(Lines(text), ElementsAre("a ", "b", "c d", "e"));
  text.SetFormat({20, 2}, Measure);
  EXPECT_THAT(Lines(text), ElementsAre("a b", "c d", "e"));
}

// After any change the lines are those of the same text wrapped anew, and only changed paragraphs
// are measured.
TEST(WrappedTextTest, WrapsOnlyWhatChanged) {
  const std::string_view pieces[] = {"a",    "bc ",  "defghijklm", " ",   "中",
                                     "文字", "👍🏽", "\n",         "\n\n"};
  std::mt19937 random(1);
  std::string content;
  WrappedText text;
  text.SetFormat({80}, Measure);
  for (int step = 0; step < 3000; ++step) {
    // Offsets count bytes, so an edit may cut a character in half.
    const size_t from = random() % (content.size() + 1);
    const size_t length = random() % 3 == 0 ? random() % 30 : 0;
    content.replace(from, length, pieces[random() % std::size(pieces)]);
    if (content.size() > 600) content.erase(random() % 300, 400);

    std::string measured;
    text.SetText(content, [&](std::string_view part) {
      measured += part;
      return Measure(part);
    });
    EXPECT_THAT(measured, testing::Not(testing::HasSubstr("\n")));
    WrappedText anew;
    // Text before format, the reverse of the object under test: both orders have to give the same
    // lines.
    anew.SetText(content, Measure);
    anew.SetFormat({80}, Measure);
    ASSERT_EQ(Lines(text), Lines(anew)) << content;
  }

  std::string long_text;
  for (int i = 0; i < 100; ++i) long_text += "line " + std::to_string(i) + "\n";
  text.SetText(long_text, Measure);
  long_text.insert(long_text.find(" 50"), "s");
  std::string measured;
  text.SetText(long_text, [&](std::string_view part) {
    measured += std::string(part) + "|";
    return Measure(part);
  });
  EXPECT_EQ(measured, "中|lines 50|");
  text.SetText(long_text, [&](std::string_view) {
    ADD_FAILURE() << "the same text was measured again";
    return 0;
  });
}

}  // namespace
}  // namespace quorli
