#pragma once

#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class EditStudyCardListUI;

// Leads from a room or a board to its channel's study cards.
class RoomStudyCards final : public SessionPart {
 public:
  explicit RoomStudyCards(ChatSessionUI& screen);

 private:
  void Show();

  LazyScreen<EditStudyCardListUI> decks_;
};

}  // namespace quorli
