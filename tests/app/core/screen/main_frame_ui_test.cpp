/*
 * Runs the main frame on a stage with a scripted server and checks how it shows its pages, lends
 * out its bars and ends a session. The constructor hands the frame routes that create six pages
 * and write the frame's requests into fixture members, then signs in and enters. The tests click
 * on the frame or call it, and compare those members and the pages with what they expect. Posted
 * events take effect while the stage runs, so checks on their outcome follow a Wait.
 */
#include "app/core/screen/main_frame_ui.h"

#include "app/backend/records/channel.h"
#include "app/core/list/custom_option_list_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "tests/app/core/screen_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;

class FramePageUI : public TestPage {
 public:
  using TestPage::TestPage;
  bool OnEvent(const UIEvent& event) override {
    // True tells the frame that the page has dealt with the tab click itself, and the frame then
    // stays on the page it shows.
    return event.id == UIEventId::kPageSelecting ? scrolls_to_top : TestPage::OnEvent(event);
  }
  void OnResize(int width, int height) override {
    TestPage::OnResize(width, height);
    // Notes the room at the moment the resize arrives, so a frame that laid itself out after its
    // pages would leave an outdated value here.
    room = MainFrameUI::GetPageRect();
  }
  bool scrolls_to_top = false;
  Rect room;
};

class MainFrameTest : public ScreenTest {
 protected:
  MainFrameTest() {
    // The routes have to be in place before Enter, which relies on make_pages for the pages.
    MainFrameUI::SetRoutes({
        .make_pages =
            [this](UIManager& manager) {
              for (int i = 0; i < 6; ++i) {
                pages_.push_back(&manager.Create<FramePageUI>());
                // Opened without activation, because the frame decides which page becomes active.
                EXPECT_TRUE(pages_.back()->Open(/*activate=*/false));
              }
              return std::vector<CustomUI*>(pages_.begin(), pages_.end());
            },
        .make_menu = [](CustomUI& owner) -> PopupMenuUI& { return MakeChild<PopupMenuUI>(owner); },
        .choose_rooms = [this](CustomUI&, const RefPtr<Channel>& channel) { rooms_of_ = channel; },
        .forget_user = [this](SessionEnd end) { ends_.push_back(end); },
        .open_sign_in = [this](bool show_register) { sign_ins_.push_back(show_register); },
    });
    SignIn();
    MainFrameUI::Enter();
    stage_.Wait(0.1f);
  }

  // The end of the session, as screens and answers tell it.
  void EndSession(SessionEnd end) {
    // The event is queued, so two calls in a row are both pending when the stage runs next.
    stage_.manager().PostEvent(UIEventId::kSessionEnded, static_cast<int64_t>(end));
  }

  // The index matches the digit in the tab's name: TabButton2 shows pages_[2].
  std::vector<FramePageUI*> pages_;
  RefPtr<Channel> rooms_of_;
  std::vector<SessionEnd> ends_;
  std::vector<bool> sign_ins_;
};

TEST_F(MainFrameTest, ATabShowsItsPageInPlaceOfAllThatWasOpened) {
  EXPECT_TRUE(pages_[0]->IsActive());
  auto& detail = MakeChild<TestPage>(*pages_[0]);
  pages_[0]->SlideOutTo(detail);
  stage_.Wait(1);
  // Asserted, so that the check after the click can't pass on a detail page that was not shown in
  // the first place.
  ASSERT_TRUE(detail.IsVisible());

  Do("click=TabButton2");
  EXPECT_FALSE(detail.IsVisible());
  EXPECT_TRUE(pages_[2]->IsActive());
  EXPECT_FALSE(pages_[0]->IsVisible());

  pages_[1]->scrolls_to_top = true;
  Do("click=TabButton1");
  EXPECT_TRUE(pages_[2]->IsVisible());
}

TEST_F(MainFrameTest, APageThatIsChosenAgainKeepsItsPanelsAndLosesItsDialogs) {
  auto& panel = MakeChild<TestPage>(*pages_[0]);
  auto& dialog = MakeChild<TestPage>(*pages_[0]);
  panel.SetVisible(true);
  dialog.ShowModal();
  // Home is already the page shown, so this closes the modal child and spares the panel. Going to
  // another page hides the panel too.
  MainFrameUI::ShowPage(FramePage::kHome);
  EXPECT_TRUE(panel.IsVisible());
  EXPECT_FALSE(dialog.IsVisible());
  MainFrameUI::ShowPage(FramePage::kChats);
  EXPECT_FALSE(panel.IsVisible());
}

TEST_F(MainFrameTest, ChatsShowTheRoomsOfAChannelUntilTheTabIsClicked) {
  const auto channel = MakeRef<Channel>();
  MainFrameUI::ShowChannelRooms(channel);
  EXPECT_EQ(rooms_of_, channel);
  EXPECT_TRUE(pages_[2]->IsActive());
  // The chats tab is already chosen here, and the click still has to call choose_rooms, this time
  // with null.
  Do("click=TabButton2");
  EXPECT_EQ(rooms_of_, nullptr);
}

TEST_F(MainFrameTest, TheTitleHasWhatTheButtonsLeave) {
  const auto bounds = [](const char* name) {
    return MainFrameUI::Get()->project().Find(name)->bounds();
  };
  MainFrameUI::ShowOptionButtons({OptionButton::kBack, OptionButton::kEdit, OptionButton::kAction});
  MainFrameUI::SetOptionCaption(OptionButton::kAction, "儲存");
  const int margin = bounds("OptionButton1").left;
  // The window is 640 wide: with a left margin of 10, say, the last button has to end at 630.
  // Buttons 4 and 6 must touch, without a gap for a button that was not asked for.
  EXPECT_EQ(bounds("OptionButton6").right, 640 - margin);
  EXPECT_EQ(bounds("OptionButton4").right, bounds("OptionButton6").left);
  EXPECT_EQ(bounds("TitleLabel").right, bounds("OptionButton4").left);
  EXPECT_GT(bounds("TitleLabel").left, bounds("OptionButton1").right);

  MainFrameUI::ShowOptionButtons({});
  // A hidden button still has bounds, so the title can be shown to reach into the place of button
  // 1.
  EXPECT_LT(bounds("TitleLabel").left, bounds("OptionButton1").right);
  EXPECT_FALSE(MainFrameUI::Get()->project().Find("OptionButton6")->visible());
}

TEST_F(MainFrameTest, PagesFindTheirRoomInAWindowOfAnySize) {
  // A tall window, a wide one and the usual one. The last returns to the starting size, so each
  // step is a real change.
  for (const Size window : {Size{540, 1300}, {900, 960}, {640, 960}}) {
    stage_.manager().Resize(window.width, window.height);
    EXPECT_EQ(pages_[0]->room, MainFrameUI::GetPageRect()) << window.width;
  }
}

class BarPageUI final : public TestPage {
 public:
  std::optional<PageBars> GetBars() override {
    return PageBars{"找人", {{OptionButton::kEdit, [this] { ++edits; }}}};
  }
  void GoBack() override { SetVisible(false); }
  // Starts at the top of the page area, which leaves the frame's bars uncovered and clickable.
  Point GetDefaultPosition() const override { return {0, MainFrameUI::GetPageRect().top}; }
  int edits = 0;
};

TEST_F(MainFrameTest, TheBarsBelongToTheDialogThatHasFilledThem) {
  auto& picker = MakeChild<BarPageUI>(*pages_[0]);
  pages_[0]->ShowDialog(picker);
  Do("click=OptionButton4");
  stage_.Wait(0.1f);
  EXPECT_EQ(picker.edits, 1);

  bool is_confirmed = false;
  picker.Confirm("?", [&] { is_confirmed = true; });
  // The question blocks the frame while it is open. Once it is answered, the back button still has
  // to reach the picker's GoBack, so the picker must have kept the bars.
  EXPECT_FALSE(MainFrameUI::Get()->IsEnabled());
  Do("click=YesButton");
  EXPECT_TRUE(is_confirmed);

  Do("click=OptionButton1");
  stage_.Wait(0.1f);
  EXPECT_FALSE(picker.IsVisible());
}

TEST_F(MainFrameTest, SigningOutLeadsToOneSignIn) {
  // Both events are queued before the stage runs. The first takes the frame down and asks for
  // registration, hence true; the second must not add an entry to either list.
  EndSession(SessionEnd::kToRegister);
  EndSession(SessionEnd::kByUser);
  stage_.Wait(0.1f);
  EXPECT_THAT(ends_, ElementsAre(SessionEnd::kToRegister));
  EXPECT_THAT(sign_ins_, ElementsAre(true));
  EXPECT_EQ(MainFrameUI::Get(), nullptr);
  EXPECT_FALSE(store_.IsSignedIn());
}

TEST_F(MainFrameTest, TheServerEndsTheSessionWithAWord) {
  // Two calls fail with the same state, yet sign-in waits until the message is confirmed and then
  // opens once.
  Answer("getChatSessionList", R"("state":2)");
  Answer("getScheduleList", R"("state":2)");
  ASSERT_TRUE(MainFrameUI::Get());
  EXPECT_THAT(sign_ins_, ElementsAre());
  Do("click=OkButton");
  EXPECT_THAT(sign_ins_, ElementsAre(false));
}

}  // namespace
}  // namespace quorli
