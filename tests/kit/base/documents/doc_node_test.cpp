/*
 * Tests DocNode in memory and as a file. The first tests cover finding and adding children,
 * fields, and how names and trees survive copying, moving and destruction. The others use a
 * fixture with a temporary folder that also collects the debug log, since a refused file has to
 * leave one line there with its path. Trees are mostly compared through DescribeTree, which puts a
 * tree into one line.
 */
#include "kit/base/documents/doc_node.h"

#include <gmock/gmock.h>

#include "kit/base/debug_log.h"
#include "tests/describe_tree.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(DocNodeTest, WalksThroughTheChildrenOfOneName) {
  DocNode node;
  for (const char* name : {"a", "b", "a"}) node.AddChild(name);
  // The walk starts with FindChild, so before that there is nothing to go on with. After the last
  // match it stays at its end, and names differ by case.
  EXPECT_EQ(node.FindNextChild(), nullptr);
  EXPECT_EQ(node.FindChild("a"), &node.children()[0]);
  EXPECT_EQ(node.FindNextChild(), &node.children()[2]);
  EXPECT_EQ(node.FindNextChild(), nullptr);
  EXPECT_EQ(node.FindNextChild(), nullptr);
  EXPECT_EQ(node.FindChild("A"), nullptr);

  // Taking the child out on which the walk stands ends it.
  node.FindChild("a");
  // The walk now stands on the third child, the very one that pop_back destroys.
  node.FindNextChild();
  node.children().pop_back();
  EXPECT_EQ(node.FindNextChild(), nullptr);
}

TEST(DocNodeTest, GetChildAddsWhatIsMissingOnce) {
  DocNode node;
  node.GetChild("x").set_value("1");
  node.GetChild("y");
  // The same address shows that the second call found the child and added no other.
  EXPECT_EQ(&node.GetChild("x"), &node.children()[0]);
  EXPECT_EQ(DescribeTree(node), "(x=1 y)");
}

TEST(DocNodeTest, FieldsThatAreMissingLeaveTheirTargets) {
  DocNode node;
  node.WriteField("name", "Ming");
  node.WriteField("count", 7);
  std::string name, city = "Taipei";
  int count = 0;
  EXPECT_TRUE(node.ReadField("name", name));
  EXPECT_TRUE(node.ReadField("count", count));
  EXPECT_FALSE(node.ReadField("city", city));
  // The city keeps its default because its field is missing; the other two are replaced.
  EXPECT_EQ(name + city + std::to_string(count), "MingTaipei7");
}

TEST(DocNodeTest, KeepsTextsOfEveryLength) {
  for (const size_t length : {0, 1, 15, 16, 17, 1000}) {
    std::string text(length, 'x');
    // With a zero as its last byte, a text copied only up to the first zero would come out too
    // short.
    if (length > 0) text.back() = '\0';
    DocNode node(text);
    DocNode copy = node;
    EXPECT_EQ(copy.name(), text);
    const DocNode moved = std::move(node);
    EXPECT_EQ(moved.name(), text);
    copy.set_name("other");
    EXPECT_EQ(copy.name(), "other");
    EXPECT_EQ(moved.name(), text);
  }
}

TEST(DocNodeTest, TakesATextFromItself) {
  DocNode node("a name that is longer than fifteen bytes");
  // The argument is cut from the name it replaces, so the old bytes must last until the new ones
  // are taken. The lengths go from 40 to 38, then to 4 and 3, which covers long and short texts.
  node.set_name(node.name().substr(2));
  EXPECT_EQ(node.name(), "name that is longer than fifteen bytes");
  node.set_name(node.name().substr(0, 4));
  node.set_name(node.name().substr(1));
  EXPECT_EQ(node.name(), "ame");
}

TEST(DocNodeTest, AChildCanTakeThePlaceOfItsParent) {
  DocNode node("a");
  node.AddChild("b").AddChild("c").AddChild("d");
  // The source is part of the tree that the assignment throws away, so it has to be taken out
  // before the old children go.
  node = node.children()[0];
  EXPECT_EQ(DescribeTree(node), "b(c(d))");
  node = std::move(node.children()[0]);
  EXPECT_EQ(DescribeTree(node), "c(d)");
}

TEST(DocNodeTest, DestroysTreesOfAnyDepth) {
  // The test passes by not crashing: a destructor that called itself for each level could run out
  // of stack. The second deep tree hangs beside other children, so the chain isn't the only shape.
  DocNode tree = MakeDeepTree(500'000);
  tree.AddChild("b").AddChild("c");
  tree.children().emplace_back(MakeDeepTree(500'000));
}

class DocNodeFileTest : public testing::Test {
 protected:
  DocNodeFileTest() {
    SetDebugLogSink([this](std::string_view line) { log_.emplace_back(line); });
  }
  // The sink holds this. It is taken away here because the body of a destructor runs before log_
  // is destroyed.
  ~DocNodeFileTest() override { SetDebugLogSink(nullptr); }

  const TemporaryFolder folder_;
  std::vector<std::string> log_;
};

TEST_F(DocNodeFileTest, LoadsWhatWasSaved) {
  DocNode tree("root");
  tree.set_comment("note");
  tree.AddChild("item").set_value("<1> & \"2\"\r\n 台北 \xF0\x9F\x98\x80");
  tree.AddChild("item").set_comment("a list");
  tree.AddChild("list").AddChild("item").set_value(std::string(100'000, 'x'));

  for (const DocNode::Form form :
       {DocNode::Form::kXml, DocNode::Form::kXmlWithUtf8Mark, DocNode::Form::kBinary}) {
    ASSERT_TRUE(tree.Save(folder_ / "tree", form));
    DocNode loaded("old");
    // Gives the target a child of its own, to show that loading replaces the children and doesn't
    // add to them.
    loaded.AddChild("old");
    EXPECT_TRUE(loaded.Load(folder_ / "tree"));
    EXPECT_EQ(DescribeTree(loaded), DescribeTree(tree));
  }
  EXPECT_THAT(log_, ElementsAre());
}

TEST_F(DocNodeFileTest, BeginsFilesAsPeersExpect) {
  DocNode tree("a");
  tree.set_value("1");
  const std::string xml = "<?xml version='1.0'?>\r\n<a>1</a>\r\n";
  tree.Save(folder_ / "tree", DocNode::Form::kXml);
  EXPECT_EQ(folder_.Read("tree"), xml);
  tree.Save(folder_ / "tree", DocNode::Form::kXmlWithUtf8Mark);
  EXPECT_EQ(folder_.Read("tree"), "\xEF\xBB\xBF" + xml);
  tree.Save(folder_ / "tree", DocNode::Form::kBinary);
  // 2 bytes of file mark, 5 of name, 5 of value, 4 of empty comment and 4 of child count make 20.
  // The length is given because of the zeros inside. The literal is split because \xFF followed
  // directly by "a" or "1" would be read as one longer hex number.
  EXPECT_EQ(folder_.Read("tree"), std::string("\xFF\xFF\x01\0\0\xFF"
                                              "a\x01\0\0\xFF"
                                              "1\0\0\0\xFF\0\0\0\0",
                                              20));
}

TEST_F(DocNodeFileTest, LoadsTextInUtf16) {
  // After the little-endian mark come eight characters of two bytes, 18 bytes in all. \x2D\x4E is
  // U+4E2D, the 中 expected below.
  const std::string utf16("\xFF\xFE<\0a\0>\0\x2D\x4E<\0/\0a\0>\0", 18);
  DocNode node;
  EXPECT_TRUE(node.Load(folder_.Write("tree", utf16)));
  EXPECT_EQ(DescribeTree(node), "a=中");
}

TEST_F(DocNodeFileTest, AnEmptyOrMissingFileChangesNothing) {
  DocNode node("old");
  // An empty file, or one with only a mark, counts as loaded though the node stays as it was. A
  // missing one fails, but without a line in the log.
  EXPECT_TRUE(node.Load(folder_.Write("empty", "")));
  EXPECT_TRUE(node.Load(folder_.Write("mark", "\xEF\xBB\xBF")));
  EXPECT_FALSE(node.Load(folder_ / "missing"));
  EXPECT_EQ(DescribeTree(node), "old");
  EXPECT_THAT(log_, ElementsAre());
}

TEST_F(DocNodeFileTest, RefusesDamagedFilesWithALineInTheLog) {
  DocNode large("a");
  large.AddChild("b").set_value("1");
  const std::string binary = "\xFF\xFF" + large.WriteBinary();
  // In turn: a declaration with no element, an element left open, a UTF-8 character broken off, a
  // binary tree short of its last byte, and a binary mark with nothing behind it.
  const std::string damaged[] = {
      "<?xml version='1.0'?>\r\n",         "<a><b>1</b><b>2</b>",   "\xEF\xBB\xBF<a>\xC3</a>",
      binary.substr(0, binary.size() - 1), std::string("\xFF\xFF"),
  };
  for (const std::string& content : damaged) {
    log_.clear();
    DocNode node("old");
    EXPECT_FALSE(node.Load(folder_.Write("tree", content))) << content;
    // Load keeps the old tree on failure, unlike ReadXml and ReadBinary, which leave the node
    // empty.
    EXPECT_EQ(DescribeTree(node), "old");
    EXPECT_THAT(log_, ElementsAre(HasSubstr(folder_ / "tree"))) << content;
  }
}

TEST_F(DocNodeFileTest, RefusesToSaveWhatCouldNotBeLoaded) {
  struct Case {
    DocNode::Form form;
    DocNode tree;
  };
  std::vector<Case> cases = {
      {DocNode::Form::kXml, MakeDeepTree(kMaxDocumentDepth + 1)},
      {DocNode::Form::kBinary, MakeDeepTree(kMaxDocumentDepth + 1)},
      {DocNode::Form::kXml, DocNode("")},
      {DocNode::Form::kXml, DocNode("a<b")},
      {DocNode::Form::kXml, DocNode("a")},
      {DocNode::Form::kBinary, DocNode("a")},
  };
  // This comment would end too early when read back. The value below is one byte longer than the
  // three length bytes of the binary form can tell, 16777215.
  cases[4].tree.AddChild("b").set_comment("-->");
  cases[5].tree.set_value(std::string(1 << 24, 'x'));
  for (const Case& refused : cases) {
    log_.clear();
    folder_.Write("tree", "old");
    EXPECT_FALSE(refused.tree.Save(folder_ / "tree", refused.form));
    // A refused tree must not cost the user the file that was there before.
    EXPECT_EQ(folder_.Read("tree"), "old");
    EXPECT_THAT(log_, ElementsAre(HasSubstr(folder_ / "tree")));
  }
  // Exactly the greatest depth still goes both ways; the first two cases are one level deeper.
  EXPECT_TRUE(MakeDeepTree(kMaxDocumentDepth).Save(folder_ / "tree", DocNode::Form::kXml));
  EXPECT_TRUE(DocNode().Load(folder_ / "tree"));
}

}  // namespace
}  // namespace quorli
