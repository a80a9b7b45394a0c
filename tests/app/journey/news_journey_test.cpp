/*
 * Checks that six kinds of message reach a user in five different places, and that the desktop
 * tells of each as often as it should. The constructor sets the scene through two server clients
 * before a program starts. Meet() then plays one way with the program running; for the closed
 * program everything is said between two runs instead. Each message carries words made of its way
 * and the place, by which CountNews() finds it among the notifications and CountTold() in the
 * desktop's history.
 */
#include <gmock/gmock.h>

#include <memory>

#include "app/backend/records/schedule.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/home/home_page_ui.h"
#include "app/screens/screen_routes.h"
#include "kit/base/date_time.h"
#include "platform/main_window.h"
#include "tests/app/journey/journey_fixture.h"
#include "tests/support/notification_desktop.h"
#include "tests/support/scripted_program.h"

namespace quorli {
namespace {

// Where Ting is, with the program or in it.
enum Place { kClosed, kMinimised, kElsewhere, kAtEnd, kFurtherUp };

// Mei has a channel in which Ting is a member. There they can speak to each other in many ways;
// Ting has the program, and is somewhere else each time.
class NewsJourneyTest : public JourneyTest, public testing::WithParamInterface<Place> {
 protected:
  static constexpr char kMail[] = "ting@example.com", kPassword[] = "secret123";

  struct Way {
    std::string name;
    std::string room;        // empty for the topic
    bool is_for_one = true;  // and not for all who are there
    Fields fields = {};
    std::string link = {};
  };
  NewsJourneyTest() {
    const Fields here{{"channel_sn", channel_}};
    ting_.Call("joinChannel", here);
    lesson_ = TextAt(mei_.Call("submitSchedule", {{"channel_sn", channel_},
                                                  {"name", "泡茶入門"},
                                                  {"start_time", WriteDateTime(ZoneTimeNow(8))},
                                                  {"est_hours", "2"}}),
                     "schedule/id");
    ting_.Call("signupSchedule", {{"schedule_sn", lesson_}});
    mei_.Call("setScheduleStatus", {{"schedule_sn", lesson_}, {"status", "1"}});
    private_room_ =
        TextAt(ting_.Call("joinChat", {{"channel_sn", channel_}, {"type", "1"}}), "session/id");
    const DocNode rooms = ting_.Call("getChatSessionList", here);
    const auto ids = TextsOf(rooms, "session_list", "id");
    const auto types = TextsOf(rooms, "session_list", "type");
    // The two lists run side by side: entry i of both belongs to the same room.
    for (size_t i = 0; i < ids.size(); ++i) {
      if (types[i] == "0") room_ = ids[i];
      if (types[i] == "2") class_room_ = ids[i];
    }
    topic_ = TextAt(ting_.Call("sendTopic", {{"channel_sn", channel_}, {"text", "哪種茶好？"}}),
                    "info/id");
    // Only what is new is out of sight for those who are further up.
    for (int i = 0; GetParam() == kFurtherUp && i < 20; ++i) {
      ting_.Call("sendTopic", {{"channel_sn", channel_}, {"root_sn", topic_}, {"text", "好茶"}});
    }
    // The id of Ting's last message in the channel's room, which the quote below replies to.
    const std::string own = FillRoom(room_);
    FillRoom(private_room_);
    FillRoom(class_room_);
    const std::string link = "<a href=\"@" + ting_.uid + "\">@ting</a> ";
    // The answer names no room, which makes Say() send it to the topic. Four of the six are for
    // one person; the message and the class aren't, and a returning user isn't told of those by
    // the desktop.
    ways_ = {{"message", room_, /*is_for_one=*/false},
             {"mention", room_, true, {{"tag_users", ting_.uid}}, link},
             {"quote", room_, true, {{"tag_users", ting_.uid}, {"reply_chat_sn", own}}},
             {"private", private_room_},
             {"answer", ""},
             {"class", class_room_, /*is_for_one=*/false}};
  }

  // With Ting's own words, so that all is read. Returns the id of the last ones.
  std::string FillRoom(const std::string& room) const {
    std::string last;
    for (int i = 0; i < 30; ++i) {
      last =
          TextAt(ting_.Call("sendChat", {{"session_sn", room}, {"text", "好茶"}}), "chat_info/id");
    }
    return last;
  }

  void Say(const Way& way, const std::string& words) const {
    Fields fields = way.fields;
    fields.emplace_back("text", way.link + words);
    if (way.room.empty()) {
      fields.insert(fields.end(), {{"channel_sn", channel_}, {"root_sn", topic_}});
    } else {
      fields.emplace_back("session_sn", way.room);
    }
    mei_.Call(way.room.empty() ? "sendTopic" : "sendChat", fields);
  }

  static bool Has(const std::string& text, const std::string& words) {
    return text.find(words) != std::string::npos;
  }
  // What Ting's program says is still to be read: in the room, and among the notifications.
  static int CountNews(const Way& way, const std::string& words) {
    const GameCenter& store = *GetGameCenter();
    const RefPtr<ChatSession> room = store.chat_sessions.FindById(way.room);
    // The room's number covers all its unread messages, not just these words, and a mention may
    // count both here and among the notifications. So callers ask whether the sum is zero, never
    // for an exact number.
    int count = room ? room->unread_count : 0;
    for (const RefPtr<Notification>& notice : store.notifications) {
      count += notice->status == NotificationStatus::kUnread && Has(notice->text, words);
    }
    return count;
  }
  // How often the desktop has told of it.
  int CountTold(const std::string& words) const {
    return static_cast<int>(std::ranges::count_if(
        desktop_->history(), [&](const auto& text) { return Has(text, words); }));
  }

  static void SetMinimised(Visitor& ting, bool is_minimised) {
    ting.RunBetweenFrames([=] {
      // Sends the program the event alone, then waits until its main window has taken notice of
      // it.
      PushWindowEvent(is_minimised ? SDL_WINDOWEVENT_MINIMIZED : SDL_WINDOWEVENT_RESTORED);
    });
    ting.WaitUntil([=] { return GetMainWindow()->IsActive() != is_minimised; });
  }
  void Open(Visitor& ting, const Way& way) const {
    ting.RunBetweenFrames([&] {
      if (const auto room = GetGameCenter()->chat_sessions.FindById(way.room)) {
        return OpenChatRoom(room);
      }
      // The topic is opened as from a notification, made up here with just the fields that lead
      // there.
      const auto notice = MakeRef<Notification>();
      notice->type = NotificationType::kContent;
      notice->channel_id = channel_;
      notice->redeem_code = "topic " + topic_;
      MainFrameUI::ShowPage(FramePage::kHome);
      static_cast<HomePageUI&>(MainFrameUI::GetPage(FramePage::kHome)).OpenNotification(notice);
    });
    ting.See(way.room.empty() ? "哪種茶好？" : "好茶");
    ting.Do("wait=1");
  }
  static void GoHome(Visitor& ting) {
    ting.RunBetweenFrames([] { MainFrameUI::ShowPage(FramePage::kHome); });
    ting.Do("wait=1");
  }

  // Follows the desktop's notice to what it tells of, which is read then.
  void Follow(Visitor& ting, const Way& way, const std::string& words) {
    // Clicks what is still shown, whereas CountTold() goes by the whole history and so counts what
    // has gone, too.
    for (const std::string& shown : desktop_->shown()) {
      if (Has(shown, words)) desktop_->Click(shown);
    }
    SetMinimised(ting, false);
    ting.See(words);
    ting.WaitUntil([&] { return CountNews(way, words) == 0; });
  }

  // Ting goes there, Mei says it, and the desktop tells of it unless it is on the screen.
  void Meet(Visitor& ting, const Way& way) {
    const std::string words = GetWords(way);
    if (GetParam() == kAtEnd || GetParam() == kFurtherUp) {
      Open(ting, way);
    } else {
      GoHome(ting);
    }
    if (GetParam() == kMinimised) SetMinimised(ting, true);
    if (GetParam() == kFurtherUp) {
      // The wheel acts where the pointer is, so it has to be over the messages first.
      ting.Do("hover=300,400");
      ting.Do("wheel=10");
      ting.Do("wait=1");
    }
    Say(way, words);
    if (GetParam() == kAtEnd) {
      ting.See(words);
      ting.WaitUntil([&] { return CountNews(way, words) == 0; });
      // Read already, so leaving the window mustn't bring a notice afterwards. The two seconds
      // give a wrong one time to appear, and the count at the end of the visit finds it.
      SetMinimised(ting, true);
      ting.Do("wait=2");
      return SetMinimised(ting, false);
    }
    ting.WaitUntil([&] { return CountNews(way, words) > 0; });
    if (GetParam() == kFurtherUp) {
      ting.Do("wait=2");
      EXPECT_EQ(CountTold(words), 0) << words << ": they may still see it by themselves";
      // Now they can't see it by themselves any more, and the notice waited for below has to come.
      SetMinimised(ting, true);
    }
    ting.WaitUntil([&] { return CountTold(words) > 0; });
    // Being told of it isn't reading it: it must still be unread until Follow() opens it.
    ting.RunBetweenFrames([&] { EXPECT_GT(CountNews(way, words), 0) << words; });
    Follow(ting, way, words);
  }
  // The place goes in as its number, so a mention to someone elsewhere reads "mention 2".
  std::string GetWords(const Way& way) const { return way.name + " " + std::to_string(GetParam()); }

  // Members are initialised in the order they are declared: the channel is made through Mei's
  // client and must stay below it. The constructor's body needs all three.
  const TestClient mei_ = TestClient::Register(server_, "mei@example.com");
  const TestClient ting_ = TestClient::Register(server_, kMail);
  const std::string channel_ =
      TextAt(mei_.Call("submitChannel", {{"channel_sn", ""}, {"name", "茶會"}, {"is_public", "1"}}),
             "channel/id");
  std::string room_, private_room_, class_room_, lesson_, topic_;
  std::vector<Way> ways_;
  std::unique_ptr<NotificationDesktop> desktop_;  // Ting's
};

TEST_P(NewsJourneyTest, WhatIsMeantForSomebodyReachesThemOnce) {
  // Makes a new desktop for each start, so notices of the first run don't count in the second.
  const Preparation prepare = [&] { desktop_ = std::make_unique<NotificationDesktop>(); };
  const auto expect_told = [&](Visitor& ting, const std::function<bool(const Way& way)>& is_told) {
    ting.Do("wait=3");
    for (const Way& way : ways_) {
      // The bool compares as 0 or 1, so true means exactly once, and a second notice fails as
      // well. The wait before gives a late one time to come.
      EXPECT_EQ(CountTold(GetWords(way)), is_told(way)) << GetWords(way);
    }
  };
  const Visit stay = [&](Visitor& ting) {
    WaitUntilMemberOf(ting, "茶會");
    WaitForChatServer(ting);
    ting.Do("wait=3");
    // The first visit only has to get this far; what follows is said after the program has ended.
    if (GetParam() == kClosed) return;
    for (const Way& way : ways_) Meet(ting, way);
    expect_told(ting, [&](const Way&) { return GetParam() != kAtEnd; });
  };
  ASSERT_TRUE(StartAs(kMail, kPassword, stay, prepare).EndsWell());
  if (GetParam() != kClosed) return;

  for (const Way& way : ways_) Say(way, GetWords(way));
  const Visit come_back = [&](Visitor& ting) {
    WaitUntilMemberOf(ting, "茶會");
    for (const Way& way : ways_) {
      ting.WaitUntil([&] { return CountNews(way, GetWords(way)) > 0; });
    }
    // Everything was found unread, but only what is meant for Ting in person brings a notice after
    // the start.
    expect_told(ting, [](const Way& way) { return way.is_for_one; });
    for (const Way& way : ways_) {
      if (way.is_for_one) Follow(ting, way, GetWords(way));
    }
  };
  EXPECT_TRUE(StartOn(kMail, come_back, prepare).EndsWell());
}

std::string GetName(const testing::TestParamInfo<Place>& place) {
  // Indexed by the enum's value, so the order must be that of Place. GoogleTest wants plain
  // letters and digits in these names.
  constexpr const char* kNames[] = {"Closed", "Minimised", "Elsewhere", "AtItsEnd", "FurtherUp"};
  return kNames[place.param];
}

INSTANTIATE_TEST_SUITE_P(Places, NewsJourneyTest,
                         testing::Values(kClosed, kMinimised, kElsewhere, kAtEnd, kFurtherUp),
                         GetName);

}  // namespace
}  // namespace quorli
