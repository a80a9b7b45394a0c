/*
 * Looks a wallpaper up by id for its picture and colours, and works out how high the picture
 * stands on a card of a given width.
 */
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

int CardWallpaper::GetPictureHeight(int card_width) const {
  // Keeps the picture's proportions: 800 by 400 on a card 600 wide gives 300. Multiplying first
  // keeps the integer division from losing the ratio.
  return picture ? card_width * picture->height() / picture->width() : 0;
}

void CardWallpaper::DrawPicture(const Rect& card, float opacity) const {
  const Rect place = Rect::At(card.left, card.top, card.width(), GetPictureHeight(card.width()));
  DrawBitmapInRect(place, picture, BitmapCache::Get().Find("img/bk_01.png"), opacity, Fit::kFill);
}

}  // namespace quorli
