/*
 * Keeps the buttons at the lower end of the list in step with it, frame by frame: they show only
 * while the list doesn't follow its end. A tap on a quote stores the id of the replying message
 * and leads to the quoted one. The back button returns to that id and forgets it, as do the way
 * down and the End key.
 */
#include "app/screens/chat/session/jump_buttons.h"

#include <utility>

#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/conversation.h"

namespace quorli {

JumpButtons::JumpButtons(ChatSessionUI& screen)
    : SessionPart(screen),
      list_panel_(*screen.Require("ItemPanel")),
      down_(*screen.Require("DownPanel")),
      dot_(*screen.Require("DownDotPanel")),
      back_(*screen.Require("PrevPanel")) {
  down_.on_click = [this] {
    earlier_id_.clear();
    screen_.conversation().ShowNext();
  };
  // The list's former handler still gets the other keys, and End too while the down button is
  // hidden.
  list_panel_.on_key_down = [this, choose = list_panel_.on_key_down](KeyCode key) {
    if (key != KeyCode::kEnd || !down_.visible()) return choose(key);
    earlier_id_.clear();
    screen_.ShowChat("", /*jump=*/false);
    return true;
  };
  back_.on_click = [this] { screen_.ShowChat(std::exchange(earlier_id_, ""), /*jump=*/false); };
  screen.EachFrame([this](float) { Update(); });
  screen.WhenLeft([this] { Reset(); });
}

// A quoted post isn't in this list.
bool JumpButtons::OnTap(const MessageHit& hit) {
  if (hit.part != MessagePart::kQuote || !hit.item->quote->record.chat) return false;
  earlier_id_ = hit.item->record->id;
  screen_.ShowChat(hit.item->quote->record->id, /*jump=*/false);
  return true;
}

void JumpButtons::Update() {
  const bool is_shown = !is_hidden_ && !screen_.list().FollowsEnd();
  down_.SetVisible(is_shown);
  dot_.SetVisible(is_shown && screen_.conversation().HasNewsBelow());
  back_.SetVisible(is_shown && !earlier_id_.empty());
  for (KW_Control* button : {&down_, &back_}) {
    // A fifth of the height stays free below: a button 50 high starts 60 above the panel's bottom,
    // which leaves 10.
    button->SetTop(list_panel_.bottom() - button->height() * 6 / 5);
  }
  dot_.SetTop(down_.top());
}

}  // namespace quorli
