/*
 * Shares a stock's chart into a chat room, then types another stock's code there and opens it by a
 * press on the message. Both messages must turn up in the store's chat lists before the journey
 * goes on.
 */
#include "app/core/screen/custom_ui.h"
#include "tests/app/journey/journey_fixture.h"

namespace quorli {
namespace {

// Whether the server has stored such a message with that link.
bool IsStored(ContentType type, const std::string& link) {
  // Goes through the rooms one by one, so the message may be in a room other than the one on the
  // screen.
  for (const RefPtr<ChatSession>& room : GetGameCenter()->chat_sessions) {
    for (const auto& chat : room->chat_list) {
      if (chat->type == type && chat->text.find(link) != std::string::npos) return true;
    }
  }
  return false;
}

bool IsRoomScrolling() {
  // What scrolls is the parent of the input bar, so a room must be open.
  return static_cast<CustomUI*>(GetUIManager()->FindUI("ChatInputUI")->parent())
      ->GetScrollCtrl()
      .IsMoving();
}

TEST_F(JourneyTest, AChartIsSharedIntoARoomAndATypedCodeOpensAnother) {
  Companion member = StartAsReady([&](Visitor& user) {
    user.Click("聊天");
    user.Click("存股小島");
    user.Click("PlusButton");
    user.Click("個股走勢");
    user.See("想看哪一檔？");
    user.Type("1008");
    user.Click("小滿生技 (1008)");
    user.See("委買量");
    user.Click("OptionButton4");
    user.Click("SubmitButton");
    user.See("PlusButton");
    // The chart is a picture whose text carries the code.
    user.WaitUntil([] { return IsStored(ContentType::kPicture, "#1008"); });

    user.Type("#1002");
    user.Click("SendButton");
    user.WaitUntil([] { return IsStored(ContentType::kText, "#1002") && !IsRoomScrolling(); });
    user.Click("#1002");
    user.See("青嶼航運 1002");
    user.Click("行事曆");
    user.See("月營收公布");
  });
  EXPECT_TRUE(member.EndsWell());
}

}  // namespace
}  // namespace quorli
