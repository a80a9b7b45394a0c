#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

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
  void ShowPicker(const std::string& post_id);
  // Returns whether it was shown.
  bool HidePicker();
  // In the window.
  Rect GetCell(size_t index) const;
  void DrawPicker() const;
  void Pick(Point point);
  bool ChooseByKey(KeyCode key);
  void Like(const std::string& post_id, int32_t like_type);

  KW_Control& picker_;
  std::vector<EmojiPreset*> emojis_;
  std::optional<size_t> chosen_;  // emoji, with the keys
  std::string post_id_;           // that the picker is open for
  LazyScreen<PostLikeListUI> likers_{screen_};
};

}  // namespace quorli
