/*
 * Plays a single chat effect on an otherwise empty background. Play describes the effect in a
 * ChatFxEvent and opens an EffectUI, which owns the player. The screen then drives that player
 * through three callbacks: start when shown, update on each frame, draw after the base panel.
 */
#include "app/core/screen/custom_ui.h"
#include "app/screens/effects/chat_effect_player.h"
#include "kit/ui/control.h"
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

// One effect on the empty background of a room.
class EffectUI : public CustomUI {
 public:
  explicit EffectUI(RefPtr<ChatFxEvent> effect) : player_(std::move(effect)) {}

  const char* GetClassName() const override { return "EffectUI"; }
  std::string GetLayoutFile() const override { return "backgroundui.xml"; }
  void BindControls(ContextObjects& context) override {
    CustomUI::BindControls(context);
    Require("BasePanel")->on_after_draw = [this] { player_.Draw(); };
    // Starting waits until the screen is shown, since the player is given the manager and the
    // panel, which the constructor does not have. The callbacks capture this, so they must not
    // outlive the screen.
    WhenShown([this] { player_.Start(manager(), *Require("BasePanel")); });
    EachFrame([this](float seconds) { player_.Update(seconds); });
  }

 private:
  ChatEffectPlayer player_;
};

void Play(UIManager& manager, const char* model, const char* background, const char* foreground) {
  const auto effect = MakeRef<ChatFxEvent>();
  // The same duration applies to every sample; only the model and the two images vary.
  effect->duration = 3;
  effect->bg_color = "0";
  effect->fg_fx_name = model;
  effect->bg_image_path = background;
  effect->fg_image_path = foreground;
  manager.Create<EffectUI>(effect).Open();
}

const SampleRegistration kSamples({
    {"effect_confetti", [](UIManager& m) { Play(m, "fx_confetti", "img/effect_bunting.png", ""); }},
    {"effect_hearts", [](UIManager& m) { Play(m, "fx_hearts", "", ""); }},
    {"effect_balloons",
     [](UIManager& m) { Play(m, "fx_balloons", "", "img/stickers/gift_cake.png"); }},
});

}  // namespace
}  // namespace quorli
