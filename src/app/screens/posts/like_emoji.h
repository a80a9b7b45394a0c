#pragma once

#include <cstdint>

#include "kit/graphics/presets/emoji_preset.h"

namespace quorli {

// The emoji of this category are the ways to like a post; the id of one is its like type.
inline constexpr int32_t kLikeEmojiCategory = 0;

// Null for a type that this version doesn't know.
inline Bitmap* GetLikePicture(int32_t like_type) {
  EmojiPreset* const emoji = EmojiPresets().Find(like_type);
  if (emoji) emoji->LoadBitmap(/*may_download=*/false);
  return emoji ? emoji->bitmap : nullptr;
}

}  // namespace quorli
