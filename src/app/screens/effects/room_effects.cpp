/*
 * Lets one chat effect at a time run in the room's item panel. The start event creates the player,
 * the frame callback advances it and drops it when its time is up, and hiding the screen drops it
 * too.
 */
#include "app/screens/effects/room_effects.h"

#include "app/backend/game_center.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "kit/ui/control.h"

namespace quorli {

RoomEffects::RoomEffects(ChatSessionUI& screen) : SessionPart(screen) {
  KW_Control& panel = *screen.Require("ItemPanel");
  panel.on_after_draw = [this, draw_rows = std::move(panel.on_after_draw)] {
    if (player_) player_->Draw();
    draw_rows();
  };
  screen.Listen(UIEventId::kChatFxStarted, [this, &panel](const UIEvent& event) {
    const ChatFxStart& start = *event.Data<ChatFxStart>();
    // An effect that starts while another plays is dropped, not queued.
    if (player_ || start.session != screen_.session()) return;
    player_.emplace(start.effect).Start(screen_.manager(), panel);
  });
  screen.EachFrame([this](float seconds) {
    if (player_) player_->Update(seconds);
    if (player_ && !player_->IsRunning()) Reset();
  });
  screen.WhenHidden([this] { Reset(); });
}

}  // namespace quorli
