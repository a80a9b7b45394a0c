/*
 * Follows a room of a channel with a price, from being locked to being paid for and locked again.
 * The fixture slides the room in with two messages without text, and the offer to buy comes up.
 * Tests then answer the order and check whether the room stays, what it fetches and when the offer
 * returns.
 */
#include "app/backend/records/schedule.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "tests/app/screens/chat/chat_fixture.h"
#include "tests/support/sight.h"

namespace quorli {
namespace {

// The user hasn't paid, and the server has withheld what was said.
class LockedRoomTest : public ChatTest {
 protected:
  LockedRoomTest() {
    channel_->price = 99;
    for (const int number : {1, 2}) AddChat(number, "");
    screen_.SetChannel(channel_);
    screen_.SetChatSession(room_);
    page_.SlideOutTo(screen_);
    stage_.Wait(1);
    Answer("getChatList");
  }

  TestPage& page_ = Open<TestPage>();
  ChatSessionUI& screen_ = MakeChild<ChatSessionUI>(page_, SessionType::kChannelRoom);
};

TEST_F(LockedRoomTest, IsLeftWhenTheOfferIsDeclined) {
  Do("click=CloseButton");
  stage_.Wait(1);
  EXPECT_TRUE(page_.IsVisible());
}

TEST_F(LockedRoomTest, FetchesWhatWasWithheldOnceItIsPaidFor) {
  Do("click=BuyButton");
  Answer("addSubscription", R"("subscription":{"id":"s","channel_id":"7","type":3,"status":1})");
  ReadMessage();
  store_.Update(0);
  stage_.Wait(0.1f);
  // Both messages are there already but empty, so the room asks again from the first one on.
  EXPECT_EQ(*server_.Find("getChatList")->GetParam("first_chat_sn"), "1001");
  Answer("getChatList", R"("chat_list":[{"id":"1001","seq":1,"text":"秘密"}])");
  Do("see=秘密");
}

TEST_F(LockedRoomTest, StaysOpenForWhoeverHasPaidElsewhere) {
  Do("click=BuyButton");
  // State 4 means that there is a subscription already, so the room stays and asks for the list
  // that unlocks it.
  Answer("addSubscription", R"("state":4)");
  ReadMessage();
  stage_.Wait(1);
  EXPECT_TRUE(screen_.IsVisible());
  Answer("getSubscribeList", R"("list":[{"id":"s","channel_id":"7","type":3,"status":1}])");
  EXPECT_FALSE(screen_.IsContentLocked());
}

TEST_F(LockedRoomTest, IsLockedAgainWhenTheSubscriptionEnds) {
  Do("click=BuyButton");
  Answer("addSubscription", R"("subscription":{"id":"s","channel_id":"7","type":3,"status":1})");
  ReadMessage();
  channel_->is_unlock = true;  // as the server has said before it ends
  // The server's answer is dated 2 seconds back and the end, set below, 1 second back. The answer
  // is then older than the end, so its is_unlock no longer keeps the room open.
  store_.channels.answer_time = AddSeconds(LocalTimeNow(), -2);
  stage_.Wait(1);
  EXPECT_FALSE(screen_.IsContentLocked());
  EXPECT_TRUE(screen_.IsEnabled());
  Subscription& ended = *store_.subscriptions.FindById("s");
  ended.type = SubscriptionType{1};
  ended.end_time = AddSeconds(LocalTimeNow(), -1);
  stage_.Wait(1);
  EXPECT_TRUE(screen_.IsContentLocked());
  Do("see=BuyButton");
}

// It would cover what the user is being asked, and answering the one might end the other.
TEST_F(LockedRoomTest, OffersNothingOverAQuestion) {
  Do("click=CloseButton");
  stage_.Wait(1);
  // While the channel is free the room opens without an offer, so the question is there first.
  channel_->price = 0;
  page_.SlideOutTo(screen_);
  stage_.Wait(1);
  screen_.Tell(ScreenText("問題"));
  stage_.Wait(1);
  channel_->price = 99;
  stage_.Wait(1);
  EXPECT_FALSE(FindInSight(stage_.manager().desktop(), "BuyButton", Wish::kSee));
  ReadMessage();
  stage_.Wait(1);
  Do("see=BuyButton");
}

}  // namespace
}  // namespace quorli
