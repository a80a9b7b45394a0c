/*
 * Shows a document until the user closes it by a button or by going back. Both ways end in Leave,
 * which fades the screen out or, without animation, hides it at once.
 */
#include "app/core/screen/about_ui.h"

#include "kit/base/text_table.h"
#include "kit/ui/controls/button.h"

namespace quorli {
namespace {

constexpr float kFadeInSpeed = 4;
constexpr float kFadeOutSpeed = 8;

}  // namespace

void AboutUI::BindControls(ContextObjects& context) {
  DocumentUI::BindControls(context);
  for (const char* name : {"ContinueButton", "CloseButton"}) OnClick(name, [this] { Leave(); });
  context.focus = project().FindObject("CloseButton");
}

// Looks up controls of the layout, so it can be called only after the screen was loaded.
void AboutUI::SetContinueCaption(int32_t caption) {
  auto* const button = Require<KW_Button>("ContinueButton");
  button->SetCaption(GetText(caption));
  button->Show();
  Require("CloseButton")->Hide();
}

void AboutUI::OnVisibleChanged(bool visible) {
  KW_Control* const button = Require("ContinueButton");
  // The focus was given to the X in BindControls, which is hidden when this button is shown.
  if (visible && button->visible()) button->SetFocus();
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
