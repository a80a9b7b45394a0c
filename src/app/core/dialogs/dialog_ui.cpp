#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

void DialogUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.ok = project().FindObject("OkButton");
  if (project().Find("CancelButton")) {
    OnClick("CancelButton", [this] { Dismiss(DialogResult::kCancel); });
  }
}

void DialogUI::Dismiss(DialogResult result) {
  Discard([this, result] {
    result_ = result;
    SetVisible(false);
  });
}

void DialogUI::OnVisibleChanged(bool visible) {
  if (visible) SetAlign(Align::kCenter, Align::kCenter);
}

bool DialogUI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kBackRequested) return CustomUI::OnEvent(event);
  SetVisible(false);
  return true;
}

bool DialogUI::ConfirmOnEnter(KeyCode key) {
  KW_Control& button = context().ok->control();
  if (key != KeyCode::kEnter || !button.enabled()) return false;
  button.OnClick();
  return true;
}

}  // namespace quorli
