/*
 * Handles taps on the like and liker parts of a post and runs the picker of emoji. A tap on a post
 * that isn't liked opens the picker and remembers the post's id; a choice by pointer or key ends
 * in Pick, which closes the picker and sends the like. On a post already liked, the tap takes the
 * like back at once. Cells are computed from the panel's position in window coordinates, both for
 * drawing and for finding what was hit.
 */
#include "app/screens/posts/likes/post_likes.h"

#include "app/backend/calls/post_calls.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/redraw.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/posts/like_emoji.h"
#include "app/screens/posts/likes/post_like_list_ui.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr int32_t kNoLike = -1;

}  // namespace

PostLikes::PostLikes(ChatSessionUI& screen)
    : SessionPart(screen), picker_(*screen.Require("LikeListPanel")) {
  picker_.on_after_draw = [this] { DrawPicker(); };
  // DrawPicker works out which emoji is under the pointer, so each move needs a redraw.
  picker_.on_mouse_move = [](int, int) {
    AppRequestRedraw();
    return true;
  };
  picker_.on_mouse_up = [this](MouseButton, int x, int y) {
    Pick({picker_.left() + x, picker_.top() + y});
  };
  picker_.SetFocusable(true);
  picker_.on_key_down = [this](KeyCode key) { return ChooseByKey(key); };
  // A press beside the picker only closes it.
  screen.Handle<Point>(UIEventId::kPointerPressed, [this](Point point) {
    // The order matters: the picker is hidden only for a press outside it, and the result is true
    // only if it was showing. Otherwise the press goes on to the list.
    return !picker_.bounds().Contains(point) && HidePicker();
  });
  screen.Handle(UIEventId::kWheelTurned, [this](const UIEvent&) {
    HidePicker();
    return false;
  });
  screen.WhenHidden([this] { HidePicker(); });
}

bool PostLikes::OnTap(const MessageHit& hit) {
  const RefPtr<Post>& post = hit.item->record.post;
  if (hit.item->is_locked) return false;
  if (hit.part == MessagePart::kLikers) {
    likers_->SetPost(post);
    screen_.ShowDialog(*likers_);
  } else if (hit.part != MessagePart::kLike) {
    return false;
  } else if (post->liked) {
    Like(post->id, kNoLike);
  } else {
    ShowPicker(post->id);
  }
  return true;
}

void PostLikes::Like(const std::string& post_id, int32_t like_type) {
  screen_.Await(likePost(*GetGameCenter(), post_id, like_type), [this](const Reply& reply) {
    if (!reply.ok()) screen_.ShowNotice(ExplainFailure(reply));
  });
}

// --- The picker ---

// Above the pointer, or below it where the list ends.
void PostLikes::ShowPicker(const std::string& post_id) {
  post_id_ = post_id;
  emojis_ = GetEmojisInCategory(kLikeEmojiCategory);
  const int side = picker_.height();
  const int pointer = screen_.list().pointer().y;
  // With a picker 40 high and the pointer at 300, the top would be 247. If the list starts at 260,
  // it becomes 313 instead. Six emoji make it 250 wide: six cells of 40 and a margin of 5 at each
  // end, which GetCell counts in.
  const int above = pointer - side - side / 3;
  picker_.SetTop(above >= screen_.Require("ItemPanel")->top() ? above : pointer + side / 3);
  picker_.SetWidth(side * static_cast<int>(emojis_.size()) + side / 4);
  picker_.Show();
  // Whoever came with the keys goes on with them.
  chosen_.reset();
  // Without a chosen emoji, the picker follows the pointer and ChooseByKey ignores the keys.
  if (!screen_.list().IsTappedByKey()) return;
  chosen_ = 0;
  picker_.SetFocus();
}

bool PostLikes::HidePicker() {
  const bool was_shown = picker_.visible();
  // Read before hiding, which may take the focus away. The list gets it back only if the picker
  // had it, so calling this with no picker open disturbs nothing.
  const bool had_focus = picker_.focused();
  picker_.Hide();
  if (had_focus) screen_.Require("ItemPanel")->SetFocus();
  return was_shown;
}

Rect PostLikes::GetCell(size_t index) const {
  const int side = picker_.height();
  return Rect::At(picker_.left() + side / 8 + static_cast<int>(index) * side, picker_.top(), side,
                  side);
}

// The emoji under the pointer, or the chosen one, is larger.
void PostLikes::DrawPicker() const {
  for (size_t i = 0; i < emojis_.size(); ++i) {
    const Rect cell = GetCell(i);
    const bool is_hovered =
        chosen_ ? i == chosen_ : cell.Contains(screen_.manager().desktop().pointer());
    // In a cell of 40, the larger emoji is 36 wide and the others 30.
    DrawBitmapInRect(cell.Inset(cell.width() / (is_hovered ? 16 : 7)),
                     GetLikePicture(emojis_[i]->id()), nullptr, 1, Fit::kInside);
  }
}

bool PostLikes::ChooseByKey(KeyCode key) {
  if (!chosen_) return false;
  if (key == KeyCode::kEnter) {
    // Enter goes the same way as a click, at the cell's top left corner. That corner has to count
    // as inside this cell but not as inside the one before, since Pick goes through all cells
    // without stopping.
    const Rect cell = GetCell(*chosen_);
    Pick({cell.left, cell.top});
  } else if (key == KeyCode::kLeft && chosen_ > 0) {
    --*chosen_;
  } else if (key == KeyCode::kRight && chosen_ < emojis_.size() - 1) {
    ++*chosen_;
  }
  // Other keys end here too while an emoji is chosen by key.
  return true;
}

void PostLikes::Pick(Point point) {
  // A point in the margin matches no cell, so it just closes the picker.
  HidePicker();
  for (size_t i = 0; i < emojis_.size(); ++i) {
    if (GetCell(i).Contains(point)) Like(post_id_, emojis_[i]->id());
  }
}

}  // namespace quorli
