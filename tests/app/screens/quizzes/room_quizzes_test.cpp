#include <algorithm>

#include "app/core/screen/custom_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "tests/app/screens/chat/chat_fixture.h"
#include "texts/common.h"
#include "texts/quizzes.h"

namespace quorli {
namespace {

class RoomQuizzesTest : public ChatTest {
 protected:
  int CountWaiting(const char* call) {
    return static_cast<int>(std::ranges::count(server_.waiting(), call));
  }

  TestPage& page_ = Open<TestPage>();
  ChatSessionUI& chat_ = MakeChild<ChatSessionUI>(page_, SessionType::kChannelRoom);
};

// Whoever posts it still reads that nobody knows, has closed that and posts it again, or has left.
TEST_F(RoomQuizzesTest, AQuizThatTurnsOutToBePostedIsAnnouncedOnce) {
  enum class Manager { kReads, kPostsAgain, kHasLeft };
  server_.idempotency = "first";
  channel_->creator = store_.GetUid();
  chat_.SetChannel(channel_);
  chat_.SetChatSession(room_);
  chat_.SetActive(true);
  store_.Update(0);
  stage_.Wait(0.5f);
  Answer("getChatList");
  for (const Manager manager : {Manager::kReads, Manager::kPostsAgain, Manager::kHasLeft}) {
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
    const auto& banks = static_cast<CustomUI&>(*chat_.FindChildDeep("EditQuizBankUI"));
    while (!banks.GetQuestion()) {
      ASSERT_EQ(CountWaiting("updatePostQuizBank"), 1);
      server_.Fail("updatePostQuizBank");
      stage_.Wait(1);
      store_.Update(0);
    }
    if (manager != Manager::kReads) Do("click=OkButton");
    if (manager == Manager::kPostsAgain) post();
    if (manager == Manager::kHasLeft) Do("key=escape");
    stage_.Wait(11);
    store_.Update(0);
    Answer("updatePostQuizBank");
    stage_.Wait(1);
    EXPECT_TRUE(chat_.IsVisible());
    ASSERT_EQ(CountWaiting("sendChat"), 1);
    EXPECT_THAT(*server_.Find("sendChat")->GetParam("text"), testing::HasSubstr("quiz:b1,Tea"));
    Answer("sendChat", R"("chat_info":{"id":"1009","seq":9})");
    EXPECT_EQ(CountWaiting("sendChat"), 0);
  }
}

}  // namespace
}  // namespace quorli
