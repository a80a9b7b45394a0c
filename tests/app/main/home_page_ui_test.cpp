/*
 * Runs the home page, its menu and the end of a session against a scripted server. Most tests
 * enter the main frame, answer or fail the calls it makes, and then look at titles or at whether a
 * control is visible. Where entries of a menu are tested, they open no real screen but write into
 * opened_ which page they were called from. The last tests check what is kept and what is dropped
 * between two users, and that the wallpapers have their pictures.
 */
#include "app/screens/home/home_page_ui.h"

#include <utility>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/outbox.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/home/main_menu_ui.h"
#include "app/screens/screen_routes.h"
#include "kit/graphics/presets/wallpaper_preset.h"
#include "platform/fb_friend_fetcher.h"
#include "tests/app/core/screen_fixture.h"
#include "texts/home.h"
#include "tools/viewer/sample_audio_rooms.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// Where the user has signed in before.
class KnownProvider final : public FBFriendFetcher {
 public:
  // Only Logout leaves a trace; the rest does nothing, or gives a fixed token as if somebody were
  // signed in.
  explicit KnownProvider(SocialProvider provider) : FBFriendFetcher(std::move(provider)) {}
  void Login() override {}
  void Logout() override { knows_user = false; }
  void FetchProfile() override {}
  void FetchFriends() override {}
  void PostFeed() override {}
  std::optional<std::string> GetAccessToken() const override { return "token"; }

  // It is static because the installed function gives the object away, and the test has no pointer
  // to ask.
  static inline bool knows_user = true;
};

class HomePageTest : public ScreenTest {
 protected:
  HomePageTest() {
    LoadWallpaperPresets();
    MainFrameUI::SetRoutes(MakeScreenRoutes());
    SignIn();
    stage_.Wait(0.1f);
  }

  // The screen must have been made and must have the control, as neither is checked for null.
  static bool IsShown(const char* screen, const char* control) {
    return GetUIManager()->FindUI(screen)->project().Find(control)->visible();
  }

  std::vector<MenuEntry> MakeEntries() {
    // Each action keeps its caption by value, since it runs long after this function has returned.
    // It also holds the test itself, whose opened_ it fills.
    const auto open = [this](int32_t caption) {
      return [=, this](CustomUI& page) { opened_.push_back({page.name(), caption}); };
    };
    // The order counts: the second entry is the one behind EntryButton2, and the first is the one
    // that the menu test selects.
    return {{Text::SearchChannels, "entry_search", open(Text::SearchChannels)},
            {Text::Quizzes, "entry_quizzes", open(Text::Quizzes)}};
  }

  std::vector<std::pair<std::string, int32_t>> opened_;
};

TEST_F(HomePageTest, ATileLeadsToTheChannelsPageAndOnToItsRooms) {
  MainFrameUI::Enter();
  Answer("searchChannels", R"("channel_list":[
      {"channel_sn":"1000000011","name":"Island","wallpaper":0,"grant_status":1},
      {"channel_sn":"1000000012","name":"Books","grant_status":1,"review_status":1,
       "wallpaper":99}])");
  EXPECT_FALSE(IsShown("HomePageUI", "GreetingTitle"));
  Do("click=Books");
  stage_.Wait(1);
  Do("click=RoomsButton");
  stage_.Wait(1);
  EXPECT_THAT(MainFrameUI::GetTitle(), testing::StartsWith("Books"));
}

TEST_F(HomePageTest, APrivateRoomIsNamedByItsOtherEndAlsoAfterTheChannelWasHandedOver) {
  MainFrameUI::Enter();
  // Fetches the channel and its private room anew, with another owner of the channel or creator of
  // the room. The room's own name stays "Kai".
  const auto hear = [&](const std::string& owner, const std::string& creator) {
    searchChannels(store_, "", /*is_serial=*/false, /*has_joined=*/true);
    Answer("searchChannels", R"("channel_list":[{"id":"7","grant_status":1,"creator":"2",)"
                             R"("owner":{"uid":"2","name":")" +
                                 owner + R"("}}])");
    getChatSessionList(store_, nullptr);
    Answer("getChatSessionList",
           R"("session_list":[{"id":"20","channel_id":"7","type":1,"name":"Kai","creator":")" +
               creator + R"("}])");
  };
  hear("Kai", store_.GetUid());
  OpenChatRoom(store_.chat_sessions.FindById("20"));
  stage_.Wait(1);
  EXPECT_THAT(MainFrameUI::GetTitle(), testing::EndsWith("Kai"));
  // Now the channel belongs to Mei and the room was made by "3". A title taken from the owner
  // would end with "Mei".
  hear("Mei", "3");
  EXPECT_THAT(MainFrameUI::GetTitle(), testing::EndsWith("Kai"));
}

TEST_F(HomePageTest, GreetsWhoHasNoChannelButNotWithoutANetwork) {
  MainFrameUI::Enter();
  stage_.Wait(0.1f);
  // Until the server has answered, nobody knows whether the user has channels, so there is no
  // greeting yet.
  EXPECT_FALSE(IsShown("HomePageUI", "GreetingTitle"));
  Answer("searchChannels");
  EXPECT_TRUE(IsShown("HomePageUI", "GreetingTitle"));

  // Leaving the home tab and coming back makes it ask for the channels again, which gives the test
  // a call that can fail.
  Do("click=TabButton5");
  Do("click=TabButton0");
  server_.Fail("searchChannels");
  stage_.Wait(0.1f);
  EXPECT_FALSE(IsShown("HomePageUI", "GreetingTitle"));
  EXPECT_TRUE(IsShown("NoDataUI", "TitleLabel"));
}

TEST_F(HomePageTest, HasAButtonForEachScreenThatThereIs) {
  Open<HomePageUI>([this] { return MakeEntries(); });
  // There are two entries, so the third button has nothing to open and is hidden.
  EXPECT_FALSE(IsShown("HomePageUI", "EntryButton3"));
  Do("click=EntryButton2");
  EXPECT_THAT(opened_, ElementsAre(std::pair("HomePageUI", Text::Quizzes)));
}

TEST_F(HomePageTest, TheMenuClosesAndOpensAScreenFromTheSelectedPage) {
  MainFrameUI::Enter();
  Do("click=TabButton5");
  // The entries must be called with the page selected below the menu, so its name is noted before
  // the menu opens.
  const std::string page = MainFrameUI::GetSelectedPage().name();
  auto& menu = stage_.manager().Create<MainMenuUI>([this] { return MakeEntries(); });
  menu.Open(/*activate=*/false);
  // The same first entry is chosen by a click at its place and then by the keyboard alone.
  for (const std::string action : {"click=100,110", "key=tab"}) {
    // The menu has closed itself in the round before and has to be shown again.
    menu.ShowModal();
    stage_.Wait(0.5f);
    Do(action);
    if (action == "key=tab") Do("key=enter");
    EXPECT_FALSE(menu.IsVisible());
    // The exchange empties the list, so that the second round can't pass with the entry of the
    // first.
    EXPECT_THAT(std::exchange(opened_, {}), ElementsAre(std::pair(page, Text::SearchChannels)));
  }
}

TEST_F(HomePageTest, TheNextUserDoesntComeInWithTheFormerOnesAccount) {
  FBFriendFetcher::Install([](HTTPConnection&, SocialProvider provider) {
    return std::make_unique<KnownProvider>(std::move(provider));
  });
  // SetUp comes after Install, whose function makes the provider that is to be logged out.
  FBFriendFetcher::SetUp(server_, {{"facebook", "", ""}});
  SampleAudioRooms::Create();
  MainFrameUI::Enter();
  // The event is only posted here; it is handled while the stage runs.
  stage_.manager().PostEvent(UIEventId::kSessionEnded, static_cast<int64_t>(SessionEnd::kByUser));
  stage_.Wait(0.1f);
  EXPECT_FALSE(KnownProvider::knows_user);
  // What was installed isn't tied to this test, so it is removed at the end.
  RemoveServices();
}

TEST_F(HomePageTest, UnsentMessagesWaitForTheirUser) {
  SampleAudioRooms::Create();
  const OutboxAddress room{.channel_id = "7", .id = "70"};
  store_.outbox().Send(room, {{room.MakeRecord()}});
  // Ends the session, signs in with the given uid and returns how many messages then wait for the
  // room.
  const auto change_user = [&](const std::string& uid) {
    MainFrameUI::Enter();
    stage_.manager().PostEvent(UIEventId::kSessionEnded, static_cast<int64_t>(SessionEnd::kByUser));
    stage_.Wait(0.1f);
    store_.signIn(AuthType::kMember, "me@example.com", "secret12");
    server_.Answer("signIn", R"("uid":")" + uid + R"(","otp":"otp1","key":"key1")");
    return store_.outbox().GetMessages(room).size();
  };
  // The message is still there for the first uid after a new sign-in. The second user asks for the
  // same room and finds none, so messages belong to a user as well as to a room.
  EXPECT_EQ(change_user("1000000001"), 1u);
  EXPECT_EQ(change_user("1000000002"), 0u);
}

TEST_F(HomePageTest, EveryWallpaperHasItsPictures) {
  // Without this, an empty list would pass, as the loop would check nothing.
  EXPECT_GT(WallpaperPresets().Count(), 0u);
  for (const WallpaperPreset& wallpaper : WallpaperPresets().All()) {
    EXPECT_TRUE(wallpaper.GetImage().bitmap) << wallpaper.name;
    EXPECT_TRUE(wallpaper.GetThumbnail().bitmap) << wallpaper.name;
  }
}

}  // namespace
}  // namespace quorli
