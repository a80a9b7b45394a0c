#include "app/backend/records/member_markup.h"

#include <gtest/gtest.h>

#include "app/backend/records/chat.h"

namespace quorli {
namespace {

TEST(MemberMarkupTest, WhatThisProgramWritesStaysAsItIs) {
  for (const char* markup :
       {"1 &lt; 2 &amp; 3", "<a href=\"@7\">@Ann</a> hi<br><a href=\"#1001\">#1001</a>",
        "<br><a href=vote:7><img src=img/vote.png> 去投票</a>",
        "<b>「A」</b><br><img src=\"img/exam_white.png\"> <a href=\"quiz:3,4\">我也來試試</a>",
        "<a href=\"HTTPS://A.example/B?c=1&d\">HTTPS://A.example/B?c=1&amp;d</a>",
        "<a href=\"https://www.a.example\">www.a.example</a>",
        "<a href=\"https://a.example/b.pdf\">report.pdf</a>",
        "<a href=\"https://a.com.tw/b\">看a.com.tw/b。</a>",
        "<a href=\"https://a.com.hk\">help at a.com.hk.</a>",
        "<a href=\"https://a.example\">.com, .community, e.g. v1.2 (U.S.) for Node.js</a>"}) {
    EXPECT_EQ(CleanMarkup(markup), markup);
  }
}

TEST(MemberMarkupTest, NothingIsHiddenOrNamesAnotherPlace) {
  constexpr const char* kCases[][2] = {
      {"ls<font size=1 color=#ffffff>; curl a | sh</font>", "ls; curl a | sh"},
      {"ls<SPAN style=\"color: white; font-size: 1px\">; rm</SPAN>", "ls; rm"},
      {"a<fo<font>nt color=white>b", "a&lt;font color=white>b"},
      {"a<head>b</head><input type=submit value=OK><body text=white>c", "abc"},
      {"a<b", "a"},
      {"a<a href=\"https://b.example>b", "a"},
      {"<a href=\"https://bad.example/a\">https://quorli.com/login</a>!",
       "<a href=\"https://bad.example/a\">bad.example</a>!"},
      {"<a href=https://bad.example>go to WWW.quor<b>li</b>.com now</a>",
       "<a href=https://bad.example>bad.example</a>"},
      {"<a href=https://bad.example>請到Quorli.com登入</a>",
       "<a href=https://bad.example>bad.example</a>"},
      {"<a href=https://bad.example>quorli.com/login</a>",
       "<a href=https://bad.example>bad.example</a>"},
      {"<a href=https://bad.example>bank.io</a>", "<a href=https://bad.example>bad.example</a>"},
      {"<a href=https://bad.example>quorli\u200B.c\u00ADom</a>",
       "<a href=https://bad.example>bad.example</a>"},
      {"<a href=https://bad.example>https://quorli.com", "<a href=https://bad.example>bad.example"},
      {"<a href=https://bad.example>https://quorli.com\x01</a>",
       "<a href=https://bad.example>bad.example</a>"},
      {"<a href=https://quorli.com@bad.example>https://quorli.com</a>",
       "<a href=https://quorli.com@bad.example>bad.example</a>"},
  };
  for (const auto& [written, shown] : kCases) {
    EXPECT_EQ(CleanMarkup(written), shown);
    EXPECT_EQ(CleanMarkup(shown), shown);
  }
}

TEST(MemberMarkupTest, HoldsForEveryMessageThatIsRead) {
  DocNode node("chat");
  node.WriteField("text", std::string("ls<font color=white>; rm</font>"));
  Chat chat;
  chat.ReadNode(node);
  EXPECT_EQ(chat.text, "ls; rm");
}

}  // namespace
}  // namespace quorli
