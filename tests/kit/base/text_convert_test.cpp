/*
 * Checks the conversions between UTF-8 and UTF-16 and the measuring of characters. Two pairs of
 * functions differ: WideToUtf8 writes each half of a surrogate pair as three bytes of its own and
 * Utf8ToWide stops at damage, while LocalToWide and WideToLocal join the halves and put U+FFFD
 * where input is damaged. Lengths are in bytes, and 0 means that no whole character begins there.
 */
#include "kit/base/text_convert.h"

#include <gtest/gtest.h>

namespace quorli {
namespace {

constexpr char kGrinTwoHalves[] = "\xED\xA0\xBD\xED\xB8\x80";  // U+1F600 as peers send it

TEST(TextConvert, Utf8ToWideStopsAtTheFirstMalformedSequence) {
  // A half alone counts as valid; other malformed input returns false but keeps the text before
  // it.
  const struct {
    std::string_view text;
    std::u16string_view wide;
    bool valid;
  } kCases[] = {
      {"", u"", true},
      {"abc", u"abc", true},
      {"é中😀", u"é中😀", true},
      {kGrinTwoHalves, u"😀", true},
      {"\xED\xA0\xBD", std::u16string_view(u"\xD83D", 1), true},
      {"ab\xC3(", u"ab", false},
      {"中\x80", u"中", false},
      {"a\xE4\xB8", u"a", false},
      {"a\xFF", u"a", false},
      {"a\xF4\x90\x80\x80", u"a", false},  // above U+10FFFF
  };
  for (const auto& test : kCases) {
    // Old content must go even when the input is empty or malformed.
    std::u16string wide = u"old";
    EXPECT_EQ(Utf8ToWide(test.text, &wide), test.valid) << test.text;
    EXPECT_EQ(wide, test.wide) << test.text;
  }
}

TEST(TextConvert, PeersGetEachHalfOfAnEmojiOnItsOwn) {
  EXPECT_EQ(WideToUtf8(u"aé中"), "aé中");
  // Six bytes, three for each half, where standard UTF-8 has four.
  EXPECT_EQ(WideToUtf8(u"😀"), kGrinTwoHalves);
}

TEST(TextConvert, TextsOfTheProgramSurviveTheWayToUtf16AndBack) {
  const std::string text = "a é 中文 😀 👨‍👩‍👧";
  EXPECT_EQ(WideToLocal(LocalToWide(text)), text);
  EXPECT_EQ(WideToLocal(LocalToWide(kGrinTwoHalves)), "😀");
  EXPECT_EQ(LocalToWide(std::string_view("ab\0cd", 5)), u"ab");
  EXPECT_EQ(WideToLocal(std::u16string_view(u"ab\0cd", 5)), "ab");
}

TEST(TextConvert, DamageShowsAsOneMarkAndHidesNothingElse) {
  // The two bad bytes \xFF\x80 give one mark, and the cut-off \xE4\xB8 does not swallow the z.
  EXPECT_EQ(LocalToWide("a\xE4\xB8z\xFF\x80中\xF0\x9F"), u"a\uFFFDz\uFFFD中\uFFFD");
  const char16_t lone_halves[] = {'a', 0xDE00, 'b', 0xD83D};
  EXPECT_EQ(WideToLocal({lone_halves, 4}), "a\uFFFDb\uFFFD");
}

TEST(TextConvert, Utf16ToWideRefusesALowSurrogateWithoutItsHighOne) {
  // Units are little-endian and an odd last byte is ignored. A high half without its low one
  // passes, but not the reverse.
  const struct {
    std::string_view bytes;
    std::u16string wide;
    bool valid;
  } kCases[] = {
      {{"A\0\x2D\x4E", 4}, u"A中", true},
      {{"A\0B", 3}, u"A", true},
      {{"\x3D\xD8\x00\xDE", 4}, u"😀", true},
      {{"A\0\x00\xDC", 4}, u"A", false},
      {{"\x3D\xD8\x00\xDE\x00\xDE", 6}, u"😀", false},
      {{"\x3D\xD8\x41\x00", 4}, {0xD83D, 'A'}, true},
      {"\x3D\xD8", {0xD83D}, true},
  };
  for (const auto& test : kCases) {
    std::u16string wide;
    EXPECT_EQ(Utf16ToWide(test.bytes, &wide), test.valid);
    EXPECT_EQ(wide, test.wide);
  }
}

TEST(TextConvert, OnlyControlCharactersAreLeftOut) {
  // U+0080 and its like take two bytes in UTF-8, so removal goes by character; stray bytes such as
  // \xFF stay.
  EXPECT_EQ(WithoutControls("a\x01\x1F\x7F\u0080\u0085b\u009F"), "ab");
  const std::string text = "\ta é\u00A0中\r\n😀\xFF\xE4";
  EXPECT_EQ(WithoutControls(text), text);
}

TEST(TextConvert, ByteOrderMarks) {
  EXPECT_EQ(Utf8BomLength("\xEF\xBB\xBF"
                          "A"),
            3u);
  EXPECT_EQ(Utf8BomLength("\xEF\xBB"), 0u);
  EXPECT_EQ(Utf16BomLength({"\xFF\xFE"
                            "A\0",
                            4}),
            2u);
  EXPECT_EQ(Utf16BomLength("\xFE\xFF"), 0u);
}

TEST(TextConvert, CharactersAreWhatPeopleSee) {
  const struct {
    std::string_view text;
    size_t length;
  } kCases[] = {
      {"", 0},
      {"abc", 1},
      {"a\U0001F3FD", 1},  // letters take no skin tone
      {"中文", 3},
      {"한한", 3},  // begins with the same byte as half an emoji
      {"中︰", 3},  // punctuation beside the variation selectors
      {"👍🏽👍", 8},
      {"❤️❤", 6},
      {"👨‍👩", 11},
      {"🇹🇼🇹🇼", 8},
      {"🇹中", 4},
      {"👩🏽‍❤️‍👨🏿 ", 28},
      {"\xED\xA0\xBD\xED\xB8\x80\xED\xA0\xBD", 6},
      {"\xED\xA0\xBD\xED\xB1\x8D\xED\xA0\xBC\xED\xBF\xBD", 12},  // 👍🏽 in halves
      {"\xED\xA0\xBD"
       "a",
       3},
      {"e\u0301a", 3},
      {"किताब", 6},  // a consonant with its vowel
      {"กำ", 6},
      {"1\uFE0F\u20E3", 7},
      {"👨\u200D", 7},
      {"👨\u200D\xFF", 7},
      {"\x80", 0},
      {"\xE4\xB8", 0},
  };
  for (const auto& test : kCases) EXPECT_EQ(Utf8CharLength(test.text), test.length) << test.text;

  EXPECT_EQ(CharLengthAt("a中", 1), 3u);
  EXPECT_EQ(CharLengthAt("a中", 4), 0u);
  EXPECT_EQ(CountChars("a中👍🏽👨‍👩!"), 5u);
  // Counting ends at the malformed byte, so cd is left out.
  EXPECT_EQ(CountChars("ab\xFF"
                       "cd"),
            2u);
}

TEST(TextConvert, Utf16CharLength) {
  EXPECT_EQ(Utf16CharLength(u""), 0u);
  EXPECT_EQ(Utf16CharLength(u"中"), 2u);
  EXPECT_EQ(Utf16CharLength(u"😀"), 4u);
  EXPECT_EQ(Utf16CharLength(std::u16string{0xD83D, 'a'}), 0u);
  EXPECT_EQ(Utf16CharLength(std::u16string{0xDE00}), 0u);
}

TEST(TextConvert, NamesOfOldFilesCanBeRead) {
  EXPECT_EQ(FileNameToText("/files/報告.pdf"), "報告.pdf");
  EXPECT_EQ(FileNameToText("/files/\xB3\xF8\xA7i.pdf"), "報告.pdf");
  // Names that are not UTF-8 are read as Big5, where the second byte of 功 is a backslash and must
  // not split the name.
  EXPECT_EQ(FileNameToText("/files/\xA5\\.pdf"), "功.pdf");
  EXPECT_TRUE(IsUtf8(FileNameToText("\xFF\xFE.pdf")));
}

}  // namespace
}  // namespace quorli
