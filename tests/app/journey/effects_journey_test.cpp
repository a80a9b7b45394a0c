/*
 * Checks two ways in which chat answers with effects: a message that sets one off in the program,
 * and a gift sold in an overlay that a host drives. Both run as the ready account against the test
 * server. They wait for data in the store before they act, since chats, effects and prices arrive
 * after sign-in.
 */
#include "app/screens/live_overlay/live_chat_ui.h"
#include "app/screens/live_overlay/overlay_host.h"
#include "tests/app/journey/journey_fixture.h"

namespace quorli {
namespace {

TEST_F(JourneyTest, AMemberAnswersGoodNewsWithAnEffect) {
  struct Watcher : UI {
    const char* GetClassName() const override { return "Watcher"; }
    bool OnEvent(const UIEvent& event) override {
      // Data gives null for events that carry something else. Returning false lets the event go on
      // to its other receivers.
      if (const auto* start = event.Data<ChatFxStart>()) model = start->effect->fg_fx_name;
      return false;
    }
    std::string model;
  };
  Companion program = StartAsReady([](Visitor& user) {
    Watcher* watcher = nullptr;
    user.RunBetweenFrames([&] {
      watcher = &GetUIManager()->Create<Watcher>();
      watcher->LoadProject("backgroundui.xml");
    });
    user.Click("聊天");
    user.Click("存股小島");
    // The message can only set off an effect that the store already knows.
    user.WaitUntil([] { return !GetGameCenter()->chat_effects.empty(); });
    WaitForChatServer(user);
    user.WriteInto("說點什麼", "我考上了");
    user.Click("SendButton");
    user.WaitUntil([&] { return watcher->model == "fx_confetti"; });
    user.Do("wait=0.5");
  });
  EXPECT_TRUE(program.EndsWell());
}

TEST_F(JourneyTest, AHostedOverlaySellsAGiftAlsoAfterItsSurfaceWasLost) {
  Companion program = StartAsReady([](Visitor& user) {
    GameCenter& store = *GetGameCenter();
    OverlayHost host;
    int32_t coins = 0;
    int chat_height = 0;
    user.WaitUntil([&] { return !store.chat_sessions.empty(); });
    user.RunBetweenFrames([&] {
      // Takes the first session, which is why the visit waited for the list to fill.
      LiveChatUI::SetSession(*store.chat_sessions.begin());
      host.ShowOverlayHost(375, 667);
      host.TickOverlayHost();
    });
    user.WaitUntil([&] { return store.one_time_emoji_price > 0; });
    user.RunBetweenFrames([&] {
      coins = store.user.coins;
      // The surface goes and comes back before the gift panel is opened, so the sale happens on
      // the restored one.
      host.ReleaseOverlayHost();
      host.RestoreOverlayHost();
      LiveChatUI::Get()->Require("EmojiPanel")->OnClick();
      host.TickOverlayHost();
      chat_height = LiveChatUI::Get()->Require("ChatPanel")->height();
      KW_Control& list = *LiveChatUI::Get()->Require("LikeListPanel");
      EXPECT_LE(list.right(), 375);
      // Coordinates are relative to the list: 24 in from its left and bottom edges, on the lowest
      // entry.
      list.on_mouse_down(MouseButton::kLeft, 24, list.height() - 24);
      list.on_mouse_up(MouseButton::kLeft, 24, list.height() - 24);
    });
    user.WaitUntil([&] {
      // The overlay moves on when the host ticks it, so the wait has to do that itself. It ends
      // when the coins have dropped by exactly the price and the chat has grown.
      host.TickOverlayHost();
      return store.user.coins == coins - store.one_time_emoji_price &&
             LiveChatUI::Get()->Require("ChatPanel")->height() > chat_height;
    });
    // Has to happen before the host goes out of scope, and the program must carry on without the
    // overlay.
    user.RunBetweenFrames([&] { host.DestroyOverlayHost(); });
    EXPECT_FALSE(LiveChatUI::Get());
    user.Click("聊天");
    user.See("存股小島");
  });
  EXPECT_TRUE(program.EndsWell());
}

}  // namespace
}  // namespace quorli
