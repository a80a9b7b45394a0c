/*
 * Feeds the store with scripted server answers and relayed chat messages and checks which desktop
 * notifications DesktopNews leaves on show. A test first changes the store through AnswerRooms,
 * AnswerNotifications or one of the Hear helpers. Expect then runs an Update and waits until the
 * desktop's list is the given one, in the same order. The desktop also keeps a history, which
 * reveals whether something was told twice or only for a moment. Click goes the other way, from a
 * notification to the screen behind it.
 */
#include "app/main/desktop_news.h"

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/notification_calls.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/screen_routes.h"
#include "kit/base/date_time.h"
#include "kit/base/string_list.h"
#include "messenger/buddy_chat.h"
#include "platform/linux/desktop/app_notification_imp.h"
#include "platform/linux/web/web_view_dialog_imp.h"
#include "platform/service.h"
#include "tests/app/core/screen_fixture.h"
#include "tests/support/event_recorder.h"
#include "tests/support/notification_desktop.h"
#include "tests/support/test_window.h"

namespace quorli {
namespace {

using testing::ElementsAre;

// The user is "7", in the channels Island and Quiet; the latter may not notify them. Each has a
// room.
class DesktopNewsTest : public ScreenTest {
 protected:
  // The services are installed before DesktopNews is made. What is answered here is the starting
  // point and no news: the two unread messages of room 20 and notification 500 aren't told, so a
  // test's first message counts as one.
  DesktopNewsTest() {
    AppNotification::Install(std::make_unique<AppNotificationImp>());
    WebViewDialog::Install(std::make_unique<WebViewDialogImp>());
    news_ = std::make_unique<DesktopNews>();
    MainFrameUI::SetRoutes(MakeScreenRoutes());
    SignIn("7");
    stage_.Wait(0.1f);
    MainFrameUI::Enter();
    Answer("searchChannels", R"("channel_list":[
        {"id":"10","name":"Island","grant_status":1,"notif_status":1},
        {"id":"11","name":"Quiet","grant_status":1,"notif_status":0}])");
    news_->Update(1);
    AnswerRooms("");
    AnswerNotifications(R"({"id":"500","type":1,"name":"old","text":"news"})");
    news_->Update(1);
  }
  // The news goes while the services are still installed; left to the member's own destruction, it
  // would outlive them.
  ~DesktopNewsTest() override {
    news_.reset();
    RemoveServices();
  }

  // The text in more is put right behind room 21, so it has to begin with a comma. The list is
  // requested here as well, so that there is a call to answer.
  void AnswerRooms(const std::string& more) {
    getChatSessionList(store_, nullptr);
    Answer("getChatSessionList", R"("session_list":[
        {"id":"20","channel_id":"10","type":0,"last_chat_seq":5,"last_read_seq":3,"unread_count":2,
         "last_read_chat":"103"},
        {"id":"21","channel_id":"11","type":0,"last_chat_seq":1,"last_read_seq":1,
         "last_read_chat":"101"})" + more +
                                     "]");
  }
  void AnswerNotifications(const std::string& list) {
    getNotificationList(store_, 50, nullptr);
    Answer("getNotificationList", R"("list":[)" + list + "]");
  }
  void Hear(RelayType type, const std::string& body, const std::string& sender = "8") {
    BuddyChatMessage message;
    message.type = type;
    message.sender = sender;
    message.body = body;
    store_.ApplyMessage(message);
  }
  // The id of a message is 100 plus its seq, which makes seq 6 the chat "106". The rooms'
  // last_read_chat and the content_id of mentions follow the same count.
  void HearChat(int seq, const std::string& text, const std::string& room = "20",
                const std::string& uid = "8") {
    Hear(RelayType::kChat,
         "<chat><session_sn>" + room + "</session_sn><id>" + std::to_string(100 + seq) +
             "</id><seq>" + std::to_string(seq) + "</seq><text>" + text + "</text><display_text>" +
             text + "</display_text><sender><uid>" + uid + "</uid><name>Mei</name></sender></chat>",
         uid);
  }
  // The sender is the user, "7", as when the room is read on another device. It covers all up to
  // seq, in room 20 only.
  void ReadElsewhere(int seq) {
    Hear(RelayType::kRead,
         "<read><session_sn>20</session_sn><chat_sn>" + std::to_string(100 + seq) +
             "</chat_sn><seq>" + std::to_string(seq) + "</seq></read>",
         "7");
  }
  // Whole lists are compared, so one too many fails as well as one missing. The wait is needed
  // because the notifier does its work later than Update.
  void Expect(const std::vector<std::string>& shown) {
    news_->Update(1);
    EXPECT_TRUE(EventRecorder::WaitUntil([&] { return desktop_.shown() == shown; }))
        << testing::PrintToString(desktop_.shown());
  }
  // The notifier does one thing after the other, so once this is there, so is all before.
  void ExpectNothing() {
    news_->Update(1);
    AppNotification::GetInstance().ScheduleNotification(999, "end", LocalTimeNow());
    EXPECT_TRUE(EventRecorder::WaitUntil([&] { return !desktop_.shown().empty(); }));
    // The history is checked and not what is on show, so that a notification which came and went
    // at once is found too.
    EXPECT_THAT(desktop_.history(), ElementsAre("end: "));
    AppNotification::GetInstance().CancelNotification(999);
  }
  // Screens that are still kept but hidden are passed over; null means that no room is visible.
  const ChatSessionUI* GetOpenRoom() {
    for (UI* screen : stage_.manager().screens()) {
      auto* const room = dynamic_cast<ChatSessionUI*>(screen);
      if (room && room->IsVisible()) return room;
    }
    return nullptr;
  }
  // Clicks a notification and waits for the screen to which it leads.
  void Click(const std::string& beginning) {
    // The window is made inactive first, so that its becoming active proves that the click was
    // handled.
    window_.is_active = false;
    desktop_.Click(beginning);
    EXPECT_TRUE(EventRecorder::WaitUntil([this] { return window_.is_active; }));
    stage_.Wait(1);
  }

  NotificationDesktop desktop_;
  TestWindow window_;
  std::unique_ptr<DesktopNews> news_;
};

TEST_F(DesktopNewsTest, EachRoomHasOneThatGoesWhenItWasRead) {
  window_.is_active = false;
  HearChat(6, "hello");
  Expect({"社群「Island」: 成員「Mei」：hello"});
  // Both arrive before the next Update, so they make one notification together: it replaces the
  // first, counts 3 and quotes the last. That is why the history holds two entries and not three.
  HearChat(7, "is anybody");
  HearChat(8, "here?");
  Expect({"社群「Island」（3 則新訊息）: 成員「Mei」：here?"});
  EXPECT_EQ(desktop_.history().size(), 2u);
  // The second notification replaced the first without calling for attention again.
  EXPECT_EQ(window_.calls_for_attention, 1);
  ReadElsewhere(8);
  Expect({});
  // Reading up to 8 has ended the old count, so this is one message and has no number.
  HearChat(9, "again");
  Expect({"社群「Island」: 成員「Mei」：again"});
  // The sender is the channel's own id, so the text stands without a member's name.
  HearChat(10, "welcome", "20", /*the community's*/ "10");
  Expect({"社群「Island」（2 則新訊息）: welcome"});
  Hear(RelayType::kChatRemoved, "<chat><session_sn>20</session_sn><chat_sn>110</chat_sn></chat>");
  Hear(RelayType::kChatRemoved, "<chat><session_sn>20</session_sn><chat_sn>109</chat_sn></chat>");
  Expect({});
}

TEST_F(DesktopNewsTest, WhatIsLeftIsToldAgainWhenTheLastWasTakenBack) {
  const auto take_back = [this](int seq) {
    Hear(RelayType::kChatRemoved, "<chat><session_sn>20</session_sn><chat_sn>" +
                                      std::to_string(100 + seq) + "</chat_sn></chat>");
  };
  HearChat(6, "call me");
  HearChat(7, "now");
  HearChat(8, "wrong room");
  Expect({"社群「Island」（3 則新訊息）: 成員「Mei」：wrong room"});
  // With 8 gone, 6 and 7 are left: the number falls to 2 and the quoted text goes back to that of
  // 7.
  take_back(8);
  Expect({"社群「Island」（2 則新訊息）: 成員「Mei」：now"});
  // Reading 6 leaves only 7, and taking that back leaves nothing to tell.
  ReadElsewhere(6);
  take_back(7);
  Expect({});
}

// Nothing is quoted that may be taken back.
TEST_F(DesktopNewsTest, ManyAreToldAsOneThatNamesTheirSenders) {
  // With "!" behind those that were read.
  const auto notify = [this](const std::string& ids) {
    // "B4!" becomes name B, id 514 and status 1. Without the "!", id[2] is the terminating null of
    // the string, which gives status 0.
    std::string list;
    for (const std::string& id : SplitText(ids, ' ')) {
      list += (list.empty() ? "" : ",") + (R"({"type":9,"name":")" + id.substr(0, 1)) +
              R"(","text":"secret","id":"51)" + id[1] + R"(","status":)" + (id[2] ? "1}" : "0}");
    }
    AnswerNotifications(list);
  };
  // The number counts notifications and not people. In the order of their ids they come from A, C,
  // A, C and B, and each name is given once.
  const std::string all = "5 則新通知: A、C、B";
  notify("B4 C3 A2 C1 A0");
  Expect({all});
  // Two of the five have been read, yet the common notification stays as it was, still with the
  // number 5.
  notify("B4! C3 A2! C1 A0");
  Expect({all});
  // 515 is new and comes alone, so it is quoted in a notification of its own.
  notify("B5 C3 A2! C1");
  Expect({all, "B: secret"});
  // Now none of the five is unread in the list, and their common notification goes.
  notify("B5 C3! A2! C1!");
  Expect({"B: secret"});
  EXPECT_THAT(desktop_.history(), testing::SizeIs(2));
}

TEST_F(DesktopNewsTest, SomeNewsIsNone) {
  store_.blocked_users.ReadNode([] {
    DocNode list;
    list.ReadXml("<l><o><uid>9</uid></o></l>");
    return list;
  }());
  store_.ApplyBlockedUsers();
  // Each of these three has its own reason to be passed over: "7" is the user, "9" is blocked, and
  // room 21 is in the channel with notif_status 0.
  HearChat(6, "my own from elsewhere", "20", "7");
  news_->Update(1);
  HearChat(7, "from a blocked one", "20", "9");
  HearChat(2, "in a channel that may not notify", "21");
  ExpectNothing();
}

TEST_F(DesktopNewsTest, AClickLeadsToTheRoomWhichIsNoNewsThen) {
  HearChat(6, "hello");
  Expect({"社群「Island」: 成員「Mei」：hello"});
  Click("社群「Island」");
  ASSERT_TRUE(GetOpenRoom());
  EXPECT_EQ(GetOpenRoom()->session()->id, "20");
  AnswerAll("getChatList");
  // The room is open in an active window, so this counts as seen. The next message comes to the
  // same room with the window inactive and is told, without counting this one.
  HearChat(7, "you are here");
  stage_.Wait(1);
  Expect({});
  window_.is_active = false;
  HearChat(8, "and now?");
  Expect({"社群「Island」: 成員「Mei」：and now?"});
}

TEST_F(DesktopNewsTest, AClickAsksForTheFormBehindTheOpenScreen) {
  CustomUI& home = MainFrameUI::GetPage(FramePage::kHome);
  auto& form = MakeChild<TestPage>(home, "gallery_form.xml");
  home.SlideOutTo(form);
  stage_.Wait(1);
  Do("click=NameEdit");
  Do("type=half");
  // Another page covers the form, so the text typed there is out of sight when the notification is
  // clicked.
  form.SlideOutTo(MakeChild<TestPage>(form));
  stage_.Wait(1);
  HearChat(6, "hello");
  Expect({"社群「Island」: 成員「Mei」：hello"});
  Click("社群「Island」");
  // The room doesn't open while the question about the typed text is still to be answered.
  EXPECT_FALSE(GetOpenRoom());
  EXPECT_EQ(ReadMessage(), GetText(Text::AskDiscardInput));
  stage_.Wait(1);
  EXPECT_TRUE(GetOpenRoom());
}

TEST_F(DesktopNewsTest, WhoeverIsLetInHearsOfItAndOfTheNewRoom) {
  AnswerNotifications(R"({"id":"500","type":1,"name":"old","text":"news"},
      {"id":"501","type":1,"channel_id":"10","sender_id":"8","name":"Mei","text":"You are in"})");
  AnswerRooms(R"(,{"id":"22","channel_id":"10","type":0,"last_chat_seq":4,"last_read_seq":2,
      "unread_count":2,"last_chat_text":"welcome"})");
  // Room 22 isn't told yet: its entry in the list has the text of the last message but not who
  // sent it. The answer to getChatList brings the sender, and then the room follows.
  Expect({"成員「Mei」: You are in"});
  Answer("getChatList", R"("chat_list":[{"id":"103","seq":3,"sender":{"uid":"8"}},
      {"id":"104","seq":4,"display_text":"welcome","sender":{"uid":"8","name":"Mei"}}])");
  Expect({"成員「Mei」: You are in", "社群「Island」（2 則新訊息）: 成員「Mei」：welcome"});
  Click("成員「Mei」");
  EXPECT_TRUE(GetOpenRoom() && GetOpenRoom()->is_board());
  // The click also reports the notification to the server. Afterwards only the news of the room is
  // left.
  server_.Answer("setNotificationStatus");
  DrainMainThreadWork();
  Expect({"社群「Island」（2 則新訊息）: 成員「Mei」：welcome"});
}

// Also where the rest isn't told.
TEST_F(DesktopNewsTest, AMentionIsToldOnceInItsOwnWordsUntilItWasSeen) {
  AnswerNotifications(R"({"id":"501","type":16,"channel_id":"11","content_id":"102","name":"Quiet",
      "text":"@you"})");
  // This is the message that notification 501 speaks of, as content_id 102 is seq 2. It is told
  // through the mention, while the next one stays silent with its channel.
  HearChat(2, "@you", "21");
  HearChat(3, "and so on", "21");
  Expect({"社群「Quiet」: @you"});
  const std::string answer =
      R"({"id":"502","type":16,"channel_id":"10","content_id":"106","name":"Island","text":"no"})";
  AnswerNotifications(answer);
  HearChat(6, "no");
  Expect({"社群「Quiet」: @you", "社群「Island」: no"});
  // Only this message counts for the room, as 106 was told as a mention; hence there is no number.
  HearChat(7, "👍");
  Expect({"社群「Quiet」: @you", "社群「Island」: no", "社群「Island」: 成員「Mei」：👍"});
  // The server keeps only the latest of somebody's answers.
  AnswerNotifications(R"({"id":"503","type":16,"channel_id":"10","content_id":"108",
      "name":"Island","text":"yes"})");
  // 503 has taken the place of 502 in the server's list, but "no" stays on show until the room is
  // opened.
  HearChat(8, "yes");
  Expect({"社群「Quiet」: @you", "社群「Island」: no", "社群「Island」: 成員「Mei」：👍",
          "社群「Island」: yes"});
  Click("社群「Island」: no");
  AnswerAll("getChatList");
  stage_.Wait(1);
  ASSERT_TRUE(GetOpenRoom());
  EXPECT_EQ(GetOpenRoom()->session()->id, "20");
  // Opening the room removes all three of Island's notifications at once, not just the clicked
  // one.
  Expect({"社群「Quiet」: @you"});
}

TEST_F(DesktopNewsTest, WhatIsSaidToTheUserAloneIsToldFromASilencedChannel) {
  AnswerRooms(R"(,{"id":"23","channel_id":"11","type":1,"creator":"8","name":"Mei",
      "last_read_seq":0})");
  // Rooms 23 and 21 are in the same silenced channel. The one of type 1 is told, under the names
  // of both the member and the channel.
  HearChat(1, "psst", "23");
  HearChat(2, "hello all", "21");
  Expect({"成員「Mei - Quiet」: psst"});
}

TEST_F(DesktopNewsTest, WhoeverReadsOneThingIsNotToldOfTheOthersAgain) {
  // The first entry is left open at its status, so that "0}" or "1}" completes it as unread or
  // read.
  const std::string one = R"({"id":"501","type":9,"name":"A","text":"1","status":)";
  const std::string two = R"(,{"id":"502","type":9,"name":"B","text":"2"})";
  AnswerNotifications(one + "0}" + two);
  Expect({"A: 1", "B: 2"});
  AnswerNotifications(one + "1}" + two);
  Expect({"B: 2"});
  for (const int seq : {6, 7, 8}) HearChat(seq, "line " + std::to_string(seq));
  const std::string room = "社群「Island」（3 則新訊息）: 成員「Mei」：line 8";
  Expect({"B: 2", room});
  // One of the three is still unread. The notification stays word for word, since a new number
  // would be told as news.
  ReadElsewhere(7);
  Expect({"B: 2", room});
  ReadElsewhere(8);
  Expect({"B: 2"});
  // These are A, B and the room, each told once.
  EXPECT_THAT(desktop_.history(), testing::SizeIs(3));

  std::string many;
  for (const char* id : {"513", "512", "511", "510"}) {
    many += std::string(R"({"id":")") + id + R"(","type":9,"name":"C","text":")" + id + "\"},";
  }
  AnswerNotifications(many + one + "1}" + two);
  // The four new ones are put together, while B, which is on show already, isn't drawn into their
  // number.
  Expect({"B: 2", "4 則新通知: C"});
}

TEST_F(DesktopNewsTest, RemindersComeOnceAndLeadToTheClass) {
  // Two seconds ahead is near enough to come while Expect waits; the other time is far beyond the
  // test.
  const std::tm soon = AddSeconds(LocalTimeNow(), 2);
  const std::tm later = AddSeconds(soon, 1000);
  news_->SetReminders({{soon, "Tea begins", "30"}, {later, "Cake begins", "31"}});
  Expect({"Tea begins: "});
  // The list of classes comes anew, and others take the free places.
  news_->SetReminders({{later, "Cake begins", "31"}, {later, "Soup begins", "32"}});
  // Class 30 returns at the same time with other words and isn't told again, so neither the words
  // nor the place in the list decide what is new.
  news_->SetReminders({{soon, "Tea has begun", "30"}, {later, "Cake begins", "31"}});
  Expect({"Tea begins: "});
  Click("Tea");
  ASSERT_TRUE(server_.Find("getSchedule"));
  EXPECT_EQ(*server_.Find("getSchedule")->GetParam("schedule_sn"), "30");
  news_.reset();  // the program starts again
  news_ = std::make_unique<DesktopNews>();
  // The new object still knows that class 30 had its reminder, so this is kept outside of
  // DesktopNews itself. Class 32 at the same time had none and is told.
  news_->SetReminders({{soon, "Tea has begun", "30"}, {soon, "Soup begins", "32"}});
  Expect({"Soup begins: "});
  EXPECT_THAT(desktop_.history(), ElementsAre("Tea begins: ", "Soup begins: "));
}

}  // namespace
}  // namespace quorli
