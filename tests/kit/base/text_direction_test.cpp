#include "kit/base/text_direction.h"

#include <gmock/gmock.h>

namespace quorli {
namespace {

std::string WithoutMarks(std::string text) {
  for (const std::string_view mark : {"\u200E", "\u200F", "\u061C"}) {
    while (text.find(mark) != text.npos) text.erase(text.find(mark), mark.size());
  }
  return text;
}

// The parts of a line from the left to the right, with "<" before those that are read from the
// right.
std::string Show(std::string_view line, const LineContext& context) {
  std::string shown;
  for (const DirectedText& part : GetDisplayOrder(line, context)) {
    const auto text = WithoutMarks(std::string(line.substr(part.start, part.end - part.start)));
    if (text.empty()) continue;
    if (!shown.empty()) shown += '|';
    if (part.is_right_to_left) shown += '<';
    shown += text;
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
    EXPECT_EQ(Show(test.line, {IsRightToLeft(test.line)}), test.shown) << test.line;
  }
}

TEST(TextDirection, NothingInvisibleTurnsNumbersAround) {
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

TEST(TextDirection, ALineKeepsThatOfItsParagraph) {
  EXPECT_FALSE(IsRightToLeft("12\nשלום"));
  EXPECT_EQ(WithDirection("abc", {false}), "abc");
  EXPECT_EQ(WithDirection("שלום", {true}), "שלום");
  for (const char* line : {"abc, שלום", "שלום, abc", "123!"}) {
    for (const bool is_right_to_left : {false, true}) {
      EXPECT_EQ(IsRightToLeft(WithDirection(line, {is_right_to_left})), is_right_to_left) << line;
    }
  }
}

// A line is seen as it would be with the rest of its paragraph beside it, drawn by itself too.
TEST(TextDirection, SignsAndNumbersGoWithTheWordsOnOtherLines) {
  const struct {
    std::vector<const char*> lines;
    std::vector<const char*> shown;
  } cases[] = {
      {{"say שלום, ", "עולם ok"}, {"say |<שלום,| ", "<עולם| ok"}},
      {{"say שלום, ", "world"}, {"say |<שלום|, ", "world"}},
      {{"say שלום", "(עולם) ok"}, {"say |<שלום", "<(עולם)| ok"}},
      {{"say שלום, ", "12, ", "עולם"}, {"say |<שלום,| ", "<,|12| ", "<עולם"}},
      {{"say שלום, ", "12 ok"}, {"say |<שלום,| ", "12| ok"}},
      {{"שלום abc, ", "def!"}, {"< |abc,|<שלום ", "<!|def"}},
      {{"قال نعم ", "50% نعم"}, {"<قال نعم ", "<% نعم|50"}},
      {{"say שלום,\n", "עולם"}, {"say |<שלום|,\n", "<עולם"}},
      {{"今天，", "12 點"}, {"今天，", "12 點"}},
  };
  for (const auto& test : cases) {
    std::string text;
    for (const char* line : test.lines) text += line;
    size_t start = 0;
    for (size_t i = 0; i < test.lines.size(); ++i) {
      const std::string_view line = test.lines[i];
      const LineContext context = GetLineContext(text, start, start + line.size());
      start += line.size();
      EXPECT_EQ(Show(line, context), test.shown[i]) << text;
      const std::string alone = WithDirection(line, context);
      EXPECT_EQ(Show(alone, {IsRightToLeft(alone)}), test.shown[i]) << text;
    }
  }
}

}  // namespace
}  // namespace quorli
