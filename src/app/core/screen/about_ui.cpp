#include "app/core/screen/about_ui.h"

namespace quorli {
namespace {

constexpr float kFadeInSpeed = 4;
constexpr float kFadeOutSpeed = 8;

}  // namespace

void AboutUI::BindControls(ContextObjects& context) {
  DocumentUI::BindControls(context);
  FocusButton(context, "CloseButton");
  OnClick("CloseButton", [this] { Leave(); });
}

void AboutUI::OnVisibleChanged(bool visible) {
  if (visible && is_animated_) FadeIn(kFadeInSpeed);
}

void AboutUI::Leave() {
  if (!is_animated_) return SetVisible(false);
  FadeOut(kFadeOutSpeed);
}

bool AboutUI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kBackRequested) return DocumentUI::OnEvent(event);
  Leave();
  return true;
}

}  // namespace quorli
