#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "app/backend/records/post.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class EmojiPreset;
class PostLikeListUI;

// Liking on a board: the picker of emoji, taking a like back, and the list of who has liked.
class PostLikes final : public SessionPart {
 public:
  explicit PostLikes(ChatSessionUI& screen);

  bool OnTap(const MessageHit& hit) override;
  bool OnBack() override { return HidePicker(); }
  void Reset() override { HidePicker(); }

 private:
  void ShowPicker(const Post& post);
  // Returns whether it was shown.
  bool HidePicker();
  // In the window.
  Rect GetCell(size_t index) const;
  void DrawPicker() const;
  void Pick(Point point);
  bool ChooseByKey(KeyCode key);
  void Like(const Post& post, int32_t like_type);

  KW_Control& picker_;
  std::vector<EmojiPreset*> emojis_;
  std::optional<size_t> chosen_;  // emoji, with the keys
  Post post_;                     // as it was when the picker was opened
  LazyScreen<PostLikeListUI> likers_{screen_};
};

}  // namespace quorli
