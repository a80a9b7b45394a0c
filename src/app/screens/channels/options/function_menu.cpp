/*
 * Keeps the actions and preparations that the parts of a screen register, and hands them to the
 * menu each time it opens. The menu's mute button comes back here, where the request is sent and
 * its outcome told to the user.
 */
#include "app/screens/channels/options/function_menu.h"

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"
#include "app/core/refusal_text.h"
#include "app/screens/channels/joining/channel_share_ui.h"
#include "texts/channels.h"

namespace quorli {

FunctionMenu::FunctionMenu(ChatSessionUI& screen) : SessionPart(screen) {
  SetAction(ChannelFunction::kMute, [this] { ToggleMute(); });
  SetAction(ChannelFunction::kShare, [this] {
    share_->SetChannel(screen_.channel()->id, screen_.channel()->name);
    screen_.ShowDialog(*share_);
  });
}

// In the room of a class it is only for those who hold the class, and only until that has ended.
bool FunctionMenu::IsOffered() const {
  const RefPtr<Schedule> schedule = screen_.FindScheduleOfSession();
  // A room without a schedule offers the menu to everyone.
  return !schedule || (screen_.IsManagerSignedIn() && schedule->status <= ScheduleStatus::kLive);
}

void FunctionMenu::AddButtons(std::vector<BarButton>& buttons) {
  if (IsOffered()) buttons.push_back({OptionButton::kChatMenu, [this] { ShowOptions(); }});
}

void FunctionMenu::ShowOptions() {
  // Before ShowDialog, since the menu begins its search with this session as it becomes visible.
  menu_->SetSession(screen_.channel(), screen_.session());
  menu_->on_message_chosen = [this](const std::string& id) { screen_.ShowChat(id, /*jump=*/true); };
  for (const auto& [function, action] : actions_) menu_->SetAction(function, action);
  // After the actions are set, so that a preparation can still replace one on the menu.
  for (const auto& prepare : preparations_) prepare(*menu_);
  screen_.ShowDialog(*menu_, [this](DialogResult) { screen_.UpdateBars(); });
}

void FunctionMenu::ToggleMute() {
  // Taken from what the menu offered, not from the session's present state, and kept for the
  // answer so that the notice matches the request.
  const bool mutes = menu_->OffersMuting();
  screen_.Await(setChatSessionMuted(*GetGameCenter(), *screen_.session(), mutes),
                [this, mutes](const Reply& reply) {
                  if (!reply.ok()) return screen_.ShowNotice(ExplainFailure(reply));
                  screen_.Tell(mutes ? Text::RoomIsMuted : Text::RoomIsUnmuted);
                });
}

}  // namespace quorli
