#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/core/screen/custom_ui.h"

namespace quorli {

class EmojiPreset;
class KW_Label;
class PxPrtSystemEx;

// The likes of LiveChatUI: the list of emojis to send, free or for coins, and the burst that rises
// from the button when one arrives.
class LiveLikes {
 public:
  explicit LiveLikes(CustomUI& screen);
  ~LiveLikes();

  std::function<void(int32_t emoji_id)> on_like;
  std::function<void(const std::string& text)> on_notice;
  std::function<std::string()> find_room;  // its id

  // Once the layout is fitted to the surface.
  void SetUp();
  void HideList();
  void PlayLikeEffect(int32_t emoji_id);

 private:
  struct EmojiCell {
    Rect place;  // in the list's panel
    EmojiPreset* emoji;
  };

  void ToggleEmojiList();
  void PlaceCells();
  EmojiPreset* FindEmojiAt(Point point) const;
  void Choose(const EmojiPreset& emoji);
  void DrawEmojiList();
  void DrawLikeEffect();

  CustomUI& screen_;
  KW_Control& button_;
  KW_Control& list_;
  KW_Label& heading_;
  const RefPtr<PxPrtSystemEx> particles_;
  std::vector<EmojiCell> cells_;
  EmojiPreset* pressed_ = nullptr;
  int cell_size_ = 0;
  int price_top_ = 0;  // of the second heading; 0 when nothing is sold
};

}  // namespace quorli
