/*
 * Checks how texts, files and byte buffers become lists of strings and return from them. The
 * StringList cases cut a text into entries, decode and save files, and read the entries as an INI
 * file. The others cover SplitText and a counted, NUL-terminated binary form.
 */
#include "kit/base/string_list.h"

#include <gmock/gmock.h>

#include "kit/base/files/file_system.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using LineEnds = StringList::LineEnds;

TEST(StringList, CutsTextsAfterEachLineFeed) {
  StringList list;
  // Carriage returns vanish even in the middle of a line, and do not end an entry.
  list.SetText("a\r\n\nb\rc", LineEnds::kKeep);
  EXPECT_THAT(list, ElementsAre("a\n", "\n", "bc"));
  EXPECT_EQ(list.GetText(), "a\n\nbc");

  list.SetText("a\r\n\nb\n", LineEnds::kDrop);
  EXPECT_THAT(list, ElementsAre("a", "", "b"));
  // kDrop forgot the line feeds, so separate puts one between entries; the one after b is not
  // restored.
  EXPECT_EQ(list.GetText(/*separate=*/true), "a\n\nb");

  list.SetText("", LineEnds::kKeep);
  EXPECT_TRUE(list.empty());
}

TEST(StringList, ReadsEveryKindOfTextFile) {
  const TemporaryFolder folder;
  // Content with NUL bytes needs an explicit length, since a std::string made from a bare literal
  // ends at the first one. Text also ends at a NUL, yet two NUL bytes alone are refused.
  const struct {
    std::string content;
    std::optional<std::string> text;
  } kCases[] = {
      {"中😀\r\n", "中😀\r\n"},
      {"\xEF\xBB\xBF中😀\r\n", "中😀\r\n"},
      {{"\xFF\xFE\x2D\x4E\x3D\xD8\x00\xDE\r\0\n\0", 12}, "中😀\r\n"},
      {{"ab\0cd", 5}, "ab"},
      {"", ""},
      {"\xEF\xBB\xBF", ""},
      {{"\0\0", 2}, std::nullopt},
      {"\xEF\xBB\xBF"
       "a\xFF",
       std::nullopt},
      {{"\xFF\xFE\x00\xDE", 4}, std::nullopt},
  };
  for (const auto& test : kCases) {
    File file(folder.Write("list.txt", test.content), "rb");
    std::string text;
    EXPECT_EQ(ReadTextFile(file, &text), test.text.has_value()) << test.content;
    // A refused file must leave no partial text, such as the a before the bad byte.
    EXPECT_EQ(text, test.text.value_or("")) << test.content;
  }
}

TEST(StringList, ComesBackFromItsFile) {
  const TemporaryFolder folder;
  StringList saved, loaded;
  saved.SetText("第一行\n第二行\n", LineEnds::kKeep);
  const std::string path = folder.Write("list.txt", "old");
  for (const bool utf8_mark : {false, true}) {
    ASSERT_TRUE(saved.SaveToFile(path, utf8_mark));
    EXPECT_EQ(ReadWholeFile(path)->starts_with("\xEF\xBB\xBF"), utf8_mark);
    ASSERT_TRUE(loaded.LoadFromFile(path, LineEnds::kKeep));
    EXPECT_EQ(loaded, saved);
  }
  EXPECT_FALSE(loaded.LoadFromFile(path + ".missing", LineEnds::kKeep));
  EXPECT_EQ(loaded, saved);
}

TEST(StringList, AnswersLikeAnIniFile) {
  StringList list({"top=1", "[window]", "width=540", "width_max=", "width=600", "=odd", "[key=x]",
                   "[sound]", "on=1=2"});
  EXPECT_THAT(list.GetSectionNames(), ElementsAre("window", "sound"));
  EXPECT_THAT(list.GetSection("window"),
              ElementsAre("width=540", "width_max=", "width=600", "=odd"));
  EXPECT_THAT(list.GetSection("sound"), ElementsAre("on=1=2"));
  EXPECT_TRUE(list.GetSection("video").empty());
  EXPECT_THAT(list.GetSection("window").GetNames(), ElementsAre("width", "width_max", "width"));
  EXPECT_THAT(list.GetValues("width"), ElementsAre("540", "600"));
  // The first equals sign splits name from value; names match only as a whole, so wid does not
  // find width.
  EXPECT_EQ(list.GetValue("on"), "1=2");
  EXPECT_EQ(list.GetValue("wid"), "");

  list.SetValue("width", "700");
  // Without an entry of that name a new one goes to the end; with several, SetValue changes just
  // the first.
  list.SetValue("wid", "8");
  EXPECT_THAT(list.GetValues("width"), ElementsAre("700", "600"));
  EXPECT_EQ(list[list.size() - 1], "wid=8");
}

TEST(SplitText, DropsEmptyPieces) {
  EXPECT_THAT(SplitText(",a,,b,", ','), ElementsAre("a", "b"));
  EXPECT_THAT(SplitText("a b", ','), ElementsAre("a b"));
  EXPECT_THAT(SplitText("", ','), ElementsAre());
  EXPECT_EQ(JoinText({"a", "b"}, ','), "a,b");
  EXPECT_EQ(JoinText({}, ','), "");
}

TEST(BinaryStringList, StopsAtTheEndOfTheBytes) {
  std::string bytes;
  AppendStringList({"中", "", "last"}, &bytes);
  // A four-byte count, lowest byte first, then each string with a NUL: 4 + 4 + 1 + 5 = 14 bytes.
  EXPECT_EQ(bytes, std::string("\x03\0\0\0中\0\0last\0", 14));
  AppendCString("more", &bytes);
  std::string_view rest = bytes;
  std::vector<std::string> list;
  std::string text;
  EXPECT_TRUE(ReadStringList(&rest, &list));
  EXPECT_THAT(list, ElementsAre("中", "", "last"));
  EXPECT_TRUE(ReadCString(&rest, &text));
  EXPECT_EQ(text, "more");
  EXPECT_FALSE(ReadCString(&rest, &text));
  EXPECT_EQ(text, "");

  using namespace std::string_view_literals;
  // The count claims far more strings than there are bytes, so reading must end with the bytes and
  // keep what it found.
  std::string_view damaged =
      "\xFF\xFF\xFF\xFF"
      "a\0bc"sv;
  EXPECT_FALSE(ReadStringList(&damaged, &list));
  EXPECT_THAT(list, ElementsAre("a", "bc"));
  std::string_view cut = "\x01";
  EXPECT_FALSE(ReadStringList(&cut, &list));
  EXPECT_THAT(list, ElementsAre());
}

}  // namespace
}  // namespace quorli
