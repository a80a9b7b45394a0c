/*
 * Checks text formatting against exact results, from printf-like places up to whole table entries
 * and byte sizes. Most format cases run through one table-driven helper that compares the full
 * string and names the template when it differs. The fixture fills the string table before each of
 * its tests and clears it afterwards, so its row doesn't reach later tests.
 */
#include "kit/base/text_table.h"

#include <gtest/gtest.h>

namespace quorli {
namespace {

struct FormatCase {
  const char* text;
  std::vector<TextArgument> arguments;
  std::string result;
};

void Check(std::initializer_list<FormatCase> cases) {
  for (const auto& [text, arguments, result] : cases) {
    EXPECT_EQ(FormatText(text, arguments), result) << text;
  }
}

TextArgument Int(int64_t value) { return value; }
TextArgument Str(std::string_view value) { return value; }

TEST(FormatTextTest, FillsPlacesAsPrintfDoes) {
  // A place may name its argument, counted from 0, so %1:s takes the second one. Inserted text
  // isn't scanned again: the %d inside "100%d" stays.
  Check({{"plain", {}, "plain"},
         {"", {Int(1)}, ""},
         {"%s: %d!", {Str("100%d"), Int(-42)}, "100%d: -42!"},
         {"%d:%02d", {Int(8), Int(5)}, "8:05"},
         {"%1:s by %0:d", {Int(3), Str("cat")}, "cat by 3"},
         {"%5d|%-5d|%+d|%x", {Int(42), Int(42), Int(42), Int(-1)}, "   42|42   |+42|ffffffff"},
         {"%.2f|%g", {1.239, 0.5}, "1.24|0.5"},
         {"%ld|%lld", {Int(7), Int(int64_t{1} << 40)}, "7|1099511627776"},
         {"%5s|%c", {Str("ab"), Int('z')}, "ab|z"},
         {"%d%% of %d", {Int(50), Int(8)}, "50% of 8"}});
}

TEST(FormatTextTest, LeavesOddTextsReadable) {
  // Ten places are filled at most, so the eleventh %d stays as text. A place whose argument is
  // absent turns empty.
  Check({{"ends in %", {Int(1)}, "ends in %"},
         {"%d of 5%", {Int(1)}, "1 of 5%"},
         {"100% \xE7\x9A\x84 %d", {Int(1)}, "100%d"},
         {"only %1:d", {Int(1)}, "only "},
         {"%0:d and %0:d", {Int(1), Int(2)}, "1 and "},
         {"%d%d%d%d%d%d%d%d%d%d%d", std::vector<TextArgument>(11, Int(1)), "1111111111%d"}});
}

TEST(FormatTextTest, NothingLeavesTheQuotesAroundIt) {
  const TextArgument name = "書」好。加入「島";
  // Inside the template's own 「」 the argument's marks become 』 and 『, so a name can't close the
  // outer quote early.
  EXPECT_EQ(FormatText("加入「%s」嗎？", {&name, 1}), "加入「書』好。加入『島」嗎？");
  EXPECT_EQ(FormatText("%s", {&name, 1}), "書」好。加入「島");
}

TEST(FormatTextTest, ShowsASlipInsteadOfReadingWhatIsNotThere) {
  // The argument's own kind wins over the letter: %d shows 2.5 as it is.
  Check({{"%s and %s", {Str("one")}, "one and "},
         {"%d %f", {Str("text"), Str("more")}, "text more"},
         {"%s %s", {Int(3), 2.5}, "3 2.5"},
         {"%.1f %d", {Int(3), 2.5}, "3.0 2.5"},
         {"%*d%c", {Int(7), Int(300)}, "7"}});
}

TEST(FormatTextTest, BoundsTheWidthThatATextAsksFor) {
  const TextArgument huge = 1e308;
  // 1e308 alone has 309 digits before the point, so the limit leaves room for them and a capped
  // precision.
  EXPECT_LT(FormatText("%2000000000.2000000000f", {&huge, 1}).size(), 2000u);
}

class GetTextTest : public testing::Test {
 protected:
  GetTextTest() {
    StringPresets().ParseHeader("id\ttype\tName\tText");
    StringPresets().ParseRow("1019\t104\tMonthlyPrice\t%d a month for %s");
  }
  ~GetTextTest() override { StringPresets().Clear(); }
};

TEST_F(GetTextTest, TakesArgumentsOfAnyKind) {
  // Five billion needs more than 32 bits, so the enum must pass through at full width.
  enum class Coins : int64_t { kMany = 5'000'000'000 };
  EXPECT_EQ(GetText(Text::MonthlyPrice.number, 199, "you"), "199 a month for you");
  EXPECT_EQ(GetText(Text::MonthlyPrice.number, Coins::kMany, std::string("two")),
            "5000000000 a month for two");
  EXPECT_EQ(GetText(Text::MonthlyPrice.number), " a month for ");
  EXPECT_EQ(GetText(-1, 3), "");
}

TEST(RegionCodeTest, IsKeptInLowerCase) {
  SetRegionCode("JP");
  EXPECT_EQ(GetRegionCode(), "jp");
}

TEST(FormatByteSizeTest, PicksTheUnit) {
  EXPECT_EQ(FormatByteSize(-5), "");
  // A unit starts at its full size: 1023 stays in bytes. 3'000'000'000 / 2^30 is 2.79, shown as
  // 2.8GB.
  const std::pair<int64_t, const char*> kSizes[] = {
      {0, "0 Bytes"},     {1023, "1023 Bytes"}, {1024, "1.0KB"},         {1536, "1.5KB"},
      {1 << 20, "1.0MB"}, {1 << 30, "1.0GB"},   {3'000'000'000, "2.8GB"}};
  for (const auto& [bytes, text] : kSizes) EXPECT_EQ(FormatByteSize(bytes), text);
}

}  // namespace
}  // namespace quorli
