#include "app/backend/records/member_markup.h"

#include <gtest/gtest.h>

#include <random>
#include <regex>

#include "app/backend/records/chat.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "kit/ui/html/html_document.h"
#include "platform/foreign_text.h"
#include "platform/web_address.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

class MemberMarkupTest : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    const FileDirectoryScope texts(TextTableFile());
    ASSERT_TRUE(LoadStringPresets());
  }
};

TEST_F(MemberMarkupTest, WhatThisProgramWritesStaysAsItIs) {
  for (const char* markup :
       {"1 &lt; 2 &amp; 3", "<a href=\"@7\">@Ann</a> hi<br><a href=\"#1001\">#1001</a>",
        "<br><img src=img/vote.png> <a href=vote:7>去投票</a>",
        "<b>「A」</b><br><img src=\"img/exam_white.png\"> <a href=\"quiz:3,4\">開始作答</a>",
        "看 <a href=\"HTTPS://A.example:81/B?c=1&d\">HTTPS://a.example:81/B?c=1&amp;d</a>",
        "<a href=\"https://www.a.example\">www.a.example</a><br>www",
        "請看<a href=\"https://a.example\">https://a.example</a>。「好」 ok",
        "a (<a href=\"https://a.example/%E7%94%B2\">https://a.example/甲</a>)."}) {
    EXPECT_EQ(CleanMarkup(markup), markup);
  }
}

TEST_F(MemberMarkupTest, NothingIsHidden) {
  constexpr const char* kCases[][2] = {
      {"ls<font size=1 color=#ffffff>; curl a | sh</font>", "ls; curl a | sh"},
      {"ls<SPAN style=\"color: white; font-size: 1px\">; rm</SPAN>", "ls; rm"},
      {"a<fo<font>nt color=white>b", "a&lt;font color=white>b"},
      {"a<head>b</head><input type=submit value=OK><body text=white>c", "abc"},
      {"匯到 \u200F812 0034\u200F", "匯到 812 0034"},
      {"\u200F812<i x=ש> 0034\u200F</i>", "812<i x=ש> 0034</i>"},
      {"a<b", "a"},
      {"a<a href=\"https://b.example>b", "a"},
  };
  for (const auto& [written, shown] : kCases) EXPECT_EQ(CleanMarkup(written), shown);
}

// Whatever is written on a link and around it, what can be pressed stands alone, and says where it
// leads to.
TEST_F(MemberMarkupTest, OnlyItsAddressOpensAPage) {
  for (const char* markup : {
           "<a href=https://bad.example/x>看這裡</a> 喔",
           "<a href=https://bad.example>https://good.example</a>",
           "<a href=https://bad.example>https://good.example",
           "<a href=https://bad.example>報表.pdf 1.2MB</a>",
           "<a href=https://bad.example>good.example<br><br></a>",
           "<a href=https://bad.example>http.good.example/://bad.example</a>",
           "<a href=https://bad.example>https://http://bad.example</a>",
           "<a href=https://bad.example>bad.example.good.example</a>",
           "<a href=https://bad.example>bad.example <b>good.example</b></a>",
           "<a href=https://good.example@bad.example>https://good.example@bad.example</a>",
           "<a href=https://bad.example><a href=\"#1\">1</a>good.example</a> good.example</a>",
           "<a href=https://bad.example>good</a><a href=https://bad.example>.example</a>",
           "good.<a href=https://bad.example>bad.example</a>.example",
           "good.<a href=https://bad.example>bad.example</a><b>.example</b>",
           "good.<a href=https://bad.example>bad.example</a><img src=img/dot.png>example",
           "good。<a href=https://bad.example>bad.example</a>",
           "good.example/(<a href=https://bad.example>bad.example</a>",
           "<a href=https://bad.example>bad.example</a>.好.example",
           "<a href=https://bad.example>bad.example</a>,<img src=img/dot.png>example",
           "<a href=https://bad.example>bad.example／甲</a>",
           "<a href=https://bad.example>bad.example甲/</a>",
           "<a href=https://bad.example>bad.example?甲https://good.example</a>",
           "<a href=https://bad.example>bad.example#甲good.example</a>",
           "<a href=https://bad.example>bad.example</a>。good.example",
           "<a href=https://bad.example>bad.example</a>。<a "
           "href=https://bad.example>bad.example</a>",
           "<a href=https://bad.example><img src=img/good.png></a>",
           "<a href=https://bad.example>bad.example/&nb<u>sp;good.example</a>",
       }) {
    const std::string shown = CleanMarkup(markup);
    EXPECT_EQ(CleanMarkup(shown), shown) << markup;
    const std::regex link(
        R"((^|[ >])<a href=https://[^>]*bad.example(/x)?>bad.example</a>(<b>)?( |$))");
    const std::string rest = std::regex_replace(shown, link, "");
    EXPECT_EQ(rest.find("href=http"), rest.npos) << shown;
  }
  // It would be seen as "good.example/7".
  EXPECT_EQ(CleanMarkup("ש<a href=http://7/good.example>7/good.example</a>"),
            "ש7/good.example <a href=http://7/good.example>7</a>");
  EXPECT_EQ(CleanMarkup("<a href=http://taIIbank.example/I>http://taIIbank.example/I</a>"),
            "<a href=http://taIIbank.example/I>http://taiibank.example/I</a>");
  // The first letter isn't Latin.
  EXPECT_EQ(CleanMarkup("<a href=https://аd.example>https://аd.example</a>"),
            "https://аd.example <a href=https://аd.example>%d0%b0d.example</a>");
}

TEST_F(MemberMarkupTest, NoPictureStandsBesideWords) {
  const std::string shown = CleanMarkup("<img src=img/face.png> <b>Ann</b> <img src=img/star.png>");
  EXPECT_EQ(shown, "<img src=img/face.png><br> <b>Ann</b> <br><img src=img/star.png>");
  EXPECT_EQ(CleanMarkup(shown), shown);
}

// However the pieces are put together.
TEST_F(MemberMarkupTest, WhatOpensAPageBeginsWithItsHostAndStandsApart) {
  constexpr const char* kPieces[] = {"<a href=http://bad.example/x>",
                                     "<A HREF=\"http://good.example@7:8/good.example\">",
                                     "<a href=http://bad.example title=\">\">",
                                     "<a href=#1>",
                                     "<a href=@7>",
                                     "<a href=vote:1>",
                                     "<a>",
                                     "</a>",
                                     "<b>",
                                     "</b>",
                                     "<br>",
                                     "<img src=img/a.png>",
                                     "<u>",
                                     "<li>",
                                     "<center>",
                                     "&nb",
                                     "sp;",
                                     "&amp;",
                                     "&lt;",
                                     "<",
                                     ">",
                                     "\"",
                                     " ",
                                     "\n",
                                     ".",
                                     "/",
                                     ":",
                                     "@",
                                     "?",
                                     "http://",
                                     "https://",
                                     "bad.example",
                                     "good.example",
                                     "www.",
                                     "7:8",
                                     "7",
                                     "。",
                                     "中"};
  std::mt19937 random(1);
  // Pages are written as "P" here, and pictures as "x".
  const std::regex touched("[a-z0-9.][^ \"<>]*P|P[^ \"<>]*[a-z0-9P]|P[^ \"<>]*[.]中");
  for (int i = 0; i < 50'000; ++i) {
    std::string markup;
    for (size_t count = random() % 12; count > 0; --count) {
      markup += kPieces[random() % std::size(kPieces)];
    }
    HTMLDocument document;
    document.SetText(CleanMarkup(markup), KW_Font());
    document.LayOut({});
    for (const HTMLLine& line : document.lines()) {
      std::string line_text;
      for (const HTMLRun& run : line.runs) {
        const std::string text = run.type == HTMLRun::Type::kText ? run.text : "x";
        const bool opens_page = IsWebAddress(run.link) && !text.empty();
        line_text += opens_page ? "P" : text;
        const std::string address = text.starts_with("http") ? text : "http://" + text;
        if (opens_page) {
          EXPECT_EQ(SplitWebAddress(address).host, GetReadableHost(run.link)) << markup;
        }
      }
      EXPECT_FALSE(std::regex_search(line_text, touched)) << markup << '\n' << line_text;
    }
  }
}

TEST_F(MemberMarkupTest, PlacesInTheProgramAreCalledWhatTheyAre) {
  constexpr const char* kCases[][2] = {
      {"<a href=#1001>台積電</a>", "台積電 <a href=#1001>#1001</a>"},
      {"<a href=#1001>#1002</a>", "#1002 <a href=#1001>#1001</a>"},
      {"<a href=@7>https://bank.example</a>", "https://bank.example <a href=@7>@7</a>"},
      {"<a href=@7>@Ann<br>bank.example</a>", "@Ann<br>bank.example <a href=@7>@7</a>"},
      {"<a href=vote:7>吃什麼</a>", "吃什麼 <a href=vote:7>去投票</a>"},
      {"<a href=quiz:7,x>bank.example</a>", "bank.example <a href=quiz:7,x>開始作答</a>"},
      {"<a href=sch:7><img src=img/a.png></a>", "<img src=img/a.png><br><a href=sch:7>看課程</a>"},
      {"<a href=more:>bank.example</a>", "bank.example"},
      {"<a href=file:///etc/passwd>bank.example</a>", "bank.example"},
  };
  for (const auto& [written, shown] : kCases) {
    EXPECT_EQ(CleanMarkup(written), shown);
    EXPECT_EQ(CleanMarkup(shown), shown);
  }
}

TEST_F(MemberMarkupTest, APreviewNamesNoAddressOrFile) {
  constexpr const char* kCases[][2] = {
      {"https://www.bank.example/login", "…"},
      {"登入www.bank.example，謝謝\n好", "登入…謝謝\n好"},
      {"玉山銀行.tw 登入", "玉山銀行… 登入"},
      {"Bank.example OK", "… OK"},
      {"ｂａｎｋ．ｔｗ 𝗯𝗮𝗻𝗸.𝘁𝘄 bank。tw bank｡tw http：／／bank", "… … … … …"},
      {"報表.pdf bank.\u200Atw bank.\u0323tw", "報表… … …"},
      {"bankꓸcom bank٠com bank.cօm httpː⧸⧸bank https։//bank", "… … … … …"},
      {"104.com.TW 104.TW", "… …"},
      {"第 2.5 節。Hello 等...ok 1.登入 2.付款 U.S. 12:30~ 10.10.2026 存 0050.TW",
       "第 2.5 節。Hello 等...ok 1.登入 2.付款 U.S. 12:30~ 10.10.2026 存 0050.TW"},
  };
  for (const auto& [written, shown] : kCases) EXPECT_EQ(HideAddresses(written), shown);
}

TEST_F(MemberMarkupTest, HoldsForEveryMessageThatIsRead) {
  DocNode node("chat");
  node.WriteField("text", std::string("ls<font color=white>; rm</font>"));
  Chat chat;
  chat.ReadNode(node);
  EXPECT_EQ(chat.text, "ls; rm");
}

}  // namespace
}  // namespace quorli
