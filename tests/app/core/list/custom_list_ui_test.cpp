/*
 * Drives scrolling lists on a test stage with taps, keys, wheel and drags, and checks which item
 * answers. The first half uses a sample list of lessons, where a tap clears is_new and so shows
 * which lesson was hit. The second half uses TestList, which counts its fills and requests and
 * writes down its clicks, for behaviour a list has to turn on or answer itself. Positions are
 * stage pixels and waits are stage seconds, so both depend on the sample layout and on how long
 * the list takes to settle.
 */
#include "app/core/list/custom_list_ui.h"

#include <algorithm>
#include <numeric>
#include <sstream>

#include "kit/ui/controls/scrollbar.h"
#include "tests/app/core/stage_fixture.h"
#include "tools/viewer/sample_list_ui.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// --- A list as most are ---

class SampleListTest : public StageFixture {
 protected:
  // As many lessons, or one for each of the orders.
  SampleListUI& OpenLessons(int count) {
    std::vector<float> orders(count);
    // Orders run 1, 2, 3 and so on, which leaves room before the first and between neighbours for
    // dragged items.
    std::iota(orders.begin(), orders.end(), 1);
    return OpenLessons(orders);
  }
  SampleListUI& OpenLessons(const std::vector<float>& orders) {
    for (const float order : orders) {
      // Titles are single letters from A on, so 26 lessons are the most that still get a letter of
      // the alphabet. Tests rely on lessons_[0] being A.
      const std::string title(1, static_cast<char>('A' + lessons_.size()));
      lessons_.push_back(MakeRef<Lesson>(title, "", order, /*is_new=*/true));
    }
    return Open<SampleListUI>(lessons_);
  }

  // Rows are about 104 pixels high; the buttons are at their right.
  static std::string Row(int index) { return "300," + std::to_string(60 + 104 * index); }
  static std::string DeleteOf(int index) { return "533," + std::to_string(60 + 104 * index); }
  static std::string HandleOf(int index) { return "596," + std::to_string(60 + 104 * index); }

  // "A1 B2 C3", in their order.
  std::string GetOrder() const {
    // Sorts a copy, because the tests find lessons by their index in lessons_, which must stay as
    // created.
    auto lessons = lessons_;
    std::ranges::sort(lessons, {}, [](const auto& lesson) { return lesson->order; });
    std::ostringstream text;
    for (const auto& lesson : lessons) text << lesson->title << lesson->order << ' ';
    return text.str();
  }

  std::vector<RefPtr<Lesson>> lessons_;
};

TEST_F(SampleListTest, TapsItemsAndTheirButtons) {
  OpenLessons(3);
  Do("click=" + Row(1));
  EXPECT_TRUE(lessons_[0]->is_new);
  EXPECT_FALSE(lessons_[1]->is_new);

  Do("click=" + DeleteOf(1));
  Do("click=YesButton");
  // With B deleted the same point meets C, which shows that the rows below have closed the gap.
  Do("click=" + Row(1));
  EXPECT_FALSE(lessons_[2]->is_new) << "it has moved up";
}

TEST_F(SampleListTest, KeysChooseAnItem) {
  const auto& list = OpenLessons(26);
  // The first press chooses the first item and the second moves on, so enter opens B.
  for (const char* key : {"down", "down", "enter"}) Do(std::string("key=") + key);
  EXPECT_TRUE(lessons_[0]->is_new);
  EXPECT_FALSE(lessons_[1]->is_new);
  // More presses than there are items: the choice stops at the last one and the list has scrolled
  // along with it.
  for (int i = 0; i < 30; ++i) Do("key=down");
  const auto& bar = *list.project().Find<KW_Scrollbar>("ScrollBar");
  EXPECT_EQ(bar.value(), bar.max());
  // The mouse takes the choice away.
  Do("click=" + DeleteOf(0));
  Do("click=NoButton");
  Do("key=enter");
  EXPECT_TRUE(lessons_.back()->is_new);
}

TEST_F(SampleListTest, HomeAndEndChooseTheFirstAndTheLast) {
  OpenLessons(26);
  for (const char* key : {"end", "enter"}) Do(std::string("key=") + key);
  EXPECT_FALSE(lessons_.back()->is_new);
  for (const char* key : {"home", "enter"}) Do(std::string("key=") + key);
  EXPECT_FALSE(lessons_.front()->is_new);
}

TEST_F(SampleListTest, KeysBeginWhereTheMouseWas) {
  OpenLessons(5);
  // After a click on row 2 the first press down takes up that row and the second moves to row 3,
  // so D opens and not the second item from the top.
  for (const std::string& action : {"click=" + Row(2), std::string("key=down"),
                                    std::string("key=down"), std::string("key=enter")})
    Do(action);
  EXPECT_FALSE(lessons_[3]->is_new);
  EXPECT_TRUE(lessons_[0]->is_new);
}

TEST_F(SampleListTest, KeysReachTheButtonsOfAnItem) {
  SampleListUI& list = OpenLessons(3);
  for (const char* key : {"down", "down", "right"}) Do(std::string("key=") + key);
  // The refresh comes between choosing the button and pressing enter, and the choice must survive
  // it down to the button, not just the item.
  list.RefreshItems();  // somebody else has changed something
  Do("key=enter");
  Do("see=要刪除「B」嗎？");
}

TEST_F(SampleListTest, KeysFollowAnItemThatHasMoved) {
  SampleListUI& list = OpenLessons(26);
  for (const char* key : {"down", "down"}) Do(std::string("key=") + key);
  // An order of 100 sends B behind the other 25, so the list has to scroll to its end to keep
  // showing the chosen item.
  lessons_[1]->order = 100;
  list.RefreshItems();
  Do("key=right");
  const auto& bar = *list.project().Find<KW_Scrollbar>("ScrollBar");
  EXPECT_NEAR(bar.value(), bar.max(), 50);
}

// Somebody else changes the list while the hand is on its way.
TEST_F(SampleListTest, APressCountsForWhatStoodThereWhenTheHandSetOut) {
  SampleListUI& list = OpenLessons(20);
  stage_.Wait(1);
  // Makes all lessons new again, clicks the row and returns the letter of the lesson that was
  // opened, or nothing if none was.
  const auto press = [&](int row) {
    for (const auto& lesson : lessons_) lesson->is_new = true;
    Do("click=" + Row(row));
    const auto pressed = std::ranges::find(lessons_, false, &Lesson::is_new);
    return pressed == lessons_.end() ? "" : (*pressed)->title.substr(0, 1);
  };
  const auto change = [&](int lesson, float order, const std::string& title) {
    lessons_[lesson]->order = order;
    lessons_[lesson]->title = title;
    list.RefreshItems();
  };
  // The last field gives the letters met in rows 0 to 4 once the change has settled. An order of
  // 7.5 puts A behind G, so the top reads BCDEF. With seven lines B covers the points of rows 1 to
  // 3, which gives ABBBC.
  const struct {
    const char* what;
    int lesson;
    float order;
    std::string title;
    std::string after;
  } kChanges[] = {{"one from below goes to the top", 4, 0, "E", "EABCD"},
                  {"the first one goes further down", 0, 7.5f, "A", "BCDEF"},
                  {"the second one grows", 1, 2, "B<br>B<br>B<br>B<br>B<br>B<br>B", "ABBBC"}};
  for (const auto& [what, lesson, order, title, after] : kChanges) {
    for (int row = 0; row < 5; ++row) {
      change(lesson, order, title);
      stage_.Wait(0.2f);
      // So soon after the change a press still counts for the lesson that stood there before,
      // which is lessons_[row] as the list was in its first order.
      EXPECT_EQ(press(row), lessons_[row]->title.substr(0, 1)) << what;
      stage_.Wait(1);
      EXPECT_EQ(press(row), after.substr(row, 1)) << what << ", and has been seen";
      stage_.Wait(1);
      // Puts the order back to index + 1 and the title back to its one letter. The wait behind it
      // lets this change settle too, or the next round would begin with old places still counting.
      change(lesson, static_cast<float>(lesson + 1), std::string(1, lessons_[lesson]->title[0]));
      stage_.Wait(1);
    }
  }

  // After typing, the change counts at once: the press 0.2 seconds later already meets E, where
  // the rounds above still met A.
  Do("type=z");  // as in a search
  change(4, 0, "E");
  stage_.Wait(0.2f);
  EXPECT_EQ(press(0), "E") << "what the user changes surprises nobody";
  stage_.Wait(1);
  change(4, 5, "E");
  stage_.Wait(1);

  list.SetVisible(false);
  stage_.Wait(1);
  // No refresh follows, so the list has to take up the new order by itself when it is shown.
  lessons_[4]->order = 0;
  list.SetVisible(true);
  EXPECT_EQ(press(0), "E") << "nobody has aimed before it was shown";
  stage_.Wait(1);
  change(4, 5, "E");
  stage_.Wait(1);

  change(4, 0, "E");
  Do("wheel=-100");
  stage_.Wait(0.2f);
  // T is the last of twenty lessons. Meeting it in row 8 shows that the press counts for what was
  // scrolled there and not for what stood in that row before.
  EXPECT_EQ(press(8), "T") << "whoever scrolls looks where it goes";
}

TEST_F(SampleListTest, ADragScrollsAndTapsNothing) {
  const auto& list = OpenLessons(26);
  const auto& bar = *list.project().Find<KW_Scrollbar>("ScrollBar");
  Do("hover=" + Row(5));
  Do("drag=0,-300");
  // The threshold is below the 300 pixels of the drag, so the list need not follow the hand to the
  // pixel.
  EXPECT_GT(bar.value(), 250);
  EXPECT_TRUE(bar.visible());
  Do("wait=5");
  EXPECT_FALSE(bar.visible());
  EXPECT_TRUE(std::ranges::all_of(lessons_, [](const auto& lesson) { return lesson->is_new; }));

  Do("wheel=-100");
  Do("wait=1");
  EXPECT_EQ(bar.value(), bar.max());
  // Near the lower edge of the stage, where the last row stands once the list is at its end.
  Do("click=300,930");
  EXPECT_FALSE(lessons_.back()->is_new);
}

TEST_F(SampleListTest, TheBarAppearsUnderThePointerAndCanBeGrabbed) {
  const auto& list = OpenLessons(26);
  const auto& bar = *list.project().Find<KW_Scrollbar>("ScrollBar");
  ASSERT_FALSE(bar.visible());
  // Two pixels left of the bar, so it has to react before the pointer is exactly on it.
  Do("hover=" + std::to_string(bar.left() - 2) + "," + std::to_string(bar.top() + 50));
  Do("wait=0.1");
  EXPECT_TRUE(bar.visible());
  // The hand also moves 40 pixels aside and leaves the bar, which must stay in its grip until the
  // release.
  Do("drag=-40,300");
  Do("wait=1");
  // A third of the track is a third of the list.
  EXPECT_NEAR(bar.value(), 300 * (bar.max() + bar.height()) / bar.height(), 30);
  EXPECT_FALSE(bar.visible());
  EXPECT_TRUE(std::ranges::all_of(lessons_, [](const auto& lesson) { return lesson->is_new; }));
}

TEST_F(SampleListTest, SaysWhenItIsEmpty) {
  SampleListUI& list = OpenLessons(1);
  const auto find_message = [&] { return stage_.manager().FindUI("NoDataUI"); };
  EXPECT_FALSE(find_message());
  Do("click=" + DeleteOf(0));
  Do("click=YesButton");
  EXPECT_TRUE(find_message()->IsVisible());

  // The message is a UI of its own, so its distance to the list is measured before and during the
  // slide to show that the two move together.
  const int to_list = find_message()->GetPosition().x - list.GetPosition().x;
  list.Slide(SlideDirection::kOutToLeft, 1);
  Do("wait=0.1");
  ASSERT_LT(list.GetPosition().x, 0);
  EXPECT_EQ(find_message()->GetPosition().x - list.GetPosition().x, to_list);
}

TEST_F(SampleListTest, DragsItemsIntoAnotherOrder) {
  SampleListUI& list = OpenLessons(3);
  const auto drag = [&](int from, int distance) {
    Do("hover=" + HandleOf(from));
    Do("drag=0," + std::to_string(distance));
    // Puts the items at their places, so that the next drag finds its handle where HandleOf
    // expects it.
    list.LayoutItems();
    return GetOrder();
  };
  // C lands between A1 and B2 and gets the middle, 1.5. Dropped last, A gets one more than B2,
  // which is 3. Dropped first, it gets one less than C1.5, which is 0.5.
  EXPECT_EQ(drag(2, -90), "A1 C1.5 B2 ");
  EXPECT_EQ(drag(0, 230), "C1.5 B2 A3 ");
  EXPECT_EQ(drag(2, -230), "A0.5 C1.5 B2 ");
  // C stays between A0.5 and B2 but still gets a new number, the middle 1.25.
  EXPECT_EQ(drag(1, 20), "A0.5 C1.25 B2 ") << "not far enough";
  EXPECT_TRUE(lessons_[0]->is_new) << "a drag is no tap";
}

TEST_F(SampleListTest, MakesRoomBetweenItemsThatAreTooClose) {
  // A and B are about four float steps apart, too close to go on halving. Dropping D between them
  // numbers all items anew from 1 to 4.
  OpenLessons({1, 1.0000005f, 1.5f, 7});
  Do("hover=" + HandleOf(3));
  Do("drag=0,-200");
  EXPECT_EQ(GetOrder(), "A1 D2 B3 C4 ");
}

// --- What only some lists do ---

struct TestItem : ItemInfo {
  // Counts how often it is asked. True means that a picture is on its way and takes one of the
  // places for downloads.
  bool LoadPicture() override {
    ++asked;
    return is_loading;
  }
  int index = 0;
  int asked = 0;
  bool is_loading = false;
};

class TestList : public CustomListUI<TestItem> {
 public:
  explicit TestList(int count) : count(count) {}

  const char* GetClassName() const override { return "TestList"; }
  std::string GetLayoutFile() const override { return "samplelistui.xml"; }
  void BindControls(ContextObjects& context) override {
    CustomListUI::BindControls(context);
    // Read while the controls are bound, so a test has to set it before the list is opened.
    if (swipes) {
      AddButton(kHide, "DeleteButton");
      EnableSwipe({kHide});
    }
  }
  void FillItems() override {
    ++fills;
    for (int i = 0; i < count; ++i) {
      TestItem& item = AddItem();
      item.index = i;
      // Once texts is filled it needs an entry for each of the count items, as it is read by
      // index.
      item.text = texts.empty() ? "一" : texts[i];
    }
  }
  // The count is at least 1 after the increment, so the answer is always yes: more has been asked
  // for.
  bool RequestMore() override { return ++requests; }
  void OnItemClick(TestItem& item, int part) override {
    clicks.push_back(std::to_string(item.index) + (part == kHide ? " hide" : ""));
  }

  using CustomListUI::items;
  using CustomListUI::list;
  using CustomListUI::PlaceItems;

  enum Part { kHide = kFirstOwnPart };
  int count;
  bool swipes = false;
  std::vector<std::string> texts;
  int fills = 0;
  int requests = 0;
  std::vector<std::string> clicks;
};

class CustomListUITest : public StageFixture {};

TEST_F(CustomListUITest, LoadsAFewPicturesAtATime) {
  auto& list = Open<TestList>(ItemList::kMostDownloads + 2);
  const auto count_asked = [&] {
    int count = 0;
    // Takes the counts and sets them back to zero, so each call tells what was asked since the one
    // before.
    for (TestItem& item : list.items()) count += std::exchange(item.asked, 0);
    return count;
  };
  // Drops what was asked while the list opened.
  count_asked();
  for (TestItem& item : list.items()) item.is_loading = true;
  list.SendEvent(UIEventId::kImageDownloaded);
  EXPECT_EQ(count_asked(), ItemList::kMostDownloads);
  list.items()[0].is_loading = false;
  list.SendEvent(UIEventId::kImageDownloaded);
  // The first item is asked but no longer loads, so it takes no place and the list goes on to one
  // item more.
  EXPECT_EQ(count_asked(), ItemList::kMostDownloads + 1);
}

TEST_F(CustomListUITest, APressCountsForWhatStoodThereWhateverHasMovedIt) {
  auto& list = Open<TestList>(4);
  stage_.Wait(1);
  list.items()[0].text = "一<br>二<br>三<br>四<br>五";
  // Only places the items, without a refresh, so the protection can't hang on RefreshItems alone.
  list.PlaceItems();
  Do("click=300,164");
  EXPECT_THAT(list.clicks, ElementsAre("1"));
  stage_.Wait(1);
  Do("click=300,164");
  EXPECT_THAT(list.clicks, ElementsAre("1", "0"));
}

TEST_F(CustomListUITest, StaysAsItIsUnderTheFinger) {
  auto& list = Open<TestList>(4);
  const int fills = list.fills;
  Do("press=300,60");
  list.RefreshItems();
  Do("wait=0.1");
  // The refresh is put off while the finger is down. It comes after the release, once the click
  // has reached item 0.
  EXPECT_EQ(list.fills, fills);
  Do("release");
  EXPECT_THAT(list.clicks, ElementsAre("0"));
  EXPECT_EQ(list.fills, fills + 1);
}

TEST_F(CustomListUITest, AsksForMoreAtItsEnd) {
  auto& list = Open<TestList>(20);
  Do("hover=300,500");
  Do("wheel=-2");
  EXPECT_EQ(list.requests, 0);
  Do("wheel=-100");
  Do("wait=1");
  Do("wheel=-1");
  Do("wheel=-1");
  // At the end further turns of the wheel must not ask again. The refresh below stands for the
  // answer and allows a second request.
  EXPECT_EQ(list.requests, 1) << "it waits for the answer";
  list.RefreshItems();
  Do("drag=0,-400");
  EXPECT_EQ(list.requests, 2);
}

TEST_F(CustomListUITest, ItemsGrowWithTheirTexts) {
  auto& list = Open<TestList>(2);
  const int height = list.items()[0].height;
  list.texts = {"一二三四五六七八九十一二三四五六七八九十一二三四五六七八九十", "一"};
  list.LayoutItems();
  EXPECT_GT(list.items()[0].height, height + 20);
  EXPECT_EQ(list.items()[1].height, height);
  EXPECT_EQ(list.items()[1].y, list.items()[0].height);
  // Measures how far a control's lower edge is above that of its item.
  const auto gap = [&](TestItem& item, const char* below) {
    return list.list().GetPlace(item).bottom -
           list.list().GetPlace(item, *list.project().Find(below)).bottom;
  };
  // The label keeps its distance and so has grown with the item, while the picture's distance is
  // larger and so it has not kept up.
  EXPECT_EQ(gap(list.items()[0], "LeftLabel"), gap(list.items()[1], "LeftLabel"));
  EXPECT_GT(gap(list.items()[0], "ImagePanel"), gap(list.items()[1], "ImagePanel"));
}

TEST_F(CustomListUITest, KeysPassNothingUnseen) {
  auto& list = Open<TestList>(9);
  std::string long_text;
  for (int i = 0; i < 1500; ++i) long_text += "字";
  list.texts = {"一", "一", long_text, "一", "一", long_text, long_text, "一", "一"};
  list.RefreshItems();
  const auto& bar = *list.project().Find<KW_Scrollbar>("ScrollBar");
  // Makes sure that the text is long enough to matter: an item above two pages can't be passed in
  // one step without skipping some of it.
  ASSERT_GT(list.items()[2].height, 2 * bar.page_size());
  // The order counts, as each key starts at the end where the one before has stopped.
  for (const auto& [key, end] :
       {std::pair("down", bar.max()), {"up", 0}, {"page_down", bar.max()}, {"page_up", 0}}) {
    // The limit ends the loop if a key stops moving the list, and the check below then reports it.
    for (int presses = 0; bar.value() != end && presses < 200; ++presses) {
      const int before = bar.value();
      Do(std::string("key=") + key);
      EXPECT_LE(std::abs(bar.value() - before), bar.page_size()) << key;
    }
    EXPECT_EQ(bar.value(), end) << key;
  }
}

TEST_F(CustomListUITest, TilesStandInColumns) {
  auto& list = Open<TestList>(7);
  KW_Control& tile = *list.project().Find("ItemPanel");
  tile.SetBounds(Rect::At(20, 20, 180, 100));
  list.list().SetColumns(3);
  list.LayoutItems();
  // Item 6 of three columns is the first in the third line: 20 + 2 * 130 = 280 from the top, a
  // line being 100 high with a gap of 30.
  const Rect last = list.list().GetPlace(list.items()[6]);
  EXPECT_EQ(last, Rect::At(20, 20 + 2 * (100 + 30), 180, 100));
  EXPECT_EQ(list.list().GetPlace(list.items()[2]).right, 620);
  // The second line begins at 150, and 600 is in the third column, so the click meets item 1 * 3 +
  // 2 = 5.
  Do("click=600,150");
  EXPECT_THAT(list.clicks, ElementsAre("5"));
}

TEST_F(CustomListUITest, PullsItemsAsideToReachTheirButtons) {
  // Created and opened in two steps, because BindControls looks at swipes and would miss it if it
  // were set later.
  auto& list = stage_.manager().Create<TestList>(4);
  list.swipes = true;
  ASSERT_TRUE(list.Open());
  list.project().Find("DeleteButton")->SetWidth(100);
  const auto pull = [&](int row, int distance) {
    Do("hover=300," + std::to_string(60 + 104 * row));
    // The 8 pixels downwards make the pull slightly slanted, as a hand would, and it must still
    // count as sideways.
    Do("drag=" + std::to_string(distance) + ",8");
    Do("wait=0.5");
  };
  pull(1, -40);
  EXPECT_EQ(list.items()[1].x, 0) << "not far enough";
  pull(1, -80);
  // The item comes to rest at the width of its button, 100, though it was pulled by just 80. A
  // pull of 40 springs back.
  EXPECT_EQ(list.items()[1].x, -100);
  Do("click=590,164");
  EXPECT_THAT(std::exchange(list.clicks, {}), ElementsAre("1 hide"));

  pull(1, -80);
  pull(2, -80);
  EXPECT_EQ(list.items()[1].x, 0) << "only one stands open";
  Do("click=100,268");
  EXPECT_THAT(list.clicks, IsEmpty()) << "the tap closes it";
  Do("wait=0.5");
  EXPECT_EQ(list.items()[2].x, 0);
}

}  // namespace
}  // namespace quorli
