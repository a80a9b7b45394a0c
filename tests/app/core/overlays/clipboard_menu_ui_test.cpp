/*
 * Drives the clipboard menu over a form page with an in-memory clipboard. A right click opens the
 * menu for a field, a click on an option edits that field, and the page then hears by event which
 * option it was. Clipboard pictures are offered to the page first, and text is pasted when the
 * page has no use for them. Later tests cover what closes the menu and where its card stands.
 */
#include "app/core/overlays/clipboard_menu_ui.h"

#include "kit/ui/controls/edit.h"
#include "tests/app/core/stage_fixture.h"
#include "tests/support/memory_clipboard.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// Hears what the menu tells, and has a use for pictures when it is told so.
class ListeningPage : public TestPage {
 public:
  ListeningPage() : TestPage("gallery_form.xml") {}

  // A chosen option is noted and still passed on to TestPage; a picture event is consumed only
  // while takes_pictures is set. The field goes back to null when an event carries none.
  bool OnEvent(const UIEvent& event) override {
    if (event.id == UIEventId::kMenuOptionChosen) {
      chosen.push_back(static_cast<int>(event.value));
      field = event.Data<const KW_EditBase*>() ? *event.Data<const KW_EditBase*>() : nullptr;
    }
    if (event.id == UIEventId::kPicturePasted && takes_pictures) {
      PastePicture([this](const std::string& file) { pictures.push_back(file); });
      return true;
    }
    return TestPage::OnEvent(event);
  }

  bool takes_pictures = false;
  std::vector<int> chosen;
  const KW_EditBase* field = nullptr;
  std::vector<std::string> pictures;
};

class ClipboardMenuUITest : public StageFixture {
 protected:
  ClipboardMenuUITest() {
    // The members are built before this body runs, so the page is already open when the menu
    // opens.
    SetClipboard(std::make_unique<MemoryClipboard>());
    menu_.Open(/*activate=*/false);
  }
  ~ClipboardMenuUITest() override { SetClipboard(nullptr); }

  // The cast holds only while the fixture's own MemoryClipboard is installed.
  static MemoryClipboard& clipboard() { return static_cast<MemoryClipboard&>(*GetClipboard()); }
  bool Offers(const char* button) { return menu_.project().Find(button)->visible(); }
  const Rect& card() { return menu_.project().Find("BgPanel")->bounds(); }

  ClipboardMenuUI& menu_ = stage_.manager().Create<ClipboardMenuUI>();
  ListeningPage& page_ = Open<ListeningPage>();
  KW_Edit& name_ = *page_.project().Find<KW_Edit>("NameEdit");
};

TEST_F(ClipboardMenuUITest, EditsTheFieldThatWasRightClicked) {
  clipboard().text = "存股小島";
  Do("menu=NameEdit");
  EXPECT_FALSE(Offers("OptionButton2"));
  // Pasting must not move the focus even for a moment, so a change during the click fails the
  // test.
  stage_.manager().desktop().on_focus_changed = [](KW_Control*) { ADD_FAILURE(); };
  Do("click=OptionButton0");
  stage_.manager().desktop().on_focus_changed = nullptr;
  EXPECT_EQ(name_.text(), "存股小島");
  EXPECT_TRUE(name_.focused());
  EXPECT_FALSE(menu_.IsVisible());

  Do("menu=NameEdit");
  Do("click=OptionButton2");  // nothing is selected that could be copied
  EXPECT_TRUE(menu_.IsVisible());
  Do("click=OptionButton1");
  EXPECT_EQ(name_.GetSelectedText(), "存股小島");

  // Ten pixels inside the field's left edge, at half its height: the click lands on the selected
  // text, and the selection has to survive it for the cut below.
  const std::string on_text =
      std::to_string(name_.left() + 10) + "," + std::to_string((name_.top() + name_.bottom()) / 2);
  // Emptied first, so that text found there afterwards can only come from the cut.
  clipboard().text.reset();
  Do("menu=" + on_text);
  Do("click=OptionButton3");
  EXPECT_EQ(name_.text(), "");
  EXPECT_EQ(clipboard().text, "存股小島");

  Do("wait=0.1");
  // Three entries for four clicks: the copy without a selection isn't reported.
  EXPECT_THAT(page_.chosen, ElementsAre(ClipboardMenuUI::kPaste, ClipboardMenuUI::kSelect,
                                        ClipboardMenuUI::kCut));
  EXPECT_EQ(page_.field, &name_);
}

TEST_F(ClipboardMenuUITest, PastesAPictureWhereItIsOfUse) {
  clipboard().text = "island";
  clipboard().picture_file = "/tmp/island.png";
  Do("menu=NameEdit");
  Do("click=OptionButton0");
  EXPECT_EQ(name_.text(), "island");

  page_.takes_pictures = true;
  Do("menu=NameEdit");
  Do("click=OptionButton0");
  EXPECT_THAT(page_.pictures, ElementsAre("/tmp/island.png"));
  EXPECT_EQ(name_.text(), "island");
}

TEST_F(ClipboardMenuUITest, GoesWithWhateverElseTheUserDoes) {
  // The last four don't touch the pointer's place, yet they close the menu as a click elsewhere
  // does.
  for (const char* action : {"click=IntroEdit", "key=escape", "key=shift", "type=a", "wheel=-1"}) {
    Do("menu=NameEdit");
    Do("wait=0.1");
    EXPECT_TRUE(menu_.IsVisible());
    Do(action);
    EXPECT_FALSE(menu_.IsVisible()) << action;
  }
  Do("menu=NameEdit");
  Do("key=escape");
  EXPECT_TRUE(name_.focused());

  Do("menu=NameEdit");
  page_.SetVisible(false);
  Do("wait=0.1");
  EXPECT_FALSE(menu_.IsVisible());
}

TEST_F(ClipboardMenuUITest, StandsAboveThePointAndAlwaysInsideTheWindow) {
  menu_.SetOptions(ClipboardMenuUI::kCopy | ClipboardMenuUI::kDelete);
  menu_.ShowAt(320, 500);
  EXPECT_LT(card().bottom, 500);
  // Left plus right is twice the centre, so 640 means centred on x = 320.
  EXPECT_NEAR(card().left + card().right, 640, 1);
  const int height = card().height();
  menu_.ShowAt(320, 50);
  // There is no room above y = 50, so the card goes below the point.
  EXPECT_GT(card().top, 50);

  // Sets the lowest 18 bits, which gives the buttons 0 to 17.
  menu_.SetOptions((1 << 18) - 1);
  EXPECT_GT(card().height(), 5 * height);
  for (const Point point : {Point{0, 0}, {639, 0}, {0, 959}, {639, 959}, {320, 480}}) {
    menu_.ShowAt(point.x, point.y);
    EXPECT_GT(card().left, 0);
    EXPECT_GT(card().top, 0);
    EXPECT_LT(card().right, 640);
    EXPECT_LT(card().bottom, 960);
  }
  Do("click=OptionButton17");
  Do("wait=0.1");
  EXPECT_THAT(page_.chosen, ElementsAre(ClipboardMenuUI::kShare));
  // ShowAt was given a point and no field, so the event names none.
  EXPECT_FALSE(page_.field);
}

}  // namespace
}  // namespace quorli
