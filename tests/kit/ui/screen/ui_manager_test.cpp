/*
 * Tests the manager that owns the screens, passes events to them, updates them each frame and
 * saves and loads them. Events are either sent at once or posted, from any thread, to be delivered
 * in Update, and closed screens are deleted there too, so a test calls Update to see either
 * happen. The screens are test ones that write to a shared log and call hooks such as on_event,
 * through which the tests watch the order of things or interfere in the middle of it. Groups,
 * files and child screens follow at the end.
 */
#include "kit/ui/screen/ui_manager.h"

#include <array>
#include <random>
#include <thread>

#include "kit/base/files/file_system.h"
#include "kit/base/tasks/main_thread.h"
#include "kit/ui/screen/ui_description.h"
#include "tests/kit/ui/screen_test.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr UIEventId kEvent = UIEventId::kBackRequested;

class UIManagerTest : public ScreenTest {
 protected:
  // Writes down who is asked; the last one in the list handles the event.
  void AskAll(const std::vector<TestScreen*>& screens) {
    for (TestScreen* screen : screens) {
      // Whether the screen handles the event is worked out now and copied, since the list may be
      // gone when the event comes.
      screen->on_event = [this, screen, handles = screen == screens.back()](const UIEvent&) {
        log_.push_back(screen->name());
        return handles;
      };
    }
  }
};

// --- Events ---

TEST_F(UIManagerTest, AnEventGoesFromTheTargetToTheActiveScreenToAllOthers) {
  TestScreen& a = Open("a");
  TestScreen& b = Open("b");
  TestScreen& active = Open("active");
  TestScreen& target = Open("target");
  TestScreen& last = Open("last");
  active.SetActive(true);
  AskAll({&a, &b, &active, &target, &last});
  // Drops what opening and activating have written, so that the log holds just the events.
  TakeLog();

  EXPECT_FALSE(manager_.TakeHandled());
  EXPECT_TRUE(target.SendEvent(kEvent));
  // The target and the active screen are asked first and then not again; the others follow in the
  // order in which they were opened.
  EXPECT_THAT(TakeLog(), ElementsAre("target", "active", "a", "b", "last"));
  // Asking also resets the answer, so the second call is false.
  EXPECT_TRUE(manager_.TakeHandled());
  EXPECT_FALSE(manager_.TakeHandled());

  EXPECT_TRUE(active.SendEvent(kEvent));
  EXPECT_THAT(TakeLog(), ElementsAre("active", "a", "b", "target", "last"));
  // Now a handles the event without writing to the log, so only the active screen before it shows,
  // and nobody after it is asked.
  a.on_event = [](const UIEvent&) { return true; };
  EXPECT_TRUE(manager_.SendEvent({.id = kEvent}));
  EXPECT_THAT(TakeLog(), ElementsAre("active"));
  a.on_event = last.on_event = nullptr;
  EXPECT_FALSE(manager_.SendEvent({.id = kEvent}));
}

TEST_F(UIManagerTest, PostedEventsWaitForTheNextFrameAndOwnWhatTheyCarry) {
  TestScreen& screen = Open("page");
  auto record = std::make_shared<std::string>("text");
  screen.on_event = [&](const UIEvent& event) {
    log_.push_back(**event.Data<std::shared_ptr<std::string>>() + std::to_string(event.value));
    EXPECT_EQ(event.Data<int>(), nullptr);
    // Posts again while an event is being delivered. The new one waits for the next Update, so a
    // handler that keeps posting can't hold up a frame.
    if (event.value < 2) manager_.PostEvent(kEvent, event.value + 1, event.data);
    return true;
  };
  manager_.PostEvent(kEvent, 1, record);
  // The queue has a share of its own in the record, and lets go of it after the last delivery.
  EXPECT_EQ(record.use_count(), 2);
  EXPECT_THAT(TakeLog(), IsEmpty());
  manager_.Update(0);
  EXPECT_THAT(TakeLog(), ElementsAre("text1"));
  manager_.Update(0);
  EXPECT_THAT(TakeLog(), ElementsAre("text2"));
  EXPECT_EQ(record.use_count(), 1);
}

TEST_F(UIManagerTest, AnEventForAClosedScreenReachesNobody) {
  TestScreen& other = Open("other");
  TestScreen& screen = Open("page");
  AskAll({&other, &screen});
  const UIRef reference(&screen);
  // The three posts catch the screen at different times: still open, closed but not yet deleted,
  // and deleted by the Update before. None of them may fall back to being offered to the other
  // screen.
  manager_.PostEvent(kEvent, 0, {}, &screen);
  screen.Close();
  // A reference to a closed screen is still set but yields null, which is how it differs from one
  // that never had a target.
  EXPECT_TRUE(reference.IsSet());
  EXPECT_EQ(reference.get(), nullptr);
  manager_.PostEvent(kEvent, 0, {}, reference);
  TakeLog();
  manager_.Update(0);
  manager_.PostEvent(kEvent, 0, {}, reference);
  manager_.Update(0);
  EXPECT_THAT(TakeLog(), IsEmpty());
}

TEST_F(UIManagerTest, DeliversAllThatManyThreadsPostInTheirOrder) {
  constexpr int kThreads = 4, kEvents = 25000;
  std::atomic<int> woken = 0;
  SetMainThreadWakeUp([&woken] { ++woken; });
  TestScreen& screen = Open("page");
  std::array<int, kThreads> next{};
  int delivered = 0;
  screen.on_event = [&](const UIEvent& event) {
    // The event's value names the thread and its data the position within that thread. Events of
    // different threads may mix, but those of one have to arrive in order.
    EXPECT_EQ(*event.Data<int>(), next[event.value]++);
    ++delivered;
    return true;
  };
  {
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < kThreads; ++thread) {
      // The reference is made here, on the main thread, and copied into each thread, so the
      // threads don't touch the screen itself.
      threads.emplace_back([this, thread, target = UIRef(&screen)] {
        for (int i = 0; i < kEvents; ++i) manager_.PostEvent(kEvent, thread, i, target);
      });
    }
    while (delivered < kThreads * kEvents) manager_.Update(0);
  }
  // The threads have been joined at the end of the block above, so none can still call the
  // function, which refers to the local woken.
  SetMainThreadWakeUp(nullptr);
  EXPECT_THAT(next, testing::Each(kEvents));
  EXPECT_GT(woken, 0);
}

// --- Frame ---

TEST_F(UIManagerTest, UpdatesVisibleScreens) {
  TestScreen& screen = Open("page");
  std::vector<float> times;
  screen.on_update = [&](float seconds) { times.push_back(seconds); };
  TestScreen* opened = nullptr;
  screen.on_event = [&](const UIEvent&) {
    opened = &Open("opened");
    // The copied hook writes to the same list, so the times of both screens end up in times.
    opened->on_update = screen.on_update;
    opened->SetVisible(true);
    return true;
  };
  manager_.Update(1);
  EXPECT_THAT(times, IsEmpty());
  screen.SetVisible(true);
  manager_.Update(1);
  manager_.Update(2);
  // The first frame of a visible screen counts as 0 seconds although 1 was passed, so that time
  // spent hidden doesn't make it jump.
  EXPECT_THAT(std::exchange(times, {}), ElementsAre(0, 2));

  manager_.PostEvent(kEvent);
  manager_.Update(3);
  EXPECT_THAT(std::exchange(times, {}), ElementsAre(3))
      << "the new screen begins in the next frame";
  manager_.Update(4);
  // The older screen gets the full 4 seconds, and the new one begins with 0.
  EXPECT_THAT(times, ElementsAre(4, 0));
}

// Notes its name when it is destroyed. The list belongs to the test and the manager outlives it,
// so such screens have to be deleted before the test ends.
class CountedScreen : public TestScreen {
 public:
  explicit CountedScreen(std::vector<std::string>* deleted, std::string name)
      : TestScreen(std::move(name)), deleted_(deleted) {}
  ~CountedScreen() override { deleted_->push_back(name()); }

 private:
  std::vector<std::string>* deleted_;
};

TEST_F(UIManagerTest, DeletesClosedScreensAfterTheFrame) {
  std::vector<std::string> deleted;
  auto& parent = manager_.Create<CountedScreen>(&deleted, "parent");
  auto& child = manager_.Create<CountedScreen>(&deleted, "child");
  parent.AddChild(child);
  parent.Close();
  // Closing twice must not delete twice. The child closes with its parent and loses it at once,
  // while both objects live on until Update.
  parent.Close();
  EXPECT_EQ(child.parent(), nullptr);
  EXPECT_THAT(deleted, IsEmpty());
  manager_.Update(0);
  EXPECT_THAT(deleted, ElementsAre("child", "parent"));
}

// Screens that do something at random to one of them whenever they are told anything.
TEST_F(UIManagerTest, SurvivesScreensThatActInTheMiddleOfEverything) {
  const std::string layout = WriteLayout("layout", {{"Ok", {0, 0, 9, 9}}, {"Focus", {0, 0, 9, 9}}});
  // A fixed seed makes the choices the same in each run, so a failure can be repeated.
  std::minstd_rand random(7);
  // Gives 0 up to count - 1, so count must not be 0.
  const auto pick = [&](size_t count) { return static_cast<int>(random() % count); };
  std::vector<UIRef> screens;
  int depth = 0;
  int closed = 0;
  const std::function<void()> act = [&] {
    // Acts in one of three cases. Since an action may tell screens something and so lead back
    // here, the depth limit keeps the nesting from going on without end.
    if (depth > 5 || pick(3) > 0) return;
    ++depth;
    // Copies of the references: the screens behind them may be closed by nested actions, and one
    // that is gone yields null and is skipped.
    const UIRef one = screens[pick(screens.size())];
    const UIRef other = screens[pick(screens.size())];
    if (one) {
      switch (pick(12)) {
        case 0:
          ++closed;
          one->Close();
          break;
        case 1:
        case 2:
          one->SetVisible(pick(2));
          break;
        case 3:
          one->SetActive(pick(2));
          break;
        case 4:
          one->ShowModal();
          break;
        case 5:
          // Two screens of the same tree are not joined, as that could make a screen its own
          // ancestor. A closing one is not given children either.
          if (other && &one->GetRootScreen() != &other->GetRootScreen() && !other->IsClosing()) {
            other->AddChild(*one.get());
          }
          break;
        case 6:
          one->BringToFront(other.get());
          break;
        case 7:
          one->SetFlag(pick(16), pick(2));
          break;
        case 8:
          if (one->IsOpen()) Click(*one.get(), "Ok");
          break;
        case 9:
          one->ShowMessageBox({"", std::to_string(pick(4))});
          break;
        case 10:
          one->SendEvent(kEvent);
          break;
        default:
          // The post may reach its target only after that has closed, which the manager has to
          // cope with.
          manager_.PostEvent(kEvent, 0, {}, one);
      }
    }
    --depth;
  };
  const auto open = [&] {
    auto& screen = manager_.Create<TestScreen>();
    screen.on_log = [&](const std::string&) { act(); };
    screen.on_update = [&](float) { act(); };
    screen.on_event = [&](const UIEvent&) {
      act();
      return pick(4) == 0;
    };
    screen.create_message_box = [&] {
      auto& box = manager_.Create<TestMessageBox>();
      box.LoadProject(layout);
      return &box;
    };
    ASSERT_TRUE(screen.LoadProject(layout));
    // Comes before SetActive, which may lead into act, where a screen is picked from this list.
    screens.emplace_back(&screen);
    screen.SetActive(true);
  };

  for (int i = 0; i < 20; ++i) open();
  for (int frame = 0; frame < 3000; ++frame) {
    manager_.PostEvent(kEvent);
    manager_.MouseDown(MouseButton::kLeft, 5, 5);
    manager_.desktop().MouseUp(MouseButton::kLeft, 5, 5);
    manager_.Update(0.01f);
    // Only deleted screens go, and new ones then fill the list up to 20 again, so that there is
    // always something to act on.
    std::erase_if(screens, [](const UIRef& screen) { return !screen; });
    while (screens.size() < 20) open();
    // Whatever has happened, two things hold after a frame: the manager lists open screens only,
    // and a screen's controls are on the desktop exactly while it is visible.
    for (const UI* screen : manager_.screens()) {
      ASSERT_TRUE(screen->IsOpen());
      const KW_Control& control = screen->project().objects()[0]->control();
      ASSERT_EQ(control.desktop() != nullptr, screen->IsVisible());
    }
    ASSERT_TRUE(!manager_.active() || manager_.active()->IsOpen());
  }
  // Shows that the run has really closed many screens, without which the checks above would say
  // little.
  EXPECT_GT(closed, 100);
  while (!manager_.screens().empty()) manager_.screens().back()->Close();
}

TEST_F(UIManagerTest, APressActivatesTheDialogThatItHits) {
  TestScreen& page = Open("page");
  TestScreen& dialog = Open("dialog", {{"Ok", {0, 0, 50, 50}}});
  dialog.SetVisible(true);
  page.SetActive(true);
  // Puts the dialog in front, so that a press at 20, 20 hits it, while 80, 80 lies outside its
  // button and hits the page.
  page.SendToBack();
  const auto press = [this](int x, int y) {
    manager_.MouseDown(MouseButton::kLeft, x, y);
    // Lets go without a click, so that just the press itself is tested.
    manager_.desktop().CancelPress();
  };
  press(20, 20);
  EXPECT_TRUE(dialog.IsActive());
  press(80, 80);
  EXPECT_TRUE(dialog.IsActive()) << "the page has no dialog buttons";
  // A double click activates the page even though a single press didn't.
  manager_.DoubleClick(MouseButton::kLeft, 80, 80);
  EXPECT_TRUE(page.IsActive());
  dialog.SetEnabled(false);
  press(20, 20);
  EXPECT_TRUE(page.IsActive());
}

// --- Groups and files ---

TEST_F(UIManagerTest, GroupsShowAndHideTheirMembers) {
  TestScreen& a = Open("a");
  TestScreen& b = Open("b");
  const auto shown = [&] { return std::vector{a.IsVisible(), b.IsVisible()}; };
  UIGroup& together = manager_.AddGroup(
      std::make_unique<UIGroup>("pair", UIGroup::kShowTogether | UIGroup::kHideTogether));
  together.Add(a);
  together.Add(b);
  b.SetVisible(true);
  EXPECT_THAT(shown(), ElementsAre(true, true));
  a.SetVisible(false);
  EXPECT_THAT(shown(), ElementsAre(false, false));
  // Without this behaviour, hiding one member leaves the other visible; showing still works on
  // both.
  together.SetBehavior(UIGroup::kHideTogether, false);
  a.SetVisible(true);
  a.SetVisible(false);
  EXPECT_THAT(shown(), ElementsAre(false, true));
  together.SetBehavior(UIGroup::kHideTogether, true);
  a.SetVisible(true);
  b.SetVisible(false);
  EXPECT_THAT(shown(), ElementsAre(false, false));
  EXPECT_EQ(manager_.FindGroup("pair"), &together);
  // Takes the first group away, so that its rules don't mix with those of the next one. It must
  // not be used after this.
  EXPECT_NE(manager_.RemoveGroup(together), nullptr);

  UIGroup& exclusive = manager_.AddGroup(std::make_unique<UIGroup>("one", UIGroup::kExclusive));
  exclusive.Add(a);
  exclusive.Add(b);
  a.SetVisible(true);
  b.SetVisible(true);
  EXPECT_THAT(shown(), ElementsAre(false, true));
  // The visible member may refuse to give way; then the one that asked to be shown stays hidden.
  b.refuses_replacement = true;
  a.SetVisible(true);
  EXPECT_THAT(shown(), ElementsAre(false, true));
  b.Close();
  // A closed screen leaves its groups at once, without waiting for Update.
  EXPECT_THAT(exclusive.GetMembers(), ElementsAre(&a));
}

TEST_F(UIManagerTest, ScreensAndGroupsAreMadeAgainFromAFile) {
  TestScreen& page = Open("page", {{"Panel", {0, 0, 300, 300}}, {"Ok", {0, 0, 30, 30}}});
  page.AddChild(Open("child"));
  page.SetPosition(50, 60);
  page.SetEnabled(false);
  manager_.AddGroup(std::make_unique<UIGroup>("group", UIGroup::kExclusive)).Add(page);
  const std::string file = folder_ / "screens.xml";
  ASSERT_TRUE(manager_.SaveFile(file));

  // The file names the class of each screen, so the class has to be registered before loading can
  // create them.
  manager_.RegisterUIClass<TestScreen>("TestScreen");
  ASSERT_TRUE(manager_.LoadFile(file));
  // Loading closes the screens that were there, and this frame deletes them. The reference page is
  // not valid any more, and two new screens are left.
  manager_.Update(0);
  ASSERT_EQ(manager_.screens().size(), 2u);
  UI* again = manager_.FindUI("page");
  ASSERT_NE(again, nullptr);
  EXPECT_EQ(again->GetPosition(), (Point{50, 60}));
  // Position and layout add up: the panel's 0 to 300 is moved by 50 across and 60 down.
  EXPECT_EQ(ControlOf(*again, "Panel").bounds(), (Rect{50, 60, 350, 360}));
  EXPECT_FALSE(again->IsEnabled());
  EXPECT_NE(again->FindChild("child"), nullptr);
  EXPECT_TRUE(again->HasDialogButtons());
  ASSERT_EQ(manager_.groups().size(), 1u);
  EXPECT_THAT(manager_.FindGroup("group")->GetMembers(), ElementsAre(again));
  EXPECT_EQ(manager_.CreateUIByClassName("Unknown"), nullptr);
  EXPECT_FALSE(manager_.LoadFile(folder_ / "missing"));
}

TEST_F(UIManagerTest, AListOfScreensIsAFileWithoutGroups) {
  manager_.RegisterUIClass<TestScreen>("TestScreen");
  std::vector<UI*> list = {&Open("shown"), &Open("hidden")};
  list[0]->SetVisible(true);
  const std::string file = folder_ / "list.xml";
  ASSERT_TRUE(SaveUIListFile(list, file));
  EXPECT_THAT(ReadWholeFile(file).value(), testing::HasSubstr("AnchorPoint"));

  // A file that can't be read leaves both the list and its screens as they were.
  EXPECT_FALSE(LoadUIListFile(folder_ / "missing", manager_, &list));
  EXPECT_TRUE(list[0]->IsOpen());
  // On success the list holds the new screens in place of the old ones, which are closed.
  ASSERT_TRUE(LoadUIListFile(file, manager_, &list));
  manager_.Update(0);
  ASSERT_EQ(manager_.screens().size(), 2u);
  EXPECT_TRUE(list[0]->IsVisible());
  EXPECT_FALSE(list[1]->IsVisible());
  // The screen is visible already, and showing it again must not put it on the stack a second
  // time.
  list[0]->SetVisible(true);
  EXPECT_THAT(Stack(), ElementsAre("shown"));

  // The manager's own format needs the groups, so it doesn't accept a plain list.
  EXPECT_FALSE(manager_.LoadFile(file));
}

TEST_F(UIManagerTest, ChildrenAreFoundShownAndRemoved) {
  TestScreen& page = Open("page");
  TestScreen& child = OpenDialog("child", page);
  TestScreen& grandchild = OpenDialog("grandchild", child);
  EXPECT_EQ(page.FindChildDeep("grandchild"), &grandchild);
  // Only a direct child can be shown this way, although FindChildDeep looks through all levels.
  // The same goes for RemoveChild below.
  EXPECT_FALSE(page.ShowChildModal("grandchild"));
  EXPECT_TRUE(child.ShowChildModal("grandchild"));
  EXPECT_TRUE(grandchild.IsVisible());
  grandchild.SetVisible(false);

  EXPECT_FALSE(page.RemoveChild(grandchild));
  // Takes the grandchild along. Once removed, the child no longer closes with the page, so it can
  // still be saved after that.
  EXPECT_TRUE(page.RemoveChild(child));
  EXPECT_EQ(page.FindChildDeep("grandchild"), nullptr);
  page.Close();
  ASSERT_TRUE(child.SaveProject(folder_ / "copy.xml"));
  TestScreen& copy = manager_.Create<TestScreen>("copy");
  ASSERT_TRUE(copy.LoadProject(folder_ / "copy.xml"));
  EXPECT_EQ(ControlOf(copy, "Close").bounds(), ControlOf(child, "Close").bounds());
}

}  // namespace
}  // namespace quorli
