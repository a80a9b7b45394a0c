/*
 * Sends a message at most once, whichever of its two methods comes first. Both test and set one
 * flag, which copies of an announcement share.
 */
#include "app/screens/chat/session/announcement.h"

#include <utility>

#include "app/backend/game_center.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/session/chat_session_ui.h"

namespace quorli {
namespace {

ChatMessageDraft MakeDraft(const std::string& markup) {
  ChatMessageDraft draft;
  draft.text = markup;
  return draft;
}

}  // namespace

// The place is fixed here, as the screen may have moved on by the time of SendAfterDoubt. Without
// a session, the screen must have a channel.
Announcement::Announcement(ChatSessionUI& screen)
    : screen_(screen),
      place_(screen.session() ? OutboxAddress::Of(*screen.session())
                              : OutboxAddress::OfBoard(*screen.channel())) {}

void Announcement::Share(const std::string& markup) const {
  if (!std::exchange(*is_sent_, true)) screen_.ShareDraft(MakeDraft(markup));
}

void Announcement::SendAfterDoubt(const std::string& markup) const {
  if (std::exchange(*is_sent_, true)) return;
  GetGameCenter()->outbox().Send(place_, MakeEntries(place_, MakeDraft(markup)));
}

}  // namespace quorli
