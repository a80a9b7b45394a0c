/*
 * Hooks the study cards entry of the session's function menu to a list screen: choosing it passes
 * the current channel and manager state to that list, then slides it out.
 */
#include "app/screens/study_cards/room_study_cards.h"

#include "app/screens/channels/options/function_menu.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/study_cards/edit_study_card_list_ui.h"

namespace quorli {

RoomStudyCards::RoomStudyCards(ChatSessionUI& screen) : SessionPart(screen), decks_(screen) {
  screen.FindPart<FunctionMenu>()->SetAction(ChannelFunction::kStudyCards, [this] { Show(); });
}

void RoomStudyCards::Show() {
  decks_->SetChannel(screen_.channel()->id, EditStudyCardListUI::Mode::kView,
                     screen_.IsManagerSignedIn());
  screen_.SlideOutTo(*decks_);
}

}  // namespace quorli
