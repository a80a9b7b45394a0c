#include "app/screens/study_cards/card_wallpaper.h"

#include "app/core/drawing.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/presets/wallpaper_preset.h"
#include "kit/ui/look.h"

namespace quorli {

CardWallpaper::CardWallpaper(int32_t id) : id(id), text_color(look::kInk), background(look::kPage) {
  const WallpaperPreset* const preset = WallpaperPresets().Find(id);
  if (!preset) return;
  picture = preset->GetImage().bitmap;
  text_color = preset->color;
  background = preset->bg_color;
}

void CardWallpaper::DrawPicture(const Rect& card, float opacity) const {
  if (!picture) return;
  const int height = card.width() * picture->height() / picture->width();
  DrawBitmapInRect(Rect::At(card.left, card.top, card.width(), height), picture,
                   BitmapCache::Get().Find("img/bk_01.png"), opacity, Fit::kFill);
}

}  // namespace quorli
