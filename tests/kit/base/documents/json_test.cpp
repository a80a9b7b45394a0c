/*
 * Feeds JSON texts to ParseJson and compares the resulting DocNode tree with an expected one, then
 * goes the other way with WriteJson, the escaping helpers and the file functions. DescribeTree
 * turns a tree into one line: a node is its name, "=" and its value, "#" and its comment, with
 * children in parentheses. The comments "value", "array" and "arrayvalue" carry what a plain tree
 * can't say, and WriteJson depends on them to restore literals and arrays. The debug log sink and
 * the pretty-print switch are shared state, so the tests that set them set them back.
 */
#include "kit/base/documents/json.h"

#include <gmock/gmock.h>

#include "kit/base/debug_log.h"
#include "tests/describe_tree.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// Three levels give "[[[]]]": nothing but arrays, so the depth is exactly the argument.
std::string Nested(int levels) {
  std::string json(levels, '[');
  return json.append(levels, ']');
}

TEST(JsonTest, ReadsEveryKind) {
  const struct {
    std::string_view json, tree;
  } cases[] = {
      {R"({"a":"x","b":-1.50e+3,"c":true,"d":null})", "(a=x b=-1.50e+3#value c=true#value)"},
      {R"({"a":{"b":{"c":"1"}},"d":{}})", "(a(b(c=1)) d)"},
      {R"({"a":[1,"x",null,{"b":"1"}],"c":[]})",
       "(a=1#arrayvalue a=x#array a#arrayvalue a#array(b=1))"},
      {R"({"a":[[1,2],[],[[3]]]})",
       "(a#array(=1#arrayvalue =2#arrayvalue) a#array a#array(#array(=3#arrayvalue)))"},
      {R"([1,{"a":"2"}])", "(=1#arrayvalue #array(a=2))"},
      {R"({"a\u0062":"\"\\\/\n"})", "(ab=\"\\/\n)"},
      {R"({"a":"\\","b":"\\\""})", "(a=\\ b=\\\")"},
      // What services send although they shouldn't.
      {"\xEF\xBB\xBF \r\n{ \"a\" : \"1\" }", "(a=1)"},
      {R"({,"a":"1" "b":2 "c":"3",,"d":4,})", "(a=1 b=2#value c=3 d=4#value)"},
      {R"({"a":["1" "2",,"3",4,,5,]})",
       "(a=1#array a=2#array a=3#array a=4#arrayvalue a=5#arrayvalue)"},
      {R"({"a":,"b":"1"})", "(a#value b=1)"},
      {R"({"a":{"b":},"c":"1"})", "(a c=1)"},
      {R"({"a":1 // note
          ,"b":2})",
       "(a=1#value b=2#value)"},
      {R"({"a":"\u41台"})", "(a=A\xEF\xBF\xBD)"},
      {"{\"a\":\"\xE5\x8F\xB0\xE5\x8C\",\"b\":\"1\"}", "(a=台\xEF\xBF\xBD b=1)"},
  };
  for (const auto& [json, tree] : cases) {
    // ParseJson adds to the tree it is given, so each case needs a new one.
    DocNode target;
    EXPECT_TRUE(ParseJson(json, &target)) << json;
    EXPECT_EQ(DescribeTree(target), tree) << json;
  }
}

// False doesn't mean an empty tree: members that were complete before the break stay, and the
// broken one is dropped. In the row with two objects in an array, the second object stays as a
// node without its unfinished member b. Note that "{}" also counts as a failure here, though it is
// well formed, since it yields nothing.
TEST(JsonTest, ReportsWhatBreaksOffAndKeepsTheStart) {
  const struct {
    std::string_view json, tree;
  } cases[] = {
      {"", ""},
      {"<html></html>", ""},
      {"{}", ""},
      {R"({"a":"1","b":})", "(a=1)"},
      {R"({"a":"1","b":"2)", "(a=1)"},
      {R"({"a":"1","b":2)", "(a=1)"},
      {R"({"a":"1")", "(a=1)"},
      {R"({"a":[{"b":"1"},{"b":"2)", "(a#array(b=1) a#array)"},
      {R"({"a":"1", b:"2"})", "(a=1)"},
  };
  for (const auto& [json, tree] : cases) {
    DocNode target;
    EXPECT_FALSE(ParseJson(json, &target)) << json;
    EXPECT_EQ(DescribeTree(target), tree) << json;
  }
}

TEST(JsonTest, ReadsOneDocumentAfterTheOther) {
  const std::string_view json = R"(x{"a":"1"} {"b":"2"}...)";
  // Starting at 1 skips the "x". The first object is nine characters long, so the position ends at
  // 1 + 9 = 10, on the space that the second call has to skip itself.
  size_t position = 1;
  DocNode target;
  EXPECT_TRUE(ParseJson(json, &target, &position));
  EXPECT_EQ(position, 10);
  EXPECT_TRUE(ParseJson(json, &target, &position));
  EXPECT_EQ(json.substr(position), "...");
  EXPECT_EQ(DescribeTree(target), "(a=1 b=2)");
}

TEST(JsonTest, BoundsTheDepth) {
  DocNode target;
  // The old child shows that a refused document leaves the tree as it was, and that an accepted
  // one is added behind it.
  target.AddChild("old");
  EXPECT_TRUE(ParseJson(Nested(kMaxDocumentDepth), &target));
  EXPECT_EQ(target.children().size(), 2);
  // The object around the arrays adds one level, which makes it one too many. Unlike a text that
  // breaks off, a document that is too deep leaves nothing behind, not even the finished member a.
  EXPECT_FALSE(ParseJson(R"({"a":"1","b":)" + Nested(kMaxDocumentDepth) + "}", &target));
  EXPECT_FALSE(ParseJson(Nested(1'000'000), &target));
  EXPECT_EQ(target.children().size(), 2);

  EXPECT_NE(WriteJson(MakeDeepTree(kMaxDocumentDepth)), "");
  // Writing has a depth limit too, and an empty text is how WriteJson reports it. An empty tree
  // gives "{}", so the two can't be confused.
  EXPECT_EQ(WriteJson(MakeDeepTree(100'000)), "");
}

TEST(JsonTest, Unescapes) {
  const struct {
    std::string_view escaped, text;
  } cases[] = {
      {R"(\b\f\n\r\t\/\\\")", "\b\f\n\r\t/\\\""},
      {R"(\\u0041\\n)", R"(\u0041\n)"},
      {R"(\u4f60\u597D!\ud83d\ude00)", "你好!😀"},
      {R"(\u0)", R"(\u0)"},
      {R"(\uxyz1\x\)", R"(\uxyz1\x\)"},
      {R"(\u4fzz)", "O"},
      {R"(a\u0000b\u4f60)", "ab你"},
      // Emoji that a service has cut in half.
      {R"(\u4f60\ud83d)", "你\xEF\xBF\xBD"},
      {R"(\u4f60\ude00\u4f60)", R"(你\ude00你)"},
  };
  for (const auto& [escaped, text] : cases) EXPECT_EQ(JsonUnescape(escaped), text);
}

TEST(JsonTest, EscapesSoThatEveryTextComesBack) {
  // The expected text is split in two because \x7F is not an escape within a raw literal. DEL and
  // bytes beyond ASCII pass through unescaped.
  EXPECT_EQ(JsonEscape("\"a\\/\b\f\n\r\t\x1F\x7F台"), R"(\"a\\\/\b\f\n\r\t\u001F)"
                                                      "\x7F台");
  std::string text = "\\u0041\\";
  for (char c = 1; c < 127; ++c) text += c;
  EXPECT_EQ(JsonUnescape(JsonEscape(text)), text);
}

// Literals keep their spelling, so -1.50e+3 isn't turned into 1500. Empty member arrays are
// missing from these cases because reading them leaves no node to write.
TEST(JsonTest, WritesWhatWasReadCompactly) {
  for (const std::string_view json : {
           R"({"a":"x","b":-1.50e+3,"c":true})",
           R"({"a":{"b":{"c":"1"}},"d":""})",
           R"({"a":[1,"x",null,{"b":"1"}],"c":["x"],"d":[{"e":[2]}]})",
           R"({"a":[[1,2],[[3]],{"b":[4]},{"":"5"}]})",
           R"({"a":"\"\\\/\n\u0001 台北"})",
           R"([1,{"a":"2"}])",
           R"({"":[1,2],"a":"1"})",
       }) {
    DocNode tree;
    // Without a tree the comparison below would say nothing, hence ASSERT.
    ASSERT_TRUE(ParseJson(json, &tree)) << json;
    EXPECT_EQ(WriteJson(tree), json);
  }
}

TEST(JsonTest, WritesTreesOfOurOwn) {
  DocNode room;
  EXPECT_EQ(WriteJson(room), "{}");
  room.AddChild("id").set_value("1");
  room.AddChild("name").set_value("x");
  // Children of the same name needn't be neighbours: both ids are written as one array at the
  // place of the first.
  room.AddChild("id").set_value("2");
  // Without this comment a childless node couldn't be told from an empty text. Likewise "value"
  // without a value is written as null.
  room.AddChild("guests").set_comment("array");
  room.AddChild("open").set_comment("value");
  // A literal stays one whatever it holds.
  DocNode& count = room.AddChild("count");
  count.set_comment("value");
  // Written as it is, this text would add a member "host" to the object. As it is no single
  // literal, it has to come out as a quoted and escaped string.
  count.set_value("1,\"host\":true");
  const std::string members =
      R"("id":["1","2"],"name":"x","guests":[],"open":null,"count":"1,\"host\":true")";
  EXPECT_EQ(WriteJson(room), "{" + members + "}");
  // A named root gets an object around it, with the name as its one member.
  room.set_name("room");
  EXPECT_EQ(WriteJson(room), R"({"room":{)" + members + "}}");
}

TEST(JsonTest, LoadsWholeFilesOrNothing) {
  const TemporaryFolder folder;
  std::vector<std::string> log;
  // The sink refers to a local variable, so it must be removed before the test returns.
  SetDebugLogSink([&log](std::string_view line) { log.emplace_back(line); });
  DocNode tree;
  tree.AddChild("a").set_value("台");
  // The last argument asks for the byte-order mark that the next line expects.
  EXPECT_TRUE(SaveJsonFile(folder / "tree", tree, true));
  EXPECT_EQ(folder.Read("tree"), "\xEF\xBB\xBF{\"a\":\"台\"}");
  EXPECT_TRUE(LoadJsonFile(folder / "tree", &tree));
  // A file holding "{}" loads, although ParseJson returns false for the same text.
  EXPECT_TRUE(LoadJsonFile(folder.Write("empty", "{}"), &tree));
  // A missing file is reported by the result alone. The log is for files that exist but can't be
  // read as JSON.
  EXPECT_FALSE(LoadJsonFile(folder / "missing", &tree));
  EXPECT_TRUE(log.empty());

  EXPECT_FALSE(LoadJsonFile(folder.Write("damaged", R"({"b":"1","c)"), &tree));
  // Of the two nodes, the first was added by hand and the second came from the file loaded above.
  // The member b was complete before the damage, and ParseJson would have kept it, but a damaged
  // file must add nothing.
  EXPECT_EQ(DescribeTree(tree), "(a=台 a=台)");
  EXPECT_THAT(log, testing::ElementsAre(testing::HasSubstr(folder / "damaged")));
  SetDebugLogSink(nullptr);
}

TEST(JsonTest, PrettyPrintingIndentsEveryLevel) {
  DocNode node;
  ASSERT_TRUE(ParseJson(R"({"a":[1,2],"b":{"c":"x"}})", &node));
  SetJsonPrettyPrint(true);
  const std::string text = WriteJson(node);
  // The switch affects later WriteJson calls too, so it goes off before the comparison, and other
  // tests get compact text again.
  SetJsonPrettyPrint(false);
  EXPECT_EQ(
      text,
      "{\r\n  \"a\":[\r\n    1,\r\n    2\r\n  ],\r\n  \"b\":{\r\n    \"c\":\"x\"\r\n  }\r\n}");
}

}  // namespace
}  // namespace quorli
