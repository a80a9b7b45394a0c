/*
 * Checks the viewer that shows such documents: its links, scrolling, forms and drawing. Most tests
 * call it directly with places counted from its own corner, while the form test sends clicks and
 * characters through a desktop. The viewer draws into an offscreen window, whose pixels DrawnArea
 * reads back. The grid font renders nothing, so tests that look at drawn text use the derived
 * fixture with a real font.
 */
#include "kit/ui/html/html_viewer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kit/ui/control_properties.h"
#include "kit/ui/desktop.h"
#include "tests/kit/ui/grid_font.h"
#include "tests/support/offscreen_window.h"

namespace quorli {
namespace {

using testing::ElementsAre;

constexpr Color kRed{1, 0, 0, 1};

class HTMLViewerTest : public testing::Test {
 protected:
  // The font is a parameter so that a derived fixture can choose another before any text is
  // measured.
  explicit HTMLViewerTest(std::unique_ptr<ShapeFont> font = std::make_unique<GridFont>()) {
    window_.device().SetShapeFont(std::move(font));
    KW_Font text;
    text.size = 10;
    text.color = {0, 0, 0, 1};
    viewer_.SetFont(text);
    viewer_.SetBevelStyle(BevelStyle::kNone);
    viewer_.SetBounds(Rect::At(20, 30, 108, 58));  // 100 x 50 inside the margins
  }

  // What is not white.
  Rect DrawnArea() {
    RenderDevice& device = window_.device();
    device.Clear(0xFFFFFFFF);
    device.Begin2D();
    viewer_.Draw();
    device.End2D();
    const PixelBuffer pixels = window_.ReadPixels();
    // The area starts inside out, so the first pixel found sets all four sides, and it stays empty
    // if there is none.
    Rect area{pixels.width, pixels.height, 0, 0};
    for (int y = 0; y < pixels.height; ++y) {
      // Rows are read from the last to the first, so that y counts downwards like the viewer's
      // bounds.
      const uint8_t* row = pixels.Row(pixels.height - 1 - y);
      for (int x = 0; x < pixels.width; ++x) {
        // Three bytes of at most 255 only add up to 765 if all of them are full.
        if (row[x * 4] + row[x * 4 + 1] + row[x * 4 + 2] == 3 * 255) continue;
        area = {std::min(area.left, x), std::min(area.top, y), std::max(area.right, x + 1),
                std::max(area.bottom, y + 1)};
      }
    }
    return area;
  }

  // Declared before the viewer, so the window is there first and goes last.
  OffscreenWindow window_{400, 400};
  KW_HTMLViewer viewer_;
};

// With a margin of 4, the line reaches from 4 to 14, so a press at 13 still hits and one at 14
// does not. Either button counts.
TEST_F(HTMLViewerTest, LinksReportPressesAndTheirHover) {
  std::vector<std::string> events;
  viewer_.on_link = [&](const std::string& address) { events.push_back("press " + address); };
  viewer_.on_link_hover = [&](const std::string& address) { events.push_back("over " + address); };
  viewer_.SetText("ab<a href=x>cd<b>ef</b></a> <a href=y>g</a>");

  // "cd" begins behind the margin and two letters.
  EXPECT_FALSE(viewer_.OnMouseDown(MouseButton::kLeft, 14, 9));
  EXPECT_TRUE(viewer_.OnMouseDown(MouseButton::kLeft, 15, 9));
  EXPECT_TRUE(viewer_.OnMouseDown(MouseButton::kRight, 25, 13));
  EXPECT_FALSE(viewer_.OnMouseDown(MouseButton::kLeft, 25, 14));
  // Taking the list away leaves it empty for the hover events that follow.
  EXPECT_THAT(std::exchange(events, {}), ElementsAre("press x", "press x"));

  // An event comes only when the address changes: 15 and 25 lie in the same link, "g" at 41 is
  // another, and 80 is behind the text, which gives an empty address. The second leave has nothing
  // to report.
  for (const int x : {5, 15, 25, 41, 80}) viewer_.OnMouseMove(x, 9);
  viewer_.OnMouseMove(41, 9);
  viewer_.OnMouseLeave();
  viewer_.OnMouseLeave();
  EXPECT_THAT(events, ElementsAre("over x", "over y", "over ", "over y", "over "));
}

// Numbers beyond the text stop at its end: nine lines are as high as the three there are, and 500
// lies in the last one.
TEST_F(HTMLViewerTest, CountsAndMeasuresItsLines) {
  viewer_.SetText("a<br>b<br>c");
  EXPECT_EQ(viewer_.GetLineCount(), 3);
  EXPECT_EQ(viewer_.LinesHeight(2), 20);
  EXPECT_EQ(viewer_.LinesHeight(9), 30);
  EXPECT_EQ(viewer_.LineAt(9), 0);
  EXPECT_EQ(viewer_.LineAt(10), 1);
  EXPECT_EQ(viewer_.LineAt(500), 2);
}

// During the loan the viewer works on the row's document. The 22 letters need 110 of the 100 there
// are, so they take two lines, 20 and the margins of 8. Afterwards bounds, colour and text are
// back, while the row keeps its layout.
TEST_F(HTMLViewerTest, ALoanLeavesNoTrace) {
  viewer_.SetText("own text");
  HTMLDocument row;
  {
    KW_HTMLViewer::Loan loan(viewer_, row);
    viewer_.SetText("<body bgcolor=red link=red alink=red><a href=x>a longer text of a row</a>");
    EXPECT_EQ(viewer_.content_height(), 28);
    viewer_.SetBounds({0, 0, 50, 28});
  }
  EXPECT_EQ(viewer_.bounds(), Rect::At(20, 30, 108, 58));
  EXPECT_EQ(viewer_.color(), (Color{1, 1, 1, 1}));
  EXPECT_EQ(viewer_.content_height(), 18);
  EXPECT_EQ(viewer_.text(), "own text");
  EXPECT_EQ(row.height(), 20);

  viewer_.SetText("<body bgcolor=red>own text");
  EXPECT_EQ(viewer_.color(), kRed);
}

// The text needs 115, so 100 gives two lines; 60 has room for 12 letters and gives three: "one
// two", "three four" and "five".
TEST_F(HTMLViewerTest, TextFollowsTheWidth) {
  EXPECT_TRUE(SetProperty(viewer_, "Document", "one two three four five"));
  EXPECT_EQ(viewer_.content_height(), 28);
  viewer_.SetSize(68, 58);
  viewer_.Update();
  EXPECT_EQ(viewer_.content_height(), 38);
}

TEST_F(HTMLViewerTest, ScrollsWhatIsLargerThanItself) {
  viewer_.SetText("a<br>b<br>c<br>d<br>e<br><a href=x>f</a>");
  viewer_.Update();
  EXPECT_EQ(viewer_.scrollbar().max(), 10);  // of 68, 58 are seen
  EXPECT_EQ(viewer_.ElementAt(6, 50, false)->text, "e");
  EXPECT_TRUE(viewer_.OnMouseWheel(-1));
  EXPECT_EQ(viewer_.ElementAt(6, 50, false)->text, "f");

  // Whole lines: a part of the first one hides all of it.
  viewer_.scrollbar().SetValue(1);
  EXPECT_EQ(viewer_.ElementAt(6, 9, false)->text, "b");
  // Without whole lines, y 9 lies 9 - 4 + 1 = 6 into the text and thus still in the first line.
  EXPECT_TRUE(SetProperty(viewer_, "ScrollByLine", "0"));
  EXPECT_EQ(viewer_.ElementAt(6, 9, false)->text, "a");

  // The grid font draws no text, so only the bar can leave a mark, and a borrowed viewer draws
  // none.
  EXPECT_FALSE(DrawnArea().IsEmpty()) << "the scroll bar";
  {
    HTMLDocument row;
    KW_HTMLViewer::Loan loan(viewer_, row);
    EXPECT_TRUE(DrawnArea().IsEmpty());
  }
  viewer_.SetText("a");
  viewer_.Update();
  EXPECT_FALSE(viewer_.scrollbar().visible());
  EXPECT_FALSE(viewer_.OnMouseWheel(-1));
}

TEST_F(HTMLViewerTest, FormsAreFilledInAndSent) {
  KW_Desktop desktop;
  desktop.AddControl(viewer_);
  // Rendering first brings the layout up to date, so that the click meets what is there now.
  const auto click = [&](int x, int y) {
    desktop.Render();
    const Point place{viewer_.left() + x, viewer_.top() + y};
    desktop.MouseMove(place.x, place.y);
    desktop.MouseDown(MouseButton::kLeft, place.x, place.y);
    desktop.MouseUp(MouseButton::kLeft, place.x, place.y);
  };
  std::string sent;
  viewer_.on_link = [&](const std::string& address) {
    sent = address;
    viewer_.SetText("thank you");  // and the button that was pressed is gone
  };
  viewer_.document().SetFormAction("/vote");
  viewer_.SetText(
      "<input name=n value=ab size=6><input type=hidden name=h value=1>"
      "<input type=checkbox name=c><br><input type=submit value=ok>");
  click(30, 12);
  desktop.Char("c");
  // The new width forces another layout between typing and sending, which must not lose the "c"
  // typed into the field.
  viewer_.SetSize(120, 58);
  click(45, 14);
  click(10, 34);
  EXPECT_EQ(sent, "/vote?n=abc&h=1&c=on");
  desktop.Render();
  EXPECT_EQ(desktop.focus(), nullptr);
  desktop.RemoveControl(viewer_);
}

class DrawnTextTest : public HTMLViewerTest {
 protected:
  DrawnTextTest() : HTMLViewerTest(CreateShapeFont()) {}
};

// Text may not leave the area that was measured for it, 4 inside the bounds on each side. If
// cutting the drawn area down to that place changes it, something was drawn outside.
TEST_F(DrawnTextTest, StaysWhereItWasMeasured) {
  const std::string texts[] = {
      "今天的 meeting 改到下午 3:30，地點在 <a href=x>Zoom</a>（密碼 "
      "8842）👍🏽，記得帶作業。",
      "<center><font size=20><b>存股小島</b></font><br>fjord <i>fjord</i> 一起慢慢變有錢",
      "<p align=right><i>right aligned text Wf</i> and <b>bold</b> words, 靠右對齊"};
  for (const std::string& text : texts) {
    for (const int width : {60, 97, 150, 300}) {
      viewer_.SetBounds(Rect::At(20, 10, width, 380));
      viewer_.SetText(text);
      const Rect place = Rect::At(24, 14, width - 8, viewer_.document().height());
      const Rect drawn = DrawnArea();
      EXPECT_EQ(drawn.Intersect(place), drawn) << width << text;
      // The glyphs of the first and the last line leave some room above and below them.
      EXPECT_NEAR(drawn.height(), place.height(), 16) << width << text;
    }
  }
}

}  // namespace
}  // namespace quorli
