/*
 * Posts chat effects to an open room and reads the background colour to see which of them plays
 * and for how long. Play sends an effect through the manager and lets half a second pass before
 * the colour is read.
 */
#include "app/screens/chat/session/chat_session_ui.h"
#include "tests/app/screens/chat/chat_fixture.h"

namespace quorli {
namespace {

class RoomEffectsLookTest : public ChatTest {
 protected:
  void Play(const RefPtr<ChatSession>& room, const char* tint) {
    const auto effect = MakeRef<ChatFxEvent>();
    effect->duration = 2;
    effect->bg_color = tint;
    stage_.manager().PostEvent(UIEventId::kChatFxStarted, 0, ChatFxStart{room, effect});
    stage_.Wait(0.5f);
  }
  // Red, green and blue of a pixel beside the messages.
  std::array<int, 3> ReadBackground() {
    const PixelBuffer window = stage_.ReadPixels();
    const uint8_t* const pixel = window.Row(window.height / 2);
    return {pixel[0], pixel[1], pixel[2]};
  }
};

TEST_F(RoomEffectsLookTest, OnlyTheFirstEffectOfThisRoomPlaysAndThenEnds) {
  AddChats(1, 2);
  auto& screen = Open<ChatSessionUI>(SessionType::kChannelRoom);
  screen.SetChannel(channel_);
  screen.SetChatSession(room_);
  stage_.Wait(0.5f);
  const auto plain = ReadBackground();
  Play(MakeRef<ChatSession>(), "0xFF00FF00");
  EXPECT_EQ(ReadBackground(), plain);
  Play(room_, "0xFF0000FF");
  Play(room_, "0xFFFF0000");
  EXPECT_EQ(ReadBackground(), (std::array{255, 0, 0}));
  // The first effect began 1 second ago and lasts 2, so after 2.2 seconds it is over. Had the
  // second replaced it, that one would run until 2.5 and still tint the room here.
  stage_.Wait(1.2f);
  EXPECT_EQ(ReadBackground(), plain);
}

}  // namespace
}  // namespace quorli
