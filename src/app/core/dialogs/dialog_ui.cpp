/*
 * Gives dialogs their buttons, their place and their ways to close, and fits the card to a long
 * text. FitLongText runs when the text is set, the dialog appears or the window changes, and does
 * nothing until SetLongText has named a viewer. Overrides call these versions first and can then
 * replace what they have set.
 */
#include "app/core/dialogs/dialog_ui.h"

#include <algorithm>

#include "kit/ui/html/html_viewer.h"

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
    // Set before hiding, so that whatever runs on hiding finds it.
    result_ = result;
    SetVisible(false);
  });
}

void DialogUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  SetAlign(Align::kCenter, Align::kCenter);
  FitLongText();
}

void DialogUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  if (IsVisible()) FitLongText();
}

void DialogUI::SetLongText(KW_HTMLViewer& viewer, std::string_view markup) {
  long_text_ = &viewer;
  viewer.SetText(markup);
  viewer.scrollbar().SetValue(0);
  if (IsVisible()) FitLongText();
}

void DialogUI::FitLongText() {
  constexpr int kFewestLines = 3;
  if (!long_text_) return;
  KW_HTMLViewer& viewer = *long_text_;
  viewer.Refresh();
  const int tallest_card = manager().GetScreenSize().height * 9 / 10;
  // What the card's other parts leave. On a screen 1000 high, a card of 400 with a viewer of 100
  // leaves 900 - 300 = 600: a text of 250 gets 250, and one of 800 gets 600 and scrolls. If the
  // room is too small, the fewest lines win over the card's limit.
  const int room = tallest_card - (client_size().height - viewer.height());
  const int height =
      std::min(viewer.content_height(), std::max(room, viewer.LinesHeight(kFewestLines)));
  GrowPanel(viewer, height - viewer.height(), 1);
  viewer.SetFocusable(height < viewer.content_height());  // so that the keys scroll it
}

bool DialogUI::OnEvent(const UIEvent& event) {
  if (!IsVisible() || event.id != UIEventId::kBackRequested) return CustomUI::OnEvent(event);
  SetVisible(false);
  return true;
}

bool DialogUI::ConfirmOnEnter(KeyCode key) {
  // Needs context().ok, so a dialog that sets it to null can't use this handler.
  KW_Control& button = context().ok->control();
  if (key != KeyCode::kEnter || !button.enabled()) return false;
  button.OnClick();
  return true;
}

}  // namespace quorli
