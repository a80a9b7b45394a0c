#include "app/screens/profile/setting_ui.h"

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/core/screen/main_frame_ui.h"
#include "messenger/buddy_chat.h"
#include "tests/app/core/screen_fixture.h"
#include "tests/support/test_window.h"
#include "texts/profile.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Listener : public TestPage {
 public:
  bool OnEvent(const UIEvent& event) override {
    if (event.id == UIEventId::kSessionEnded) ends.push_back(static_cast<SessionEnd>(event.value));
    return false;
  }

  std::vector<SessionEnd> ends;
};

// Lets tests see the lines of any page.
struct Lines : SettingUI {
  static auto Get(const SettingUI& page) { return (page.*&Lines::items)(); }
  static Rect GetPlace(const SettingUI& page, const SettingItem& line) {
    const ItemList& (CustomListBase::* const list)() const = &Lines::list;
    return (page.*list)().GetPlace(line);
  }
};

class SettingTest : public ScreenTest {
 protected:
  SettingUI& OpenSettings() {
    SignIn();
    store_.appBuild();
    Answer("appBuild", R"("test_user_id":"1000000001")");
    return Open<SettingUI>();
  }

  SettingUI& GetShownPage() {
    for (UI* screen : stage_.manager().screens()) {
      auto* const page = dynamic_cast<SettingUI*>(screen);
      if (page && page->IsVisible()) return *page;
    }
    return settings_;
  }
  std::vector<std::string> GetCaptions() {
    std::vector<std::string> captions;
    for (const SettingItem& line : Lines::Get(GetShownPage())) captions.push_back(line.caption);
    return captions;
  }

  enum Side { kMiddle, kRight };
  void Tap(const std::string& caption, Side side = kMiddle) {
    const SettingUI& page = GetShownPage();
    for (const SettingItem& line : Lines::Get(page)) {
      if (line.caption != caption) continue;
      const Rect place = Lines::GetPlace(page, line);
      const int x = side == kRight ? place.right - 60 : (place.left + place.right) / 2;
      Do("click=" + std::to_string(x) + "," + std::to_string((place.top + place.bottom) / 2));
      return stage_.Wait(1);
    }
    ADD_FAILURE() << "no line " << caption;
  }

  Listener& listener_ = Open<Listener>();
  SettingUI& settings_ = OpenSettings();
};

TEST_F(SettingTest, RestartsTheProgramWithAnotherWindow) {
  TestWindow window;
  Tap(GetText(Text::WindowSize));
  Tap(GetText(Text::WindowHeight));
  const auto get_present = [&] {
    std::vector<std::string> captions;
    for (const SettingItem& line : Lines::Get(GetShownPage())) {
      if (line.is_present) captions.push_back(line.caption);
    }
    return captions;
  };
  EXPECT_THAT(get_present(), ElementsAre("80%"));
  window.height = 995;  // and the frame
  GetShownPage().RefreshItems();
  EXPECT_THAT(get_present(), ElementsAre("100%"));
  Tap("70%");
  Do("click=NoButton");
  stage_.Wait(1);
  Tap(GetText(Text::WindowShape));
  EXPECT_THAT(get_present(), ElementsAre("2:3"));
  Tap("9:16");
  Do("click=YesButton");
  EXPECT_THAT(window.orders, ElementsAre(0.7f, 9.0f / 16, TestWindow::kQuit));
}

TEST_F(SettingTest, TheVersionOffersAnUpdateThatIsKnown) {
  Tap(GetText(Text::Version));
  EXPECT_FALSE(stage_.Do("see=" + GetText(Text::UpdateNeeded)));
  store_.app_build = kClientBuild + 1;
  settings_.SetVisible(false);
  settings_.SetVisible(true);
  stage_.Wait(1);
  Tap(GetText(Text::Version));
  Do("see=" + GetText(Text::UpdateNeeded));
}

TEST_F(SettingTest, TheKeysFlipASwitch) {
  Tap(GetText(Text::NotificationSettings));
  const bool was_on = store_.receive_push_notif;
  Do("key=down");
  for (const char* key : {"enter", "space"}) {
    Do("key=" + std::string(key));
    EXPECT_EQ(store_.receive_push_notif, key == std::string("enter") ? !was_on : was_on);
  }
}

TEST_F(SettingTest, TellsTheServerWhetherToNotify) {
  const std::string notify = GetText(Text::ReceiveNotifications);
  const std::string sound = GetText(Text::NotificationSound);
  const auto get_param = [&](const char* name) {
    const HTTPRequest* const request = server_.Find("setPushNotifToken");
    const std::string value = request ? *request->GetParam(name) : "nothing sent";
    if (request) Answer("setPushNotifToken");
    return value;
  };
  store_.push_notif_token = "token";
  settings_.OpenPage(Text::NotificationSettings);
  stage_.Wait(1);
  Tap(notify);
  EXPECT_TRUE(store_.receive_push_notif) << "only the switch itself is one";

  Tap(sound, kRight);
  EXPECT_FALSE(store_.play_notif_sound);
  EXPECT_EQ(get_param("notif_sound"), "0");
  Tap(notify, kRight);
  EXPECT_EQ(get_param("device_token"), "");
  EXPECT_THAT(GetCaptions(), ElementsAre(notify));
  Tap(notify, kRight);
  EXPECT_EQ(get_param("device_token"), "token");
  EXPECT_THAT(GetCaptions(), ElementsAre(notify, sound));
}

TEST_F(SettingTest, DeletesTheAccountOnlyWhenAskedTwice) {
  Tap(GetText(Text::DeleteAccount));
  Do("click=NoButton");
  EXPECT_FALSE(server_.Find("deleteAccount"));
  Tap(GetText(Text::DeleteAccount));
  Do("click=YesButton");
  Answer("deleteAccount", R"("state":0)");
  EXPECT_THAT(ReadMessage(), testing::StartsWith(GetText(Text::AccountNotDeleted)));
  EXPECT_THAT(listener_.ends, IsEmpty());

  Tap(GetText(Text::DeleteAccount));
  Do("click=YesButton");
  Answer("deleteAccount");
  EXPECT_THAT(listener_.ends, ElementsAre(SessionEnd::kByUser));
}

TEST_F(SettingTest, OffersTheSignedOutWhatNeedsNoAccount) {
  store_.ResetSession();
  settings_.LayoutItems();
  EXPECT_THAT(GetCaptions(), ElementsAre(GetText(Text::Version), GetText(Text::PrivacyPolicy),
                                         GetText(Text::ContactUs), GetText(Text::SignOut)));
  Tap(GetText(Text::SignOut));
  EXPECT_THAT(listener_.ends, ElementsAre(SessionEnd::kByUser));
}

// The next user's data would take their place.
TEST_F(SettingTest, AsksBeforeUnsentMessagesAreLost) {
  const auto channel = MakeRef<Channel>();
  channel->id = "7";
  store_.channels.Add(channel);
  const OutboxAddress room{.channel_id = "7", .id = "70"};
  store_.outbox().Send(room, {{room.MakeRecord()}});
  Tap(GetText(Text::SignOut));
  EXPECT_THAT(listener_.ends, IsEmpty());
  Do("click=YesButton");
  EXPECT_THAT(listener_.ends, ElementsAre(SessionEnd::kByUser));
}

TEST_F(SettingTest, AsksBeforeDraftsAreLost) {
  store_.drafts["70"] = {"明天幾點"};
  Tap(GetText(Text::SignOut));
  EXPECT_THAT(listener_.ends, IsEmpty());
  Do("click=YesButton");
  EXPECT_THAT(listener_.ends, ElementsAre(SessionEnd::kByUser));
}

TEST_F(SettingTest, DoesNotAskForWhatWasWrittenInARoomThatIsGone) {
  const auto channel = MakeRef<Channel>();
  channel->id = "7";
  store_.channels.Add(channel);
  const OutboxAddress room{.channel_id = "7", .id = "70"};
  store_.outbox().Send(room, {{room.MakeRecord()}});
  store_.drafts["70"] = {"明天幾點"};
  const struct {
    const Channel* fetched;
    const char* rooms;
    bool asks;
  } cases[] = {
      {channel.get(), R"([{"id":"71"}])", true},  // the others may still come
      {nullptr, R"([{"id":"70"},{"id":"71"}])", true},
      {nullptr, R"([{"id":"71"}])", false},
      {nullptr, R"([{"id":"70","is_over":1}])", false},  // a class
  };
  for (const auto& [fetched, rooms, asks] : cases) {
    getChatSessionList(store_, fetched);
    Answer("getChatSessionList", std::string(R"("session_list":)") + rooms);
    listener_.ends.clear();
    Tap(GetText(Text::SignOut));
    EXPECT_EQ(listener_.ends.empty(), asks) << rooms;
    if (asks) Do("click=NoButton");
    stage_.Wait(1);
  }
}

}  // namespace
}  // namespace quorli
