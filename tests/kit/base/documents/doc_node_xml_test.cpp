/*
 * Tests how a DocNode reads and writes XML. The dialect is a small one: a name is all that stands
 * between the brackets, text beside children is dropped, and reading stops after the root element.
 * Reading either gives a whole tree or leaves the node empty.
 */
#include <gtest/gtest.h>

#include "kit/base/documents/doc_node.h"
#include "tests/describe_tree.h"

namespace quorli {
namespace {

TEST(DocNodeXmlTest, Reads) {
  const struct {
    std::string_view xml, tree;
  } cases[] = {
      {"<?xml version='1.0'?>\r\n<r>\r\n  <a>1</a>\r\n  <b></b>\r\n</r>\r\nrest", "r(a=1 b)"},
      {"<r><a/><b>1</b></r>", "r(b=1)"},
      {"<r> 1\r\n </r>", "r= 1\r\n "},
      {"<r>between<a>1</a>between</r>", "r(a=1)"},
      {"<r>&lt;&gt;&amp;&quot;&amp;lt;&</r>", "r=<>&&quot;&lt;&"},
      {"<my name>1</my name>", "my name=1"},
      {std::string_view("<r>1\0002</r>", 11), "r=1"},
      // Comments belong to the element that follows, or to the one that ends.
      {"<!--1--><!--2--><r><!--3--><a>1</a><!--4--></r>", "r#124(a=1#3)"},
      {"<!-- a > b --><r></r>", "r# a > b "},
      {"<!----><!-->--><r></r>", "r#>"},
      {"<r>x<!--c-->y</r>", "r=x<!--c-->y#c"},
  };
  // Some results surprise: <a/> leaves no child, entities are decoded once, so &amp;lt; gives
  // &lt;, and a zero byte ends a text. A comment inside a text stays in the value and is also kept
  // as the comment.
  for (const auto& [xml, tree] : cases) {
    DocNode node("old");
    EXPECT_TRUE(node.ReadXml(xml)) << xml;
    EXPECT_EQ(DescribeTree(node), tree);
  }
}

TEST(DocNodeXmlTest, RefusesAndKeepsNothingHalfRead) {
  // End tags must repeat the name exactly, including case. As a name may hold spaces, </a> doesn't
  // close <a x='1'>.
  for (const std::string_view xml :
       {"", "text", "<", "<>", "<a", "<a>", "</a>", "<a></A>", "<a><b></a></b>", "<a><b>1</b>",
        "<a x='1'></a>", "<a><!-- </a>", "<a><b>1</b><></a>"}) {
    DocNode node("old");
    EXPECT_FALSE(node.ReadXml(xml)) << xml;
    EXPECT_EQ(DescribeTree(node), "") << xml;
  }
}

TEST(DocNodeXmlTest, WritesByteForByte) {
  DocNode root("r");
  root.set_comment("first");
  root.set_value("not written beside children");
  root.AddChild("a").set_value("'1' < \"2\" & 3 > 2");
  DocNode& list = root.AddChild("list");
  list.AddChild("b").set_comment("second");
  // The argument is the indent of the root in spaces, and each level adds two. Quotes stay as they
  // are, and an empty element gets both tags, since <a/> would be lost on reading.
  EXPECT_EQ(root.WriteXml(1),
            " <!--first-->\r\n"
            " <r>\r\n"
            "   <a>'1' &lt; \"2\" &amp; 3 &gt; 2</a>\r\n"
            "   <list>\r\n"
            "     <!--second-->\r\n"
            "     <b></b>\r\n"
            "   </list>\r\n"
            " </r>\r\n");
}

TEST(DocNodeXmlTest, BoundsTheDepth) {
  const auto nested = [](int levels) {
    std::string xml;
    for (int i = 0; i < levels; ++i) xml += "<a>";
    for (int i = 0; i < levels; ++i) xml += "</a>";
    return xml;
  };
  DocNode node;
  EXPECT_TRUE(node.ReadXml(nested(kMaxDocumentDepth)));
  EXPECT_FALSE(node.ReadXml(nested(kMaxDocumentDepth + 1)));
  // A million levels have to be refused without using up the stack.
  EXPECT_FALSE(node.ReadXml(nested(1'000'000)));
}

}  // namespace
}  // namespace quorli
