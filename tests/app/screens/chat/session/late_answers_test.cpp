// With a slow server, answers arrive when the user is somewhere else.

#include "tests/app/screens/chat/session/session_fixture.h"
#include "tests/support/paths.h"

namespace quorli {
namespace {

// Keeps every event from the others, and never calls its base when a child hides.
class SelfishPage : public TestPage {
 public:
  using TestPage::TestPage;
  // Claims the end of an upload and returns false for the other events. Upload() puts this page on
  // top, so the outbox has to go on although the event is claimed here.
  bool OnEvent(const UIEvent& event) override { return event.id == UIEventId::kUploadFinished; }
  void OnChildHidden(UI&, DialogResult) override {}
};

// The parameter is an index into kCases, so gtest builds a fresh screen and server for each entry.
class LateAnswerTest : public ChatSessionTest, public testing::WithParamInterface<int> {
 public:
  struct Case {
    const char* name;
    void (LateAnswerTest::*run)();
  };

  void MemberCard() {
    Do("click=50,835");
    GoToOtherRoom();
    Answer("searchUsers", R"("user_list":[{"uid":"2","name":"小雪"}])");
    EXPECT_FALSE(IsShown("PopupMenuUI") || IsShown("ProfileLiteUI"));
  }
  void Refusal() {
    Write("一");
    GoToOtherRoom();
    Answer("sendChat", R"("state":5)");
    EXPECT_TRUE(chat_.IsEnabled()) << "a message box covers the other room";
    EXPECT_TRUE(GetOutgoing().at(0)->HasFailed());
  }
  // Channel 9 has no room yet, so the screen asks to join one. Room 80 is chosen before the answer
  // brings room 90, and the text must still go to 80.
  void Joining() {
    const auto unknown = MakeRef<Channel>();
    unknown->id = "9";
    chat_.SetChannel(unknown);
    GoToOtherRoom();
    Answer("joinChat", R"("session":{"id":"90","channel_id":"9","type":0})");
    Write("一");
    EXPECT_EQ(*server_.Find("sendChat")->GetParam("session_sn"), "80");
  }
  void Upload() {
    chat_.ShareDraft(MakeDraft({{.path = AssetArchiveFile(), .second_path = AssetArchiveFile()}}));
    chat_.SlideBack();
    stage_.Wait(1);
    Open<SelfishPage>();
    Answer("uploadFiles", R"("image_url":"https://a.example/1.png")");
    EXPECT_EQ(CountWaiting("sendChat"), 1);
  }
  // SelfishPage leaves OnChildHidden empty, so the answer has to reach the callback without help
  // from the page.
  void Question() {
    bool is_confirmed = false;
    Open<SelfishPage>().Confirm("好嗎？", [&] { is_confirmed = true; });
    stage_.Wait(0.5f);
    Do("click=YesButton");
    EXPECT_TRUE(is_confirmed);
  }

 private:
  // Both records are in the store before the screen gets them, and their ids 8 and 80 differ from
  // those of the fixture's channel.
  void GoToOtherRoom() {
    const auto channel = MakeRef<Channel>();
    const auto room = MakeRef<ChatSession>();
    channel->id = room->channel_id = "8";
    room->id = "80";
    store_.channels.Add(channel);
    store_.chat_sessions.Add(room);
    chat_.SetChannel(channel);
    chat_.SetChatSession(room);
  }
};

constexpr LateAnswerTest::Case kCases[] = {
    {"AMemberCardStaysInItsRoom", &LateAnswerTest::MemberCard},
    {"ARefusalStaysInItsRoom", &LateAnswerTest::Refusal},
    {"JoiningSwapsNoRoom", &LateAnswerTest::Joining},
    {"NoScreenStallsTheOutbox", &LateAnswerTest::Upload},
    {"AQuestionNeedsNoBaseClass", &LateAnswerTest::Question},
};

TEST_P(LateAnswerTest, BelongsToWhoeverAsked) { (this->*kCases[GetParam()].run)(); }

// The range ends at the size of kCases, so a new entry there runs without a change here. Names
// must be unique.
INSTANTIATE_TEST_SUITE_P(All, LateAnswerTest, testing::Range<int>(0, std::size(kCases)),
                         [](const auto& info) { return kCases[info.param].name; });

}  // namespace
}  // namespace quorli
