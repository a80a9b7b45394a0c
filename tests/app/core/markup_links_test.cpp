/*
 * Turns typed text into markup with links and mentions and compares either the markup itself or
 * what an HTML document shows of it. Going through the document proves that escaping is undone
 * exactly once, so the reader sees what was typed. The last test goes the other way: StripMarkup
 * gives the text to edit, and MarkupEdited joins the edited text with the markup it came from.
 */
#include "app/core/markup_links.h"

#include <gmock/gmock.h>

#include "kit/ui/html/html_document.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// What somebody types is shown as it was typed, and is never markup: neither what looks like it nor
// what looks as if it were escaped.
TEST(MarkupLinksTest, ShowsWhatWasTyped) {
  const std::string texts[] = {
      "a<b & c>d \"e\" 'f'",
      "<a href=\"https://bad.example\">click</a>",
      "<img src=x><br>&lt;b&gt;&amp;",
      "</a></font><font size=99>",
      "<a href=vote:1>",
      "@<b>",
      "https://good.example/<b>\"x\"",
      "www.a.example\"><img src=\"y",
      "https://a.example/?a=1&copy;&amp;=2",
      "食譜(https://a.example/甲/b_(c))， [www.a.example]。 「https://a.example/b」",
      "see https://a.example/b. https://a.example/b看這個! https://a.example……好",
  };
  // The name is itself a tag, so "@<b>" checks that names are escaped inside the link made for
  // them.
  const Mention mention{"7", "<b>"};
  for (const std::string& text : texts) {
    HTMLDocument document;
    document.SetText(MarkupLinks(text, {&mention, 1}), KW_Font());
    EXPECT_THAT(document.GetTextLines(), ElementsAre(text));
  }
  // Both kinds of line end become one break, and the one at the end of the text is kept.
  EXPECT_EQ(MarkupLinks("one\r\ntwo\n"), "one<br>two<br>");
}

TEST(MarkupLinksTest, LinksAddresses) {
  const auto link = [](const std::string& target, const std::string& text) {
    return "<a href=\"" + target + "\">" + text + "</a>";
  };
  const std::pair<std::string, std::string> cases[] = {
      {"", ""},
      {"HTTPS://A.example/B?c=1&d",
       link("HTTPS://A.example/B?c=1&d", "HTTPS://A.example/B?c=1&amp;d")},
      {"www.a.example", link("https://www.a.example", "www.a.example")},
      {"看http://a.example。", "看" + link("http://a.example", "http://a.example") + "。"},
      {"a.example, b", "a.example, b"},
      {"xhttp://a.example <", "xhttp://a.example &lt;"},
      {"http://a http://b", link("http://a", "http://a") + " " + link("http://b", "http://b")},
      {"https://a.example/食譜/1-肉?a=b",
       link("https://a.example/%E9%A3%9F%E8%AD%9C/1-%E8%82%89?a=b",
            "https://a.example/食譜/1-肉?a=b")},
      {"www. https://", "www. https://"},
  };
  for (const auto& [text, markup] : cases) EXPECT_EQ(MarkupLinks(text), markup);
}

// People write on behind an address, and put it into brackets.
TEST(MarkupLinksTest, AddressesEndWhereTheirWritersMeanThemTo) {
  // A closing bracket belongs to the address if it was opened inside it: "b_(c)" keeps its own and
  // leaves the next. Chinese directly behind a Latin letter is text again, as in "b看這個", while
  // after a slash, a hyphen or an equals sign it is part of the address.
  constexpr const char* kCases[][3] = {
      {"(", "https://a.example/b", ")"},
      {"[", "www.a.example", "]"},
      {"（", "https://a.example/甲", "）"},
      {"「", "https://a.example/甲", "」"},
      {"(", "https://a.example/b_(c)", "), d"},
      {"見:", "https://a.example/b?c=d", "."},
      {"", "https://a.example/b", "...?!"},
      {"", "https://a.example/b", "看這個"},
      {"", "https://a.example/b", "(好吃)"},
      {"", "https://a.example", "看這個"},
      {"", "https://a.example/1234-紅燒肉2", "，好吃"},
      {"", "https://a.example/?q=紅燒肉", " 好吃"},
      {"", "https://a.example/甲_(乙)", "。"},
  };
  for (const auto& [before, address, behind] : kCases) {
    const std::string text = std::string(before) + address + behind;
    HTMLDocument document;
    document.SetText(MarkupLinks(text), KW_Font());
    // The runs exist only once the document has been laid out.
    document.LayOut({});
    std::string linked;
    for (const HTMLRun& run : document.lines().front().runs) {
      // Joins the linked runs, as one link may be split into several.
      if (run.IsLink()) linked += run.text;
    }
    EXPECT_EQ(linked, address) << text;
    EXPECT_THAT(document.GetTextLines(), ElementsAre(text));
  }
}

TEST(MarkupLinksTest, TagsThoseWhoAreMentioned) {
  // Ann is listed twice and also mentioned twice below, yet her id may be reported just once.
  const std::vector<Mention> mentions{
      {"1", "Ann"}, {"2", "Anna Lee"}, {"3", "小明"}, {"4", "Bob"}, {"1", "Ann"}};
  std::vector<std::string> tagged{"old"};
  // The longer name wins, so "@Anna Lee" is not Ann with something behind. "@Annabel" is nobody,
  // as Latin letters go on, whereas Chinese may follow "@小明" without a space. "@Bob" stands inside
  // an address and tags no one.
  EXPECT_EQ(MarkupLinks("@Anna Lee @Ann @Annabel @小明你好 https://a.example/@Bob @Ann", mentions,
                        &tagged),
            "<a href=\"@2\">@Anna Lee</a> <a href=\"@1\">@Ann</a> @Annabel "
            "<a href=\"@3\">@小明</a>你好 "
            "<a href=\"https://a.example/@Bob\">https://a.example/@Bob</a> "
            "<a href=\"@1\">@Ann</a>");
  EXPECT_THAT(tagged, testing::UnorderedElementsAre("1", "2", "3"));
  const Mention couple{"5", "Tom & Jo"};
  EXPECT_EQ(MarkupLinks("@Tom & Jo", {&couple, 1}), "<a href=\"@5\">@Tom &amp; Jo</a>");
  // The list is emptied even if nobody is mentioned, so ids from an earlier call never remain.
  MarkupLinks("nobody", mentions, &tagged);
  EXPECT_THAT(tagged, IsEmpty());
}

// A quiz, a class or a card in a post leads on after somebody has added a word.
TEST(MarkupLinksTest, EditedLinesAreMadeAnewAndTheOthersKeepTheirMarkup) {
  const std::string quiz =
      "<b>Tea</b><br>3 questions<br><img src=\"x.png\"> <a href=\"quiz:1\">go</a>";
  const std::string typed = StripMarkup(quiz);
  EXPECT_EQ(MarkupEdited(typed, quiz), quiz);
  // Lines added before and behind are escaped as typed text, while the quiz between them keeps its
  // markup.
  EXPECT_EQ(MarkupEdited("now:\n" + typed + "\n<b>", quiz), "now:<br>" + quiz + "<br>&lt;b&gt;");
  // The line was "Tea" and has changed, so it loses its bold type.
  EXPECT_EQ(MarkupEdited("Tea 2", quiz), "Tea 2");
  // Spaces around the whole text go, but the empty line within it stays.
  EXPECT_EQ(MarkupEdited(" a\n\nb ", ""), "a<br><br>b");
}

}  // namespace
}  // namespace quorli
