/*
 * Checks how the store keeps itself current through Update(), which stands for one frame and is
 * told the seconds gone by. A test signs in, fills the lists with ReadNode() or a server's answer,
 * lets time pass and then looks at the calls that are waiting, the events raised and what the
 * store holds. Three times play a part: the seconds given to Update(), the computer's clock, and
 * the server's clock, which reaches the store as the date of an answer. The last tests talk to a
 * chat server whose side runs in a thread of its own while the test runs frames.
 */
#include <gmock/gmock.h>

#include <atomic>
#include <functional>
#include <thread>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/calls/purchase_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/schedule.h"
#include "kit/base/clock.h"
#include "kit/base/date_time.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_table.h"
#include "messenger/buddy_chat.h"
#include "tests/app/backend/store_fixture.h"
#include "tests/support/chat_server.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using namespace std::string_literals;

// A negative number gives a time ahead: Ago(-600) is ten minutes from now.
std::string Ago(int seconds) { return WriteDateTime(AddSeconds(LocalTimeNow(), -seconds)); }

class StoreUpdateTest : public StoreTest {
 protected:
  // Frames until all lists are fetched that are due after signing in.
  std::vector<std::string> RunFrames(int count) {
    // Update(0) lets no time pass, so only what is due already gets asked for. Answering within
    // the same frame leaves nothing waiting for the next one, and the names come back in the order
    // of asking.
    std::vector<std::string> calls;
    for (int i = 0; i < count; ++i) {
      store_->Update(0);
      for (const std::string& call : server_.waiting()) {
        calls.push_back(call);
        server_.Answer(call);
      }
    }
    return calls;
  }
  // Goes past the server and puts the room straight into the store. Its chats 100 and 101 have the
  // sequence numbers 1 and 2, which the unread counts and read marks below build on.
  void MakeRoom() {
    store_->chat_sessions.ReadNode(
        Xml("<l><o><id>20</id><channel_id>10</channel_id><chat_list><id>100</id><seq>1</seq>"
            "</chat_list><chat_list><id>101</id><seq>2</seq></chat_list></o></l>"));
  }
  // From the next answer on.
  void SetServerClock(int hours_ago) {
    // An HTTP date is written in GMT, hence the shift to zone 0. A negative hours_ago puts the
    // server ahead of the computer: -4 adds 4 * 3600 seconds.
    char text[40];
    const std::tm utc = ToZone(AddSeconds(LocalTimeNow(), -hours_ago * 3600), 0);
    std::strftime(text, sizeof text, "%a, %d %b %Y %H:%M:%S GMT", &utc);
    server_.date = text;
  }
  // Looked up with each call, so it is the session that the store holds at that moment.
  RefPtr<ChatSession> room() { return store_->chat_sessions.FindById("20"); }
};

TEST_F(StoreUpdateTest, FetchesOneListAFrame) {
  store_->Update(1);
  EXPECT_THAT(server_.waiting(), IsEmpty());
  SignIn();
  // Ten frames bring nine calls: one a frame as long as a list is due, and none in the last.
  EXPECT_THAT(RunFrames(10),
              ElementsAre("getBlockedUserList", "getChatSessionList", "getScheduleList",
                          "getNotificationList", "getSubscribeList", "getScheduleTicketList",
                          "getPoolList", "getItemList", "getChatFxEventList"));
  store_->notifications.ReadNode(
      Xml("<l><o><id>1</id><create_time>2024/1/2 0:0:0</create_time></o>"
          "<o><id>2</id><create_time>2024/1/3 0:0:0</create_time></o>"
          "<o><id>3</id><create_time>2024/1/1 0:0:0</create_time></o></l>"));
  // 59 seconds aren't enough for any list to be due again, but 59 + 2 are. The answer to
  // getNotificationList names no notification, so the three read in above have to go.
  store_->Update(59);
  EXPECT_THAT(server_.waiting(), IsEmpty());
  store_->Update(2);
  EXPECT_THAT(RunFrames(4), ElementsAre("getBlockedUserList", "getChatSessionList",
                                        "searchChannels", "getNotificationList"));
  EXPECT_THAT(store_->notifications, IsEmpty()) << "the server takes some back";

  // Who waits for a list isn't held up by what the program does by the way.
  store_->Update(300);
  EXPECT_THAT(server_.waiting(), ElementsAre("getBlockedUserList"));
  EXPECT_TRUE(server_.Find("getBlockedUserList")->in_background);
  // Asked for directly while the request from Update() is still waiting, the list must no longer
  // count as background work.
  getBlockedUserList(*store_);
  EXPECT_FALSE(server_.Find("getBlockedUserList")->in_background);
}

TEST_F(StoreUpdateTest, AsksWhoIsBlockedAfterAChange) {
  SignIn();
  RunFrames(10);
  MakeRoom();
  // The answers come in the reverse order, so the last word from the server names the user as
  // blocked although unblocking was asked for later. Only the list fetched afterwards settles it,
  // and here it comes back empty.
  blockUser(*store_, "8");
  unblockUser(*store_, "8");
  server_.Answer("unblockUser");
  server_.Answer("blockUser", R"("target":{"uid":"8"})");  // the earlier one
  store_->Update(1);
  server_.Answer("getBlockedUserList");
  EXPECT_THAT(store_->blocked_users, IsEmpty());
  EXPECT_TRUE(room()->chat_list.is_outdated) << "what they have recalled may still be there";
}

// Whether a relay or an answer tells of the change. Answers to what was asked before it don't
// count.
TEST_F(StoreUpdateTest, WhatTheUserMaySeeIsFetchedAnewWhenTheirStandingChanges) {
  SignIn("7");
  store_->channels.ReadNode(
      Xml("<l><o><id>10</id><price>99</price><grant_status>1</grant_status></o></l>"));
  MakeRoom();
  const RefPtr<Channel> channel = store_->channels.At(0);
  // Twelve frames of a second each. The answers go on naming channel 10 and room 20, so that both
  // are still there for the next change.
  const auto run_frames = [this] {
    std::vector<std::string> calls;
    for (int i = 0; i < 12; ++i) {
      store_->Update(1);
      for (const std::string& call : server_.waiting()) {
        calls.push_back(call);
        server_.Answer(call, R"("channel_list":[{"id":"10"}],"session_list":[{"id":"20"}])");
      }
    }
    return calls;
  };
  // Gets the lists that are due after signing in out of the way, so that later calls come from the
  // changes.
  run_frames();
  const auto hear = [this](RelayType type, const std::string& body) {
    BuddyChatMessage message;
    message.type = type;
    message.body = "<m><channel_sn>10</channel_sn>" + body + "</m>";
    store_->ApplyMessage(message);
  };
  const auto answer = [this](const std::string& members) {
    searchChannels(*store_, "", /*is_serial=*/false, /*has_joined=*/true);
    server_.Answer("searchChannels", R"("channel_list":[{"id":"10",)" + members + "}]");
  };
  // The status stays 1 in both uses, so the end time alone decides: 1000 puts it ahead of now,
  // -1000 behind it.
  const auto subscribe = [this](int seconds_left) {
    getSubscribeList(*store_, /*only_when_due=*/false);
    server_.Answer("getSubscribeList", R"("list":[{"id":"1","channel_id":"10","status":1,)"
                                       R"("end_time":")" +
                                           Ago(-seconds_left) + "\"}]");
  };
  // The order matters, as each change starts from the standing that the one before has left. Being
  // a manager has to end before the price can make a difference, and the subscription has to run
  // out before the user is let in for nothing.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"made a manager",
       [&] { hear(RelayType::kMember, "<target_uid>7</target_uid><is_proxy>1</is_proxy>"); }},
      {"no longer one", [&] { answer(R"("is_proxy":0)"); }},
      {"free of charge", [&] { hear(RelayType::kChannel, "<price>0</price>"); }},
      {"not any more", [&] { hear(RelayType::kChannel, "<price>99</price>"); }},
      {"subscribed", [&] { subscribe(1000); }},
      {"run out", [&] { subscribe(-1000); }},
      {"let in for nothing", [&] { answer(R"("bypass_pay":1)"); }},
      {"muted", [&] { answer(R"("is_muted":1)"); }},
  };
  for (const auto& [name, change] : changes) {
    SCOPED_TRACE(name);
    TakeEvents();
    // Cleared by hand, so that only this change can set it again.
    room()->chat_list.is_outdated = false;
    // Asked before the change and answered after it. The first answer below belongs to this
    // request and must be dropped; the second one goes to the request made under the new standing.
    getPostList(*store_, channel.get(), {});
    change();
    store_->Update(1);
    server_.Answer("getPostList", R"("post_list":[{"id":"1","text":"cu"}])");
    EXPECT_THAT(channel->post_list, IsEmpty()) << "it was for who they were then";
    server_.Answer("getPostList", R"("post_list":[])");
    EXPECT_THAT(TakeEventIds(), Contains(UIEventId::kRefreshRequested)) << "for the screens' lists";
    EXPECT_TRUE(room()->chat_list.is_outdated);
    // TakeEventIds() above has emptied the record, so the check after this one sees only what
    // these twelve frames raise.
    EXPECT_THAT(run_frames(), IsSupersetOf({"getChatSessionList", "getScheduleList"}));
    EXPECT_THAT(TakeEventIds(), Not(Contains(UIEventId::kRefreshRequested))) << "once is enough";
  }
}

// What they ask for may change it again.
TEST_F(StoreUpdateTest, ScreensAskOnceASecondHoweverOftenTheUsersStandingChanges) {
  SignIn("7");
  store_->channels.ReadNode(Xml("<l><o><id>10</id></o></l>"));
  // Takes the events out as it counts, so each count covers the time since the one before.
  const auto count = [this] {
    return std::ranges::count(TakeEventIds(), UIEventId::kRefreshRequested);
  };
  TakeEvents();
  // Twelve frames of 0.25 seconds make three seconds, and the user is muted or unmuted in each of
  // them. Twelve changes therefore lead to three events, and the one still owed comes with the
  // next second.
  for (int i = 0; i < 12; ++i) {
    store_->channels.At(0)->is_muted = i % 2 == 0;
    store_->Update(0.25f);
  }
  EXPECT_EQ(count(), 3);
  store_->Update(1);
  EXPECT_EQ(count(), 1) << "the last change counts, too";
}

TEST_F(StoreUpdateTest, ChatsThatWereWithheldWhenAskedForAreFetchedAgain) {
  SignIn("7");
  store_->channels.ReadNode(
      Xml("<l><o><id>10</id><price>99</price><grant_status>1</grant_status></o></l>"));
  RunFrames(10);
  MakeRoom();
  store_->Update(0);
  // The request goes out while the channel costs 99, and its answer arrives when the price is 0.
  // The chat in it has no text, as it was asked for under the old standing. With is_outdated
  // cleared in between, only that late answer can mark the list again.
  getChatList(*store_, *room(), {});
  store_->channels.At(0)->price = 0;
  store_->Update(0);
  room()->chat_list.is_outdated = false;  // the open room has asked again
  server_.Answer("getChatList", R"("chat_list":[{"id":"100","text":""}])");
  EXPECT_TRUE(room()->chat_list.is_outdated);
}

TEST_F(StoreUpdateTest, ReadMarksReachTheServerEveryTenSeconds) {
  SignIn();
  RunFrames(10);
  MakeRoom();
  // With the last chat at 2 and the mark at chat 100, whose number is 1, 2 - 1 = 1 chat is unread.
  // The first mark goes out at once, without an Update().
  room()->last_chat_seq = 2;
  room()->MarkReadUpTo("100");
  EXPECT_EQ(room()->unread_count, 1);
  EXPECT_EQ(*server_.Find("setLastReadChat")->GetParam("chat_sn"), "100");
  server_.Answer("setLastReadChat");

  // Within ten seconds of the last report the mark is held back. Going back to 100 doesn't lower
  // it, so after 9 + 1 seconds 101 is sent.
  room()->MarkReadUpTo("101");
  room()->MarkReadUpTo("100");
  store_->Update(9);
  EXPECT_THAT(server_.waiting(), IsEmpty());
  store_->Update(1);
  EXPECT_EQ(*server_.Find("setLastReadChat")->GetParam("chat_sn"), "101");
  server_.Answer("setLastReadChat");

  // The room has no chat 102, so there is no sequence number to go with it: last_read_chat moves
  // on, last_read_seq stays at 2, and even a pause has nothing to send.
  room()->MarkReadUpTo("102");
  EXPECT_EQ(room()->last_read_chat, "102");
  EXPECT_EQ(room()->last_read_seq, 2);
  store_->OnPause();
  EXPECT_THAT(server_.waiting(), IsEmpty());
}

TEST_F(StoreUpdateTest, KnowsSinceWhenEachAccountWasAway) {
  // Returns whole hours before the computer's present time, or -1 when the store knows of no
  // earlier visit.
  const auto count_hours = [this] {
    const std::tm since = store_->away_since();
    return IsTimeSet(since) ? std::lround(SecondsBetween(LocalTimeNow(), since) / 3600) : -1;
  };
  // The times are kept for each account and come from the server's clock. Both accounts leave when
  // it is five hours behind, so both are told five later on; the computer's clock would give 0.
  // That account 8 signs in again at two hours must not touch what is kept for 7.
  SetServerClock(5);
  for (const char* account : {"7", "8"}) {
    SignIn(account);
    EXPECT_EQ(count_hours(), -1) << "they haven't been here before";
    store_->ResetSession();
  }
  SetServerClock(2);
  SignIn("8");
  EXPECT_EQ(count_hours(), 5);
  store_->ResetSession();
  SignIn("7");
  EXPECT_EQ(count_hours(), 5);
}

TEST_F(StoreUpdateTest, WhatIsStillToBeToldGoesOutWithAPause) {
  SignIn();
  MakeRoom();
  room()->MarkReadUpTo("100");
  server_.Answer("setLastReadChat");
  // Too soon after the first mark to be sent by itself. The pause sends it at once, since no more
  // frames may follow.
  room()->MarkReadUpTo("101");
  store_->OnPause();
  EXPECT_THAT(server_.waiting(), ElementsAre("setLastReadChat"));
}

TEST_F(StoreUpdateTest, AResumeAsksOnlyForWhatIsDue) {
  SignIn();
  RunFrames(10);
  // The clock is held still, so the pause lasts exactly from 1000 to 61'000. That alone makes no
  // list due; after the second pause, in which no time passes, it is MakeDue() that brings the one
  // call.
  SetClockForTest(1000);
  store_->OnPause();
  SetClockForTest(61'000);
  store_->OnResume();
  EXPECT_THAT(server_.waiting(), IsEmpty());
  store_->channels.MakeDue();
  store_->OnPause();
  store_->OnResume();
  ReleaseClockForTest();
  EXPECT_THAT(server_.waiting(), ElementsAre("searchChannels"));
}

TEST_F(StoreUpdateTest, ClassesAreWarnedOfTheirEndAndThenEnd) {
  SignIn("7");
  RunFrames(8);
  store_->channels.ReadNode(Xml("<l><o><id>10</id><creator>7</creator></o></l>"));
  store_->Update(0);
  store_->chat_sessions.ReadNode(
      Xml("<l><o><id>21</id><channel_id>10</channel_id><schedule_id>30</schedule_id><type>2</type>"
          "<last_chat_seq>1</last_chat_seq><last_read_seq>1</last_read_seq>"
          "<chat_list><id>100</id><seq>1</seq></chat_list></o></l>"));
  // Two hours are 120 minutes and 115 have gone by, so five are left and the warning is due.
  store_->schedules.ReadNode(
      Xml("<l><o><id>30</id><channel_id>10</channel_id><name>Bach</name>"
          "<status>1</status><hours>2</hours><start_time>" +
          Ago(115 * 60) + "</start_time></o></l>"));
  const RefPtr<ChatSession> room = store_->chat_sessions.At(0);
  TakeEvents();
  // Two frames, but one event: the warning is given once.
  store_->Update(10);
  store_->Update(10);
  EXPECT_THAT(TakeEventIds(), ElementsAre(UIEventId::kChatListChanged));
  ASSERT_EQ(room->chat_list.size(), 2u);
  // The notice is made here and appears as coming from the channel's creator. The server has no
  // chat with its id, so it doesn't count as unread, isn't used as the place to fetch from, and
  // can't become the read mark.
  const RefPtr<Chat> notice = room->chat_list.At(1);
  EXPECT_EQ(notice->sender->uid, "7");
  EXPECT_EQ(room->unread_count, 0);
  EXPECT_EQ(room->GetChatIdBeforeGap(), "100");
  room->MarkReadUpTo(notice->id);
  EXPECT_EQ(room->last_read_chat, "100");

  // The computer's clock is four hours fast.
  store_->schedules.At(0)->start_time = AddSeconds(LocalTimeNow(), -121 * 60);
  // Any call would do, since the store learns the server's time from the date of an answer. The
  // events of that answer are dropped, so what is checked afterwards comes from Update().
  const auto hear_of_time = [&](int hours_ago) {
    SetServerClock(hours_ago);
    getBlockedUserList(*store_);
    server_.Answer("getBlockedUserList");
    TakeEvents();
    store_->Update(10);
  };
  // By the computer's clock the class is overdue by 121 - 120 = 1 minute. By the server's, four
  // hours behind, it is not, and the server's counts. Once both agree the class ends, and as the
  // user created the channel, the server is told of it.
  hear_of_time(4);
  EXPECT_TRUE(store_->schedules.At(0)->IsLive());
  hear_of_time(0);
  EXPECT_EQ(store_->schedules.At(0)->status, ScheduleStatus::kRecorded);
  EXPECT_THAT(TakeEventIds(),
              ElementsAre(UIEventId::kPlayerWindowChanged, UIEventId::kScheduleStatusChanged));
  EXPECT_EQ(*server_.Find("setScheduleStatus")->GetParam("status"), "2");
}

// The server's list has it as long as no manager has ended it.
TEST_F(StoreUpdateTest, AnOverdueClassEndsOnceAlsoByAComputersSlowClock) {
  SignIn("7");
  store_->schedule_tickets.ReadNode(Xml("<l><o><id>1</id><schedule_id>30</schedule_id></o></l>"));
  // The server is four hours ahead. A class of three hours that starts now by the computer's clock
  // is thus one hour overdue.
  SetServerClock(/*hours_ago=*/-4);
  const std::string list = R"("list":[{"id":"30","channel_id":"10","status":1,"hours":3,)"
                           R"("start_time":")" +
                           Ago(0) + "\"}]";
  // Each answer brings the class back with status 1. Only the first round may report its end;
  // otherwise the screens would hear of it with every fetch.
  for (int i = 0; i < 3; ++i) {
    getScheduleList(*store_, nullptr);
    server_.Answer("getScheduleList", list);
    store_->Update(10);
    EXPECT_THAT(TakeEventIds(), Contains(UIEventId::kScheduleStatusChanged).Times(i == 0 ? 1 : 0));
  }
}

// Also when they aren't in its channel. What was saved may have been put off since, so nothing is
// told at once.
TEST_F(StoreUpdateTest, RemindsOfClassesThatTheUserHasATicketFor) {
  SignIn("7");
  std::string list = "<l>";
  const auto add = [&](int id, int begins_in, int status) {
    list += "<o><id>" + std::to_string(id) + "</id><channel_id>10</channel_id><price>1</price>" +
            "<hours>1</hours><status>" + std::to_string(status) + "</status><start_time>" +
            Ago(-begins_in * 60) + "</start_time></o>";
  };
  // With reminders 30 and 10 minutes before the start, class 30 has only the one in 20 - 10 = 10
  // minutes ahead of it, and class 31 those in 60 and 80. Class 32 is live and has 60 - 20 = 40
  // minutes left, so the warning of its end comes in 30. Class 33 has status 3 and gets none.
  add(30, 20, 0);
  add(31, 90, 0);
  add(32, -20, 1);
  add(33, 90, 3);
  store_->schedules.ReadNode(Xml(list + "</l>"));
  store_->RefreshScheduleReminders();
  // The classes are known, but there is no ticket for them yet.
  EXPECT_THAT(reminders_, IsEmpty());

  getScheduleTicketList(*store_, false);
  server_.Answer("getScheduleTicketList",
                 R"("list":[{"id":"1","schedule_id":"30","status":1},
                            {"id":"2","schedule_id":"31","status":1},
                            {"id":"3","schedule_id":"32","status":1},
                            {"id":"4","schedule_id":"33","status":1}])");
  std::vector<int> minutes;
  for (const Reminder& reminder : reminders_) {
    // Adding 30 before the division rounds to the nearest minute, so the moments that the test
    // takes don't turn 10 into 9.
    minutes.push_back(static_cast<int>(SecondsBetween(reminder.time, LocalTimeNow()) + 30) / 60);
  }
  EXPECT_THAT(minutes, ElementsAre(10, 30, 60, 80));

  // The teacher puts the first one off.
  BuddyChatMessage message;
  message.type = RelayType::kSchedule;
  message.sender = "8";
  message.body = "<s><schedule_sn>30</schedule_sn><start_time>2030/1/1 0:0:0</start_time></s>";
  store_->ApplyMessage(message);
  // The reminder in 10 minutes has moved away with its class, so the one in 30 minutes is now in
  // front.
  EXPECT_GT(SecondsBetween(reminders_.front().time, LocalTimeNow()), 25 * 60);

  const RefPtr<Schedule> live = store_->schedules.FindById("32");
  // An hour's class that began 61 minutes ago is over. It ends on this computer, but the user only
  // holds a ticket, so nothing is sent to the server.
  live->start_time = AddSeconds(LocalTimeNow(), -61 * 60);
  RunFrames(8);
  store_->Update(10);
  EXPECT_EQ(live->status, ScheduleStatus::kRecorded);
  EXPECT_FALSE(server_.Find("setScheduleStatus"));
}

// Whoever starts the program or signs up later hears of the latest reminder that has passed.
TEST_F(StoreUpdateTest, RemindsAtOnceOfWhatIsAboutToHappen) {
  // The expected texts are built with GetText(), which needs the text table loaded.
  const FileDirectoryScope texts(TextTableFile());
  ASSERT_TRUE(LoadStringPresets());
  SignIn("7");
  store_->channels.ReadNode(Xml("<l><o><id>10</id><creator>7</creator></o></l>"));
  const auto describe = [&](int minutes_to_start) {
    // The 20 extra seconds keep the minutes from dropping by one while the test runs. For -1 the
    // start is 60 - 20 = 40 seconds ago.
    return R"("list":[{"id":"30","channel_id":"10","name":"Tea","hours":1,"start_time":")" +
           Ago(-minutes_to_start * 60 - 20) + "\"}]";
  };
  // At 40 minutes both reminders lie ahead, in 40 - 30 and 40 - 10 minutes. At 20 the first passed
  // 10 minutes ago, so it is due at once and speaks of the 20 that are really left. At 4 both have
  // passed and only the later one stays. After the start there is nothing to remind of.
  const struct {
    int minutes_to_start;
    std::vector<std::pair<int, int>> reminders;  // in how many minutes, and of how many it speaks
  } cases[] = {
      {40, {{10, 30}, {30, 10}}},
      {20, {{-10, 20}, {10, 10}}},
      {4, {{-6, 4}}},
      {-1, {}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.minutes_to_start);
    getScheduleList(*store_, nullptr);
    server_.Answer("getScheduleList", describe(test.minutes_to_start));
    std::vector<std::pair<int, std::string>> expected, reminders;
    for (const auto& [time, minutes] : test.reminders) {
      expected.emplace_back(time, GetText(Text::ScheduleBeginsSoon, "Tea", minutes));
    }
    for (const Reminder& reminder : reminders_) {
      const double seconds = SecondsBetween(reminder.time, LocalTimeNow());
      reminders.emplace_back(std::lround(seconds / 60), reminder.text);
    }
    EXPECT_EQ(reminders, expected);
  }
}

TEST_F(StoreUpdateTest, GetsInTouchWithTheOtherMembers) {
  ChatServer chat;
  chat_server_ = chat.host();
  // The store has to be made anew to use the chat server's address. The room is put in before
  // signing in, so that the login finds a room to enter.
  StartAgain();
  store_->user.uid = "7";
  MakeRoom();
  SignIn("7");
  store_->channels.ReadNode(Xml("<l><o><id>10</id></o></l>"));
  // The chat server answers in its own time, so frames are run until the condition holds rather
  // than a fixed number of them.
  const auto run_until = [&](const auto& is_so) {
    EXPECT_TRUE(EventRecorder::WaitUntil([&] {
      store_->Update(0);
      return is_so();
    }));
  };
  std::thread server([&] {
    chat.Accept();
    // The frames hold zero bytes, which would cut off a plain literal; the s suffix keeps the full
    // length.
    EXPECT_EQ(chat.ReceiveFrame(), "\0"s + ChatServer::Int(199881) + "7\0otp1\0"s);
    chat.Send(ChatServer::Frame("\0"s + ChatServer::Int(9)));
    EXPECT_EQ(chat.ReceiveFrame(), "\2" + ChatServer::Int(9) + "20\0"s);
    chat.Send(ChatServer::Frame(ChatServer::Message(
        9, RelayType::kChat,
        "<chat><session_sn>20</session_sn><id>102</id><sender><uid>8</uid></sender></chat>", "8")));
  });
  run_until([&] { return room()->chat_list.size() == 3; });
  server.join();

  room()->MarkReadUpTo("102");
  // The relayed chat 102 had no sequence number, hence the 0 in the read mark. No Update() runs
  // before the frame is received, so it doesn't wait for one.
  EXPECT_EQ(chat.ReceiveFrame(), "\3" + ChatServer::Int(9) +
                                     "20\0\x0B<chatread>\r\n  <session_sn>20</session_sn>\r\n"
                                     "  <chat_sn>102</chat_sn>\r\n  <seq>0</seq>\r\n"
                                     "</chatread>\r\n\0"s);
  store_->SendViewerPresence("20", "30", true);
  // The class id 30 is spelled \x33\x30, because a digit right behind \x06 would be read as part
  // of that escape.
  EXPECT_EQ(chat.ReceiveFrame(), "\3" + ChatServer::Int(9) + "20\0\x06\x33\x30\0"s);
  store_->ResetSession();
  EXPECT_EQ(chat.ReceiveFrame(), "\1" + ChatServer::Int(9));
}

// The user may have paid while the line was cut.
TEST_F(StoreUpdateTest, EachLoginToTheChatServerAsksWhatIsPaidFor) {
  ChatServer chat;
  chat_server_ = chat.host();
  StartAgain();
  SignIn("7");
  RunFrames(20);
  // Only two seconds pass here and RunFrames() adds none, so no list falls due by time. What is
  // asked for after this comes from the login.
  for (int i = 0; i < 20; ++i) {
    store_->Update(0.1f);
    EXPECT_THAT(server_.waiting(), IsEmpty()) << "everything is current";
  }
  std::thread server([&] {
    chat.Accept();
    chat.ReceiveFrame();
    chat.Send(ChatServer::Frame("\0"s + ChatServer::Int(9)));
  });
  std::vector<std::string> asked;
  EXPECT_TRUE(EventRecorder::WaitUntil([&] {
    for (const std::string& call : RunFrames(1)) asked.push_back(call);
    return std::ranges::count(asked, "getSubscribeList") > 0 &&
           std::ranges::count(asked, "getScheduleTicketList") > 0;
  }));
  server.join();
}

// Nobody confirms a relay, so those of the last minute are sent again after each login.
TEST_F(StoreUpdateTest, WhatNobodyMayHaveHeardIsToldAgain) {
  ChatServer chat;
  chat_server_ = chat.host();
  StartAgain();
  SignIn("7");
  MakeRoom();
  Chat draft;
  draft.text = "hi";
  sendChat(*store_, nullptr, room().get(), draft);
  server_.Answer("sendChat", R"("chat_info":{"id":"102","seq":3,"sender":{"uid":"7"}})");
  // Nobody has accepted the connection yet. An emoji can't be sent then and isn't made up for: its
  // type is missing from what both logins tell.
  EXPECT_FALSE(store_->SendLikeEmoji("20", 1));
  store_->SendViewerPresence("20", "30", true);

  // Returns the types of what is told after a login, up to that the user watches a class.
  const auto log_in = [&] {
    // The server's thread alone touches the types until join(); the test's loop looks only at
    // is_cut, which is atomic for that reason.
    std::vector<RelayType> types;
    std::atomic<bool> is_cut = false;
    std::thread server([&] {
      chat.Accept();
      chat.ReceiveFrame();
      chat.Send(ChatServer::Frame("\0"s + ChatServer::Int(9)));
      while (types.empty() || types.back() != RelayType::kWatching) {
        const std::string frame = chat.ReceiveFrame();
        // The room id "20" and its zero byte make up the 3, so the type is at 8. An id of another
        // length would shift it.
        constexpr size_t kTypeAt = 1 + 4 + 3;  // behind command, login id and room
        if (frame[0] == '\3') types.push_back(RelayType{static_cast<uint8_t>(frame[kTypeAt])});
      }
      chat.Disconnect();
      is_cut = true;
    });
    store_->Update(10);
    EXPECT_TRUE(EventRecorder::WaitUntil([&] {
      store_->Update(0.01f);
      return is_cut.load();
    }));
    server.join();
    return types;
  };
  EXPECT_THAT(log_in(), ElementsAre(RelayType::kChat, RelayType::kRead, RelayType::kWatching));
  // Sending them once doesn't strike them off, as the line may have been cut before anyone heard
  // them.
  EXPECT_THAT(log_in(), ElementsAre(RelayType::kChat, RelayType::kRead, RelayType::kWatching));
}

}  // namespace
}  // namespace quorli
