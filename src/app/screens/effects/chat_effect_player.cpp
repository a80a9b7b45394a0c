/*
 * Plays one chat effect for its duration. Start must come first, as it takes the panel, the tint
 * and the picture paths and creates the model; Draw does nothing before it. Update then loads what
 * is still missing and advances the clock and the animations, and Draw derives the opacity from
 * that clock and paints from back to front.
 */
#include "app/screens/effects/chat_effect_player.h"

#include <algorithm>
#include <cstdio>

#include "app/core/drawing.h"
#include "app/core/redraw.h"
#include "kit/graphics/bitmap.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/picture_file.h"
#include "kit/ui/control.h"
#include "kit/ui/layout/layout_fit.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {
namespace {

constexpr float kFadeSeconds = 0.3f;

// The lowest byte is red, the highest alpha.
std::optional<Color> ReadTint(const std::string& text) {
  // The text "80ff0000" gives red 0, green 0, blue 1 and alpha 128/255; text that isn't
  // hexadecimal gives no tint.
  unsigned value = 0;
  if (std::sscanf(text.c_str(), "%x", &value) != 1) return std::nullopt;
  const auto byte = [value](int shift) { return static_cast<float>(value >> shift & 255) / 255; };
  return Color{byte(0), byte(8), byte(16), byte(24)};
}

// One of the program's own pictures, or one on the web.
void Load(ImageData& picture) {
  // Update calls this each frame, so a loaded picture or an empty path ends it at once. An own
  // picture that the cache can't find is left to LoadImage.
  if (picture.bitmap || picture.image_path.empty()) return;
  if (IsAssetName(picture.image_path)) picture.bitmap = BitmapCache::Get().Find(picture.image_path);
  if (!picture.bitmap) picture.LoadImage();
}

}  // namespace

void ChatEffectPlayer::Start(UIManager& manager, const KW_Control& panel) {
  panel_ = &panel;
  tint_ = ReadTint(event_->bg_color).value_or(tint_);
  background_.SetImagePath(event_->bg_image_path);
  foreground_.SetImagePath(event_->fg_image_path);

  constexpr int kSmallWindow = 600;
  const int height =
      std::clamp(GetDesignViewport(manager.GetScreenSize()).height(), 1, kSmallWindow);
  // A window lower than 600 moves the model away in proportion: at 300 its distance doubles.
  // Higher ones keep the usual distance.
  model_.emplace(manager, event_->fg_fx_name, Size{panel.width(), panel.height()},
                 Point{panel.width() / 2, panel.height() / 2},
                 PanelEffect::kUsualDistance * kSmallWindow / static_cast<float>(height));
}

void ChatEffectPlayer::Update(float seconds) {
  Load(background_);
  Load(foreground_);
  if (foreground_.bitmap) animation_.Advance(*foreground_.bitmap);
  if (model_) model_->Update(seconds);
  elapsed_ += seconds;
  AppRequestMotion();
}

void ChatEffectPlayer::Draw() {
  if (!panel_) return;
  const Rect& place = panel_->bounds();
  // It fades in and out alike: 0.15 seconds after the start or before the end, 0.15 / 0.3 gives
  // half the opacity.
  const float opacity =
      std::clamp(std::min(elapsed_, event_->duration - elapsed_) / kFadeSeconds, 0.0f, 1.0f);
  if (!DrawBitmapInRect(place, background_.bitmap, nullptr, opacity, Fit::kFill) && tint_.a > 0) {
    FillRoundRect(place, 0, tint_.WithAlpha(tint_.a * opacity), 0);
  }
  if (Bitmap* const still = foreground_.bitmap) {
    const float scale = GetDesignScale(GetUIManager()->GetScreenSize());
    const auto width =
        static_cast<int>(static_cast<float>(still->pixel_size().width) * scale + 0.5f);
    const auto height =
        static_cast<int>(static_cast<float>(still->pixel_size().height) * scale + 0.5f);
    const Rect middle = Rect::At(place.left + (place.width() - width) / 2,
                                 place.top + (place.height() - height) / 2, width, height);
    // Until the animation has a frame, the still picture stands in.
    DrawBitmapInRect(middle, animation_.GetFrame() ? animation_.GetFrame() : still, nullptr,
                     opacity, Fit::kInside);
  }
  model_->Draw(place);
}

}  // namespace quorli
