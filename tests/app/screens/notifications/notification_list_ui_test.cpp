/*
 * Checks where a click on a notification leads and when the notification leaves the list. Show
 * opens the list for a channel owner with the given records; a test then clicks a name and plays
 * the server, answering or failing each request in turn. The type, redeem_code and ids of a record
 * decide which call or screen follows, and tests put rooms into store_ beforehand where one should
 * be found. The last tests cover paging and messages that have yet to be loaded.
 */
#include "app/screens/notifications/notification_list_ui.h"

#include "app/backend/calls/notification_calls.h"
#include "app/backend/records/post.h"
#include "platform/service.h"
#include "tests/app/screens/channels/channel_fixture.h"
#include "texts/notifications.h"

namespace quorli {
namespace {

class NotificationListTest : public ChannelFixture {
 protected:
  // Takes the records as JSON objects separated by commas, without the brackets around them. The
  // slide comes before the answer, since opening the list is what sends the request.
  void Show(const std::string& notifications) {
    BeOwner();
    SlideTo(list_);
    Answer("getNotificationList", R"("list":[)" + notifications + "]");
  }

  NotificationListUI& list_ = MakeChild<NotificationListUI>(home_);
};

TEST_F(NotificationListTest, ACodeIsRedeemedOnlyAfterItsRewardsWereShown) {
  Show(R"({"id":"1","type":18,"name":"Gift","redeem_code":"HELLO"})");
  Click("Gift");
  // The record came without a status and counts as unread, so the click reports it as read.
  EXPECT_EQ(Sent("setNotificationStatus", "status"), "1");
  // With redeem 0 the server only tells what the code is worth; nothing is credited yet.
  EXPECT_EQ(Sent("redeemCode", "redeem"), "0");
  Answer("redeemCode", R"("event":{"coins":30,"rods":2})");
  EXPECT_THAT(ReadMessage(), testing::EndsWith("30 枚金幣、2 支釣竿"));
  // Reading the rewards closes the message, and that sends the code again with redeem 1.
  EXPECT_EQ(Sent("redeemCode", "redeem"), "1");
  Answer("redeemCode", R"("state":4)");
  EXPECT_EQ(ReadMessage(), GetText(Text::CodeExpired));
}

TEST_F(NotificationListTest, ACodeWhoseAnswerGotLostIsRedeemedOnce) {
  Show(R"({"id":"1","type":18,"status":1,"name":"Gift","redeem_code":"HELLO"})");
  Click("Gift");
  Answer("redeemCode", R"("event":{"coins":30})");
  ReadMessage();
  // The request fails after it may have reached the server, so the client cannot know whether the
  // code was used.
  server_.Fail("redeemCode");
  Settle();
  EXPECT_EQ(Sent("redeemCode", "redeem"), "1");
  // State 3 says that the code is used up. After a lost answer this counts as the user's own
  // success, so the message is Redeemed and not CodeAlreadyRedeemed.
  Answer("redeemCode", R"("state":3)");
  EXPECT_EQ(ReadMessage(), GetText(Text::Redeemed));
  // The total is taken from the server, 130, as the answer with state 3 names no reward to add.
  Answer("getUserData", R"("user":{"coins":130})");
  EXPECT_EQ(store_.user.coins, 130);
  Answer("setNotificationStatus");
  Do("see=" + GetText(Text::NoNotifications));
}

TEST_F(NotificationListTest, ACodeThatWasRedeemedBeforeLeavesTheList) {
  Show(R"({"id":"1","type":18,"status":1,"name":"Gift","redeem_code":"HELLO"})");
  Click("Gift");
  Answer("redeemCode", R"("state":3)");
  // There were no rewards to show, so the second request follows without a message in between.
  EXPECT_EQ(Sent("redeemCode", "redeem"), "1");
  Answer("redeemCode", R"("state":3)");
  // No answer was lost this time, so the same state 3 now means that the code had been used
  // earlier.
  EXPECT_EQ(ReadMessage(), GetText(Text::CodeAlreadyRedeemed));
  Answer("setNotificationStatus");
  Do("see=" + GetText(Text::NoNotifications));
}

TEST_F(NotificationListTest, ARequestThatAnotherManagerHasHandledLeavesTheList) {
  Show(R"({"id":"1","type":2,"status":1,"name":"Mei","sender_id":"5","channel_id":"7"})");
  Click("Mei");
  Click("YesButton");
  // State 11 stands for a request that is already dealt with. The user is told so, and the
  // notification goes as it would after a success.
  Answer("handleJoinRequest", R"("state":11)");
  ReadMessage();
  Answer("setNotificationStatus");
  AnswerAll("getNotificationList");
  Do("see=" + GetText(Text::NoNotifications));
}

TEST_F(NotificationListTest, AHandledRequestLeavesTheList) {
  Show(R"({"id":"1","type":2,"status":1,"name":"Mei","sender_id":"5","channel_id":"7"})");
  Click("Mei");
  Answer("searchUsers", R"("user_list":[{"uid":"5","name":"Mei","join_answer":"I grow basil"}])");
  Do("see=I grow basil");
  Click("YesButton");
  // The person to admit comes from sender_id of the notification.
  EXPECT_EQ(Sent("handleJoinRequest", "target_uid"), "5");
  Answer("handleJoinRequest");
  Answer("setNotificationStatus");
  Do("see=" + GetText(Text::NoNotifications));
}

// The picture comes after the answer.
TEST_F(NotificationListTest, ALongRequestWithAPictureCanBeRefused) {
  std::string answer;
  // The doubled backslash leaves an escape for the JSON parser, which makes 300 line breaks of it,
  // far more than a screen holds.
  for (int i = 0; i < 300; ++i) answer += "\\n";
  Show(R"({"id":"1","type":2,"status":1,"name":"Mei","sender_id":"5","channel_id":"7",
           "redeem_code":")" +
       answer + "\"}");
  Click("Mei");
  Answer("searchUsers", R"("user_list":[{"uid":"5","name":"Mei","join_image":"basil.png",
                           "join_answer":")" +
                            answer + "\"}]");
  const UI& card = *stage_.manager().FindUI("ReviewJoinerUI");
  EXPECT_TRUE(card.project().Find("JoinImagePanel")->visible());
  // The button has to stay above the lower edge of the screen, however long the answer is and even
  // after the picture has taken its room.
  EXPECT_LT(card.project().Find("NoButton")->bottom(), stage_.manager().GetScreenSize().height);
}

TEST_F(NotificationListTest, AChannelThatIsNotKnownYetIsFetched) {
  Show(R"({"id":"1","type":2,"status":1,"name":"Mei","sender_id":"5","channel_id":"9",
           "redeem_code":"I grow basil"})");
  Click("Mei");
  // Channel 9 is not in the store, so the card waits for this answer before it can open.
  Answer("searchChannels", R"("channel_list":[{"id":"9","grant_status":1}])");
  Do("see=I grow basil");
}

TEST_F(NotificationListTest, AClassOpensForWhoeverHasATicketAlsoWithoutItsChannel) {
  Show(R"({"id":"1","type":10,"status":1,"name":"Mei","channel_id":"9","content_id":"s1"})");
  Click("Mei");
  // One answer brings both the class and its channel, so no membership or earlier fetch is needed.
  Answer("getSchedule", R"("schedule":{"id":"s1","channel_id":"9","name":"Basil"},
                           "channel":{"id":"9","name":"Herbs"})");
  Do("see=Herbs");
}

TEST_F(NotificationListTest, APrivateMessageLeadsToWhoHasWrittenIt) {
  for (const char* member : {"Ann", "Bob"}) {
    // Both rooms belong to channel 7 and have the same type. Their creator is the one thing that
    // matches a sender, so a lookup by channel alone would open the wrong room for one of them.
    const auto room = MakeRef<ChatSession>();
    room->id = std::string("room of ") + member;
    room->channel_id = "7";
    room->type = SessionType::kOwnerRoom;
    room->creator = member;
    store_.chat_sessions.Add(room);
  }
  Show(R"({"id":"1","type":7,"status":1,"name":"Ann","sender_id":"Ann","channel_id":"7"},
          {"id":"2","type":7,"status":1,"name":"Bob","sender_id":"Bob","channel_id":"7"})");
  for (const std::string member : {"Ann", "Bob"}) {
    Click(member);
    EXPECT_EQ(Sent("getChatList", "session_sn"), "room of " + member);
    // Goes back to the list, where the next name can be clicked.
    stage_.manager().PostEvent(UIEventId::kBackRequested);
    Settle();
  }
}

TEST_F(NotificationListTest, NewsLeadToWhatTheyAreAbout) {
  const auto room = MakeRef<ChatSession>();
  room->id = "lesson";
  room->channel_id = "7";
  room->type = SessionType::kScheduleRoom;
  store_.chat_sessions.Add(room);
  // Report and Price share type 15, so redeem_code has to decide: "room lesson" opens that room,
  // "question b q" asks for quiz q and "price" shows the channel's price.
  Show(R"({"id":"1","type":15,"name":"Report","channel_id":"7","content_id":"5",
       "redeem_code":"room lesson"},
          {"id":"2","type":1,"name":"Doubt","channel_id":"7","redeem_code":"question b q"},
          {"id":"3","type":15,"name":"Price","channel_id":"7","redeem_code":"price"})");
  // Set after Show, so that nothing BeOwner does to the channel can replace these values.
  channel_->price = 99;
  channel_->creator = "2";
  Click("Report");
  EXPECT_EQ(Sent("getChatList", "session_sn"), "lesson");
  stage_.manager().PostEvent(UIEventId::kBackRequested);
  Settle();
  Click("Doubt");
  EXPECT_EQ(Sent("getQuizResponse", "quiz_id"), "q");
  Answer("getQuizResponse", R"("response_list":[{"uid":"5","reason":"two answers fit"}])");
  Do("see=two answers fit");
  stage_.manager().PostEvent(UIEventId::kBackRequested);
  Settle();
  Click("Price");
  Do("see=99");
}

TEST_F(NotificationListTest, AnAnswerLeadsToItsPlaceInATopicThatIsNotKnownYet) {
  Show(R"({"id":"1","type":1,"name":"Mei","channel_id":"7","content_id":"160",
           "redeem_code":"topic 100"})");
  const auto topic = [](int id, const std::string& members) {
    return R"({"channel_id":"7","id":")" + std::to_string(id) + "\"," + members + "}";
  };
  Click("Mei");
  EXPECT_EQ(Sent("getTopicList", "first_topic_sn"), "100");
  Answer("getTopicList", R"("topic_list":[)" + topic(100, R"("child_count":70)") + "]");
  Settle();
  EXPECT_EQ(Sent("getTopicList", "root_topic_sn"), "100");
  // Reply 160 is the 60th of 70. A request for fewer than the topic's child_count could miss it.
  EXPECT_GE(std::stoi(Sent("getTopicList", "max_count")), 70);
  std::string replies = topic(101, R"("root_id":"100")");
  for (int id = 102; id <= 170; ++id) {
    replies += "," + topic(id, R"("root_id":"100","text":"line )" + std::to_string(id) + "\"");
  }
  Answer("getTopicList", R"("topic_list":[)" + replies + "]");
  Settle();
  Do("see=line 160");

  stage_.manager().PostEvent(UIEventId::kBackRequested);
  Settle();
  // The topic is forgotten, so the second click has to ask the server again and finds it gone; the
  // list then stays where it is.
  channel_->topics.Clear();
  Click("Mei");
  Answer("getTopicList", R"("topic_list":[])");
  Settle();
  EXPECT_TRUE(list_.IsVisible()) << "it is gone";
}

TEST_F(NotificationListTest, AsksOnceForWhatCameBeforeTheOldest) {
  Show(R"({"id":"1","status":1,"name":"Mei"})");
  Do("hover=300,300");
  // The expected number of requests per turn of the wheel: the first asks for older ones, and the
  // empty answer keeps the second from asking again.
  for (const int asked : {1, 0}) {
    Do("wheel=-1");
    Settle();
    EXPECT_EQ(std::ranges::count(server_.waiting(), "getNotificationList"), asked);
    if (asked) Answer("getNotificationList");
  }
}

TEST_F(NotificationListTest, KeepsThePagesThatWereReadWhenItIsFetchedAnew) {
  const auto list = [](int first, int last) {
    std::string text = R"({"id":")" + std::to_string(first) + "\"}";
    for (int id = first + 1; id <= last; ++id) text += R"(,{"id":")" + std::to_string(id) + "\"}";
    return text;
  };
  Show(list(150, 199));
  // Fetches the page before 150 as scrolling would. The refresh must then cover 50 + 30 = 80.
  getNotificationList(store_, 50, store_.notifications.FindById("150").get());
  Answer("getNotificationList", R"("list":[)" + list(120, 149) + "]");
  PostServiceEvent(UIEventId::kRefreshRequested);
  Settle();
  EXPECT_EQ(Sent("getNotificationList", "max_notif_count"), "80");
}

TEST_F(NotificationListTest, AMentionOpensItsRoomAtAMessageThatIsNotLoadedYet) {
  const auto room = MakeRef<ChatSession>();
  room->id = "r";
  room->channel_id = "7";
  const auto older = MakeRef<Chat>();
  older->id = "10";
  older->seq = 1;
  room->chat_list.Add(older);
  store_.chat_sessions.Add(room);
  Show(R"({"id":"1","type":16,"status":1,"name":"Mei","channel_id":"7","content_id":"50"})");
  Click("Mei");
  EXPECT_EQ(Sent("getChatList", "session_sn"), "r");
  // The room opens at once, before its messages have come.
  EXPECT_FALSE(list_.IsVisible());
  std::string chats = R"("chat_list":[)";
  for (int id = 11; id < 99; ++id) {
    const std::string number = std::to_string(id);
    // The seq runs on from the one message that is known: id 11 gets 2, id 98 gets 89, so there is
    // no gap after seq 1.
    chats += R"({"id":")" + number + R"(","text":"line )" + number + R"(","seq":)" +
             std::to_string(id - 9) + "},";
  }
  // Turns the comma after the last record into the closing bracket.
  chats.back() = ']';
  Answer("getChatList", chats);
  Settle();
  Do("see=line 50");
}

}  // namespace
}  // namespace quorli
