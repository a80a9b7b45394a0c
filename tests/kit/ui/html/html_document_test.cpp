/*
 * Checks how markup becomes lines of placed runs, and compares both as short strings. SetText
 * reads the markup, LayOut breaks it to a width, and Describe and Places write down the runs that
 * come out. Most sizes can be worked out by hand, because the fixture puts a font of fixed widths
 * into the render device. That device is shared by the whole program, so the fixture sets it up
 * before a document is laid out and removes it at the end.
 */
#include "kit/ui/html/html_document.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_file_system.h"
#include "kit/graphics/render_device.h"
#include "tests/kit/ui/grid_font.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// Red and blue change places before packing so that the digits read as in markup, red first. With
// alpha at zero six digits are enough, and they fit into the eight bytes with their terminator.
std::string ColorName(const Color& color) {
  char name[8];
  snprintf(name, sizeof(name), "%06x", PackColor({color.b, color.g, color.r, 0}));
  return name;
}

// Only what differs from plain black text of size 10: "word{b 20 #ff0000 >address}".
std::string Describe(const HTMLRun& run) {
  // Pictures and fields stand in brackets: a picture by its address, as "[a]", a field by name and
  // value, as "[n=v]".
  if (run.type != HTMLRun::Type::kText) return "[" + run.text + "]";
  std::string style;
  const auto add = [&style](const std::string& word) {
    style += style.empty() ? word : " " + word;
  };
  if (run.font.bold) add("b");
  if (run.font.italic) add("i");
  if (run.font.underline) add("u");
  if (!run.font.face.empty()) add(run.font.face);
  if (run.font.size != 10) add(std::to_string(run.font.size));
  if (run.font.color != Color{0, 0, 0, 1}) add("#" + ColorName(run.font.color));
  if (!run.link.empty()) add(">" + run.link);
  return style.empty() ? run.text : run.text + "{" + style + "}";
}

// At size 10 a letter is 5 wide and a Chinese character 10, which is what the numbers in these
// tests build on.
class HTMLDocumentTest : public testing::Test {
 protected:
  HTMLDocumentTest() {
    auto font = std::make_unique<GridFont>();
    // The device owns the font after the move; this pointer only reads its count of measurements.
    grid_font_ = font.get();
    auto device = CreateRenderDeviceGLES2();
    device->SetShapeFont(std::move(font));
    SetRenderDevice(std::move(device));
    font_.size = 10;
    font_.color = {0, 0, 0, 1};
  }
  ~HTMLDocumentTest() override { SetRenderDevice(nullptr); }

  // Lines of that many letters, with a bar between them.
  std::string Lines(std::string_view markup, int letters = 100) {
    document_.SetText(markup, font_);
    // The width is given in letters, so 11 of them make 55, room for "hello world" exactly.
    document_.LayOut({.width = letters * 5});
    return Lines();
  }
  std::string Lines() const {
    std::string text;
    for (const HTMLLine& line : document_.lines()) {
      // The first line is known by its address, which needs lines() to hand out the same container
      // each time.
      if (&line != &document_.lines().front()) text += '|';
      for (const HTMLRun& run : line.runs) text += Describe(run);
    }
    return text;
  }

  GridFont* grid_font_;
  KW_Font font_;
  HTMLDocument document_;
};

// The width is in letters of 5, and the expected lines are written as Lines joins them.
struct BreakCase {
  int letters;
  const char* markup;
  const char* lines;
};

// A width of 7 letters is 35, so three Chinese characters fit and a fourth would need 40. In
// "一二三，四五" the comma may not begin a line and takes 三 down with it, while in "一二三「四五」" the opening
// mark would still fit but may not end one. The rule also holds across runs: 二 leaves its link in
// two parts to stay with the comma behind it. With no width at all, each character gets a line of
// its own.
TEST_F(HTMLDocumentTest, LinesBreakWhereReadersExpectIt) {
  const BreakCase cases[] = {
      // Words stay whole, and blanks at the end of a line need no room.
      {11, "hello world foo", "hello world|foo"},
      {10, "hello world foo", "hello|world foo"},
      {5, "hello   world", "hello|world"},
      {8, "ab abcdefghijklmn", "ab|abcdefgh|ijklmn"},
      {8, "café naïve", "café|naïve"},
      {9, "that is it!", "that is|it!"},
      {6, "well (known)", "well|(known|)"},
      {8, "a well-known", "a well-|known"},
      {8, "x.io/a?b=cdef", "x.io/a?|b=cdef"},
      // Chinese fills the line, but a mark never stands at the wrong end of one.
      {7, "今天天氣很好", "今天天|氣很好"},
      {8, "今天meet一下", "今天meet|一下"},
      {7, "一二三，四五", "一二|三，四|五"},
      {8, "一二三「四五」", "一二三|「四五」"},
      {5, "👍🏽👍🏽👨‍👩‍👧", "👍🏽👍🏽|👨‍👩‍👧"},
      // Another style or a picture may begin a line.
      {8, "plain<b>bold</b>", "plain|bold{b}"},
      {6, "ab<a href=x>一二</a>，三", "ab一{>x}|二{>x}，三"},
      {7, "ab<img src=a width=20 height=9>cd", "ab[a]|cd"},
      {3, "<img src=a width=40 height=9> ab", "[a]|ab"},
      {0, "一二ab", "一|二|a|b"},
  };
  for (const BreakCase& c : cases) EXPECT_EQ(Lines(c.markup, c.letters), c.lines) << c.markup;
}

// The lines are 500 wide, so only tags break them, and nothing between two bars is an empty line.
// Tags may overlap: after "</b>" the italics that began inside go on. A plain number picks or
// shifts a size, so +4 makes 14 of 10, while pixels count three quarters, so 16px gives 12 and
// 20px gives 15. Colour names are told apart by case, and a link's address keeps its "&amp;" as
// written.
TEST_F(HTMLDocumentTest, TagsShapeTextAndLines) {
  const std::pair<const char*, const char*> cases[] = {
      {"a<br>b<BR />c<br/>d", "a|b|cd"},
      {"a\r\n\tb  c", "ab  c"},
      {"<b>a<i>b</b>c</i>d", "a{b}b{b i}c{i}d"},
      {"<strong>a</b><em>b</i>c", "a{b}b{i}c"},
      {"<font size=+4 color=#ff0000>a</font><font size=3>b</font>", "a{14 #ff0000}b{12}"},
      {"<font size=\"16px\" face=\"Big Face\">a</font>", "a{Big Face 12}"},
      {"<font color=Red>a</font><font color=red>b</font>", "ab{#ff0000}"},
      {"<span style=\"color: blue; Font-Size:20px; text-decoration:underline\">a</span>",
       "a{u 15 #0000ff}"},
      {"<a href=\"u?a=1&amp;b\">x</a>y", "x{>u?a=1&amp;b}y"},
      {"a<h1>b</h1>c", "a||b{b 20}||c"},
      {"<p>a</p><p>b</p>c", "a|b|c"},
      {"<ul><li>a</li><li>b</li></ul>", "|  * a|  * b|"},
      {"<ol style=\"list-style-type:upper-roman\"><li>a<ul><li>b</li></ul></li><li>c</li></ol>",
       "|  I.a||  * b||  II.c|"},
      {"<title>T</title>a<textarea name=n>b</textarea>", "a[n=b]"},
      {"<html><head><title>T</title>x</head>a<body text=red>b</body></html>", "b{#ff0000}"},
      {"<input type=hidden name=n value=v><input type=checkbox name=c>", "[n=v][c=]"},
  };
  for (const auto& [markup, lines] : cases) EXPECT_EQ(Lines(markup), lines) << markup;

  // The title is no part of the lines, so it is read from the body's properties, where its
  // entities are already replaced.
  Lines("<head><title>A &amp; B</title></head>");
  EXPECT_EQ(document_.body().title, "A & B");
}

// A "<" that opens no tag stays as text, but a tag cut off by the end, as in "z<i", is dropped.
// Sizes beyond the range end at 1 or 200, a colour that cannot be read leaves the text black, and
// a byte that is not valid UTF-8 becomes U+FFFD.
TEST_F(HTMLDocumentTest, BrokenMarkupIsShownOrIgnored) {
  const std::pair<const char*, const char*> cases[] = {
      {"1 < 2 <b>", "1 < 2"},
      {"a<<b>b", "a<b{b}"},
      {"<>a<", "<>a<"},
      {"<unknown x=1>a</b></unknown>", "a"},
      {"<b \"a>b\">c", "c{b}"},
      {"&lt;b&gt;&quot;&amp;&nbsp;&copy;.", "<b>\"& ."},
      {"AT&T ?a=1&b=2 &", "AT&T ?a=1&b=2 &"},
      {"a\xFFz<i", "a\uFFFDz"},
      {"<font size=99999999999 color=#zz>a</font>", "a{200}"},
      {"<font size=-99999999999>a</font>", "a{1}"},
      {"<img width=-5 height=99999999999>", "[]"},
  };
  for (const auto& [markup, lines] : cases) EXPECT_EQ(Lines(markup), lines) << markup;
}

// Where each run stands: its corner, then its size.
std::string Places(const HTMLDocument& document) {
  std::string places;
  for (const HTMLRun* run : document.GetRuns()) {
    const Rect& box = run->bounds();
    // A run without text, such as the one that <pf> leaves, shows as two blanks before its corner.
    places += run->text + " " + std::to_string(box.left) + "," + std::to_string(box.top) + " " +
              std::to_string(box.width()) + "x" + std::to_string(box.height()) + "; ";
  }
  return places + std::to_string(document.width()) + "x" + std::to_string(document.height());
}

// On the right, "ab cd" is 25 wide and begins at 60 - 25 = 35. In the centre, "一二 三" takes 35 of
// 40 and begins at 2, the half of 5 rounded down. A text of size 6 on a line of 10 stands (10 - 6)
// / 2 = 2 lower, which also puts "b" after the break at 6 + 2 = 8. A <pf> moves what follows to
// the next multiple of the page height, here 50.
TEST_F(HTMLDocumentTest, RunsStandWhereTheirLinePutsThem) {
  const struct {
    HTMLPage page;
    const char* markup;
    const char* places;
  } cases[] = {
      // The document is as wide as its widest line, unless something keeps to the other side.
      {{.width = 60}, "ab  <br>cde", "ab 0,0 10x10; cde 0,10 15x10; 15x20"},
      {{.width = 60}, "<p align=right>ab cd", "ab cd 35,0 25x10; 60x10"},
      {{.width = 40}, "<center>一二 三四五", "一二 三 2,0 35x10; 四五 10,10 20x10; 40x20"},
      {{.width = 60, .line_spacing = 3}, "a<br><br>b", "a 0,0 5x10; b 0,23 5x10; 5x33"},
      // Small text is centred on its line; the line after a break has the usual height.
      {{.width = 60}, "<font size=6pt>a</font>b", "a 0,2 3x6; b 3,0 5x10; 8x10"},
      {{.width = 60}, "<font size=6pt>a<br>b", "a 0,0 3x6; b 0,8 3x6; 3x16"},
      {{.width = 60}, "a<img src=i align=top width=8 height=20>", "a 0,0 5x10; i 5,0 8x20; 13x20"},
      {{.width = 60},
       "a<img src=i align=bottom width=8 height=20>",
       "a 0,10 5x10; i 5,0 8x20; 13x20"},
      {{.width = 60}, "<h2>a</h2>b", "a 0,12 7x15; b 0,39 5x10; 7x49"},
      {{.width = 60, .height = 50},
       "a<br>b<pf>c",
       "a 0,0 5x10; b 0,10 5x10;  5,15 0x0; c 0,50 5x10; 5x60"},
      {{.width = 200},
       "<input size=3><input type=submit value=ok>",
       "= 0,0 15x18; =ok 15,0 15x18; 30x18"},
      {{.width = 60}, "", "0x0"},
  };
  for (const auto& c : cases) {
    document_.SetText(c.markup, font_);
    document_.LayOut(c.page);
    EXPECT_EQ(Places(document_), c.places) << c.markup;
  }
}

// At half scale the picture is 10x20 and the letter 5 high, so it is centred at 7.5, which becomes
// 8. The second call has the same markup, font and width, so a height of 80 shows that a new scale
// alone is reason enough to lay out again.
TEST_F(HTMLDocumentTest, SizesFollowTheWindowsScale) {
  GetRenderDevice()->SetTextScale(0.5f);
  Lines("a<img src=i width=20 height=40>");
  EXPECT_EQ(Places(document_), "a 0,8 2x5; i 2,0 10x20; 12x20");
  GetRenderDevice()->SetTextScale(2);
  Lines("a<img src=i width=20 height=40>");
  EXPECT_EQ(document_.height(), 80);
}

TEST_F(HTMLDocumentTest, TheSameTextAgainCostsNothing) {
  const std::string markup = "今天<b>一起</b>讀書";
  Lines(markup, 6);
  const int measured = grid_font_->measured;
  // If the runs were built anew, the first one would have another address, so both the count and
  // this pointer have to stay the same.
  const HTMLRun* const first = document_.GetRuns().front();
  Lines(markup, 6);
  EXPECT_EQ(grid_font_->measured, measured);
  EXPECT_EQ(document_.GetRuns().front(), first);
  EXPECT_NE(Lines(markup, 4), Lines(markup, 6));
  // The markup is the same as before, so the new font alone must cause it to be read again. At
  // size 20 a Chinese character is 20 wide, and a width of 40 holds two.
  font_.size = 20;
  EXPECT_EQ(Lines(markup, 8), "今天{20}|一起{b 20}|讀書{20}");
}

// Parse adds to what is there, where SetText replaces it. Tags left open reach into the added
// text, so its "b" is still bold until "</b>".
TEST_F(HTMLDocumentTest, AnotherTextIsAddedOnItsOwnLines) {
  Lines("<b>a");
  document_.Parse("b</b>c", font_);
  document_.LayOut({});
  EXPECT_EQ(Lines(), "a{b}|b{b}c");
}

// LayOut goes one line beyond max_lines, so a third line tells that the text did not fit. Removing
// it a second time reports false, as there is no such line any more.
TEST_F(HTMLDocumentTest, AListShowsTheFirstLinesAndCopiesAll) {
  document_.SetText("一二三四五六<br>七", font_);
  document_.LayOut({.width = 20, .max_lines = 2});
  ASSERT_EQ(document_.lines().size(), 3);
  EXPECT_TRUE(document_.RemoveLine(2));
  EXPECT_FALSE(document_.RemoveLine(2));
  HTMLLine& last = document_.lines().back();
  // A run changed by hand leaves old sizes behind: Measure renews those of its line, then Place
  // those of the document. "三四..." is 10 + 10 + 3 * 5 = 35 wide.
  last.runs.front().text += "...";
  last.Measure();
  document_.Place();
  EXPECT_EQ(Lines(), "一二|三四...");
  EXPECT_EQ(Places(document_), "一二 0,0 20x10; 三四... 0,10 35x10; 35x20");
  EXPECT_THAT(document_.GetTextLines(), ElementsAre("一二三四五六", "七"));
}

TEST_F(HTMLDocumentTest, PlainTextHasTheLinesOfTheMarkup) {
  // No LayOut is called, since these lines come from the markup and not from a width. The second
  // of two breaks makes an empty line, but a last one adds none, and neither do the gaps around
  // headings and lists.
  const auto lines = [this](const char* markup) {
    document_.SetText(markup, font_);
    return document_.GetTextLines();
  };
  EXPECT_THAT(lines("a <b>b</b><br><br>c<br>"), ElementsAre("a b", "", "c"));
  EXPECT_THAT(lines("<p>a</p><p>b</p><h1>c</h1><ul><li>d</li></ul>e"),
              ElementsAre("a", "b", "c", "  * d", "e"));
}

// Deep nesting, growing fonts, endless words and lone joiners must all come to an end with at most
// 10001 lines. A height below zero would mean that the sum of the lines had overflowed.
TEST_F(HTMLDocumentTest, TextThatMeansHarmIsLimited) {
  const auto repeat = [](std::string_view text, int count) {
    std::string all;
    for (int i = 0; i < count; ++i) all += text;
    return all;
  };
  for (const std::string& markup :
       {repeat("<b>", 100000), repeat("<font size=+99>a", 50000), repeat("a<br>", 100000),
        repeat("<b>.</b><i>.</i>", 20000), repeat("<ul><li>", 30000), repeat("a", 1000000),
        repeat("<b>\u200B</b>\u200B", 20000), repeat("👩\u200D", 100000), repeat("<\"", 100000),
        repeat("<img align=top>", 50000), repeat("<pf>", 100000), repeat(" ", 100000)}) {
    document_.SetText(markup, font_);
    document_.LayOut({.width = 100, .height = 1000});
    EXPECT_LE(document_.lines().size(), 10001);
    EXPECT_GE(document_.height(), 0);
  }
}

// Cut at each change of direction, such a word needs more room than in one piece.
TEST_F(HTMLDocumentTest, AWordOfTwoDirectionsStaysOnItsLine) {
  // The grid font would not do here: its characters are equally wide alone and in a word, so
  // cutting a word would never change the room it needs.
  GetRenderDevice()->SetShapeFont(CreateShapeFont());
  std::string word;
  for (int i = 0; i < 100; ++i) word += i % 3 == 0 ? "ט7" : "fט";
  document_.SetText(word, KW_Font());
  for (int width = 100; width < 300; width += 7) {
    document_.LayOut({.width = width});
    for (const HTMLRun* run : document_.GetRuns()) EXPECT_LT(run->position.x, width);
    EXPECT_LE(document_.width(), width);
  }
  // Each part has its own place, also behind those that have got a mark of their direction.
  document_.SetText("ab٣3٬٧٣3c٬٧", KW_Font());
  document_.LayOut({.width = 500});
  // The runs need not come in the order in which they are seen, so the end is the largest right
  // edge of them all. It differs from the document's width if a part is misplaced.
  int end = 0;
  for (const HTMLRun* run : document_.GetRuns()) {
    end = std::max(end, run->position.x + run->size.width);
  }
  EXPECT_EQ(end, document_.width());
}

// Absolute paths, steps upwards with either slash and addresses with a scheme lose their name. The
// picture still takes its place on the line as "[]", and the background goes by the same rule.
TEST_F(HTMLDocumentTest, PicturesNameNoFileOfThisMachine) {
  const std::pair<std::string, bool> cases[] = {
      {"img/smile.png", true},       {"/etc/hostname", false},
      {"\\etc\\hostname", false},    {"img/../../home/me/a.png", false},
      {"img\\..\\..\\a.png", false}, {"file:///home/me/a.png", false}};
  for (const auto& [name, is_allowed] : cases) {
    const std::string kept = is_allowed ? name : "";
    EXPECT_EQ(
        Lines("<body background=\"" + name + "\"><img src=\"" + name + "\" width=5 height=5>"),
        "[" + kept + "]");
    EXPECT_EQ(document_.body().background_image, kept);
  }
}

// At size 10 only the grid font may count, because the added one refuses; at 20 the added one
// takes over and the grid font's count stands still.
TEST_F(HTMLDocumentTest, TheLastRasteriserThatAcceptsTheFontMeasures) {
  struct HeadlineFont : GridFont {
    bool Accepts(std::string_view, int size) const override { return size >= 20; }
  };
  auto font = std::make_unique<HeadlineFont>();
  const HeadlineFont& headlines = *font;
  GetRenderDevice()->AddShapeFont(std::move(font));
  Lines("small");
  EXPECT_EQ(headlines.measured, 0);
  const int measured = grid_font_->measured;
  EXPECT_GT(measured, 0);
  font_.size = 20;
  Lines("large");
  EXPECT_GT(headlines.measured, 0);
  EXPECT_EQ(grid_font_->measured, measured);
}

TEST_F(HTMLDocumentTest, PicturesAreNotLookedForInTheFolderThatTheProgramStartedIn) {
  const TemporaryFolder folder;
  folder.Write("assets/img/smile.png", "picture");
  // This needs a shell with the zip program; without it the test fails here.
  ASSERT_EQ(std::system(("cd " + folder.path() + " && zip -qr a.zip assets").c_str()), 0);
  // The archive's folder "assets" becomes the root, so the picture is found without that prefix. A
  // name that the mounted archive does not hold is emptied.
  ASSERT_TRUE(MountArchive(folder / "a.zip", "assets", ""));
  EXPECT_EQ(
      Lines("<img src=img/smile.png width=5 height=5><img src=Pictures/me.png width=5 height=5>"),
      "[img/smile.png][]");
  // Mounted archives are shared by the whole program and would change what later tests find.
  ResetFileSystem();
}

// At 5 for each letter, the first width would be far beyond what an int can hold.
TEST_F(HTMLDocumentTest, FormFieldsHaveALargestSize) {
  for (const char* field :
       {"<input size=2000000000>", "<textarea cols=99999 rows=99999></textarea>"}) {
    Lines(field);
    const Rect box = document_.lines().front().runs.front().bounds();
    EXPECT_GT(box.width(), 0) << field;
    EXPECT_LE(std::max(box.width(), box.height()), 2100) << field;
  }
}

}  // namespace
}  // namespace quorli
