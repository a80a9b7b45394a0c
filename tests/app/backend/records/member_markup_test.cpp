/*
 * Checks what CleanMarkup leaves of a message's markup: links, line breaks and pictures as the
 * program writes them stay, styling that could hide text goes, and a link to a web page shows its
 * address. The last test makes sure that reading a chat record applies this.
 */
#include "app/backend/records/member_markup.h"

#include <gtest/gtest.h>

#include "app/backend/records/chat.h"

namespace quorli {
namespace {

TEST(MemberMarkup, WhatThisProgramWritesStaysAsItIs) {
  // An address may be percent-encoded in the link and readable in the text, as %E7%94%B2 and 甲 are
  // the same character.
  for (const char* markup :
       {"1 &lt; 2 &amp; 3", "<a href=\"@7\">@Ann</a> hi<br><a href=\"#1001\">#1001</a>",
        "<br><img src=img/vote.png> <a href=vote:7>去投票</a>",
        "<b>「A」</b><br><img src=\"img/exam_white.png\"> <a href=\"quiz:3,4\">開始作答</a>",
        "看 <a href=\"HTTPS://A.example:81/B?c=1&d\">HTTPS://A.example:81/B?c=1&amp;d</a>",
        "<a href=\"https://www.a.example\">www.a.example</a><br>www",
        "請看<a href=\"https://a.example\">https://a.example</a>。「好」 ok",
        "a (<a href=\"https://a.example/%E7%94%B2\">https://a.example/甲</a>)."}) {
    EXPECT_EQ(CleanMarkup(markup), markup);
  }
}

TEST(MemberMarkup, NothingIsHidden) {
  // Taking the inner tag out of "<fo<font>nt" joins the rest into a new "<font", so its bracket
  // has to come out as &lt;. The mark U+200F turns the reading direction and could show the digits
  // in another order. A tag that is not closed takes the rest of the text with it.
  constexpr const char* kCases[][2] = {
      {"ls<font size=1 color=#ffffff>; curl a | sh</font>", "ls; curl a | sh"},
      {"ls<SPAN style=\"color: white; font-size: 1px\">; rm</SPAN>", "ls; rm"},
      {"a<fo<font>nt color=white>b", "a&lt;font color=white>b"},
      {"a<head>b</head><input type=submit value=OK><body text=white>c", "abc"},
      {"匯到 \u200F812 0034\u200F", "匯到 812 0034"},
      {"a<b", "a"},
      {"a<a href=\"https://b.example>b", "a"},
  };
  for (const auto& [written, shown] : kCases) EXPECT_EQ(CleanMarkup(written), shown);
}

TEST(MemberMarkup, AWebPageIsOpenedByItsAddress) {
  // The address follows the text unless the text already is that address, where case and
  // percent-encoding make no difference. A link left open ends at the next link or at the end of
  // the message.
  constexpr const char* kCases[][2] = {
      {"<a href=https://a.example/x>看這裡</a> 喔",
       "看這裡 <a href=https://a.example/x>https://a.example/x</a> 喔"},
      {"<a href=https://a.example>https://b.example",
       "https://b.example <a href=https://a.example>https://a.example</a>"},
      {"<a href=https://a.example?b&c><b>報表</b>.pdf</a>",
       "<b>報表</b>.pdf <a href=https://a.example?b&c>https://a.example?b&amp;c</a>"},
      {"<a href=https://a.example>a<a href=#1001>台積電</a>",
       "a <a href=https://a.example>https://a.example</a><a href=#1001>台積電</a>"},
      {"<a href=https://a.example></a>", "<a href=https://a.example>https://a.example</a>"},
      {"<a href=https://a.example/%E7%94%B2>A.example/甲</a>",
       "<a href=https://a.example/%E7%94%B2>A.example/甲</a>"},
  };
  for (const auto& [written, shown] : kCases) {
    EXPECT_EQ(CleanMarkup(written), shown);
    // A second pass must not add the address again.
    EXPECT_EQ(CleanMarkup(shown), shown);
  }
}

TEST(MemberMarkup, HoldsForEveryMessageThatIsRead) {
  DocNode node("chat");
  node.WriteField("text", std::string("ls<font color=white>; rm</font>"));
  Chat chat;
  chat.ReadNode(node);
  EXPECT_EQ(chat.text, "ls; rm");
}

}  // namespace
}  // namespace quorli
