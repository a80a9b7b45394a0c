/*
 * Tests the binary form of a DocNode, by round trips and by bytes put together by hand. A node is
 * its name, value and comment, followed by the number of its children and the children themselves.
 * Damaged input has to be refused without trusting the numbers in it.
 */
#include <gtest/gtest.h>

#include "kit/base/documents/doc_node.h"
#include "tests/describe_tree.h"

namespace quorli {
namespace {

using namespace std::string_literals;

// Four zero bytes: a text of length 0, or below a count of 0. The s suffix is needed, as a plain
// literal would end at its first zero.
const std::string kNoText = "\0\0\0\0"s;
const std::string kNoChildren = "\0\0\0\0"s;

TEST(DocNodeBinaryTest, KeepsEverythingInOrder) {
  DocNode root;
  root.set_value("a value beside children");
  root.set_comment("array");
  for (const char* value : {"1", "", "\xFF not UTF-8"}) root.AddChild("item").set_value(value);
  root.children()[1].AddChild("<>");
  DocNode read("old");
  EXPECT_TRUE(read.ReadBinary(root.WriteBinary()));
  EXPECT_EQ(DescribeTree(read), DescribeTree(root));
}

TEST(DocNodeBinaryTest, ReadsWhatOthersWrote) {
  const struct {
    std::string text, value;
  } cases[] = {
      {"\x03\0\0\0abc"s, "abc"},   {"\x03\0\0\x7F"s + "abc", "abc"}, {"\x03\0\0\0a\0c"s, "a"},
      {"\x01\0\0\0\xE4"s, "\xE4"}, {"\x01\0\0\xFF\xE4"s, ""},
  };
  // The first three bytes of a text are its length, lowest first, and the fourth is a mark. A zero
  // byte ends the text early, so a\0c gives "a". The lone \xE4 isn't valid UTF-8: it is kept under
  // mark 0, but gives an empty text under 0xFF.
  for (const auto& [text, value] : cases) {
    DocNode node;
    EXPECT_TRUE(node.ReadBinary(kNoText + text + kNoText + kNoChildren)) << text;
    EXPECT_EQ(node.value(), value);
  }
}

TEST(DocNodeBinaryTest, RefusesEveryTextThatBreaksOff) {
  DocNode root("root");
  root.AddChild("a").set_value("1");
  root.AddChild("b").AddChild("c");
  const std::string bytes = root.WriteBinary();
  for (size_t size = 0; size < bytes.size(); ++size) {
    DocNode node("old");
    EXPECT_FALSE(node.ReadBinary(std::string_view(bytes).substr(0, size))) << size;
    // The old name is gone as well: a failed read leaves an empty node.
    EXPECT_EQ(DescribeTree(node), "");
  }
}

TEST(DocNodeBinaryTest, BelievesNoCountOrDepth) {
  const std::string texts = kNoText + kNoText + kNoText;
  DocNode node;
  // Claims over four billion children, while 1000 bytes hold at most 62 empty nodes of 16 bytes.
  EXPECT_FALSE(node.ReadBinary(texts + "\xFF\xFF\xFF\xFF" + std::string(1000, '\0')));

  std::string nested;
  // These bytes are well formed, so only the depth can be the reason to refuse them.
  for (int i = 0; i < 100'000; ++i) nested += texts + "\x01\0\0\0"s;
  EXPECT_FALSE(node.ReadBinary(nested + texts + kNoChildren));
}

}  // namespace
}  // namespace quorli
