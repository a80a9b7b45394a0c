/*
 * Plays a manager who posts a quiz bank to a room, loses the server's answer and posts it again.
 * The room must get a single announcement. Each step answers the request that the step before has
 * caused, so their order matters.
 */
#include "app/core/screen/custom_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "tests/app/screens/chat/chat_fixture.h"
#include "texts/common.h"
#include "texts/quizzes.h"

namespace quorli {
namespace {

class RoomQuizzesTest : public ChatTest {
 protected:
  // The page must be declared first, because the chat is made as its child while the members are
  // initialised.
  TestPage& page_ = Open<TestPage>();
  ChatSessionUI& chat_ = MakeChild<ChatSessionUI>(page_, SessionType::kChannelRoom);
};

// The manager has read that it takes longer, and posts it again, or does something else.
TEST_F(RoomQuizzesTest, AQuizWhoseAnswerWasLostIsAnnouncedOnce) {
  server_.idempotency = "first";
  channel_->creator = store_.GetUid();
  chat_.SetChannel(channel_);
  chat_.SetChatSession(room_);
  chat_.SetActive(true);
  store_.Update(0);
  stage_.Wait(0.5f);
  Answer("getChatList");
  Do("click=PlusButton");
  stage_.Wait(0.5f);
  Do("click=" + GetText(Text::PostQuiz));
  stage_.Wait(1);
  Answer("getChannelQuizBankList", R"("quizbank_list":[{"id":"b1","name":"Tea","quizCount":4}])");
  const auto post = [this] {
    Do("click=Tea");
    Do("click=YesButton");
  };
  post();
  LoseAll("updatePostQuizBank");
  post();
  store_.Update(0);
  Answer("updatePostQuizBank");
  stage_.Wait(1);
  EXPECT_TRUE(chat_.IsVisible());
  EXPECT_THAT(*server_.Find("sendChat")->GetParam("text"), testing::HasSubstr("quiz:b1,Tea"));
  Answer("sendChat", R"("chat_info":{"id":"1009","seq":9})");
  // Both posts end in one answer, so a message for each of them would show up here as a second
  // sendChat.
  EXPECT_FALSE(server_.FindNext("sendChat"));
}

}  // namespace
}  // namespace quorli
