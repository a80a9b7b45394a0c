#pragma once

#include <optional>

#include "app/backend/records/chat.h"
#include "app/core/effects/panel_effect.h"
#include "app/screens/stickers/picture_animation.h"
#include "kit/graphics/color.h"

namespace quorli {

class KW_Control;

// Plays one chat effect in a panel: a picture or a tint, on it a still or moving picture, and on
// that a 3D model.
class ChatEffectPlayer {
 public:
  explicit ChatEffectPlayer(RefPtr<ChatFxEvent> event) : event_(std::move(event)) {}

  void Start(UIManager& manager, const KW_Control& panel);
  void Update(float seconds);
  bool IsRunning() const { return elapsed_ < event_->duration; }
  void Draw();

 private:
  const RefPtr<ChatFxEvent> event_;
  const KW_Control* panel_ = nullptr;
  Color tint_{0, 0, 0, 1};
  ImageData background_;
  ImageData foreground_;
  PictureAnimation animation_{PictureAnimation::kForever};
  std::optional<PanelEffect> model_;
  float elapsed_ = 0;
};

}  // namespace quorli
