/*
 * Lays out the message box each time it becomes visible: the buttons that the request asks for are
 * shown in one centred row, and the other answer buttons are hidden.
 */
#include "kit/ui/screen/message_box_ui.h"

#include <algorithm>

namespace quorli {
namespace {

constexpr int kButtonGap = 16;

std::vector<KW_Object*> ButtonsOf(MessageButtons kind, const ContextObjects& context) {
  switch (kind) {
    case MessageButtons::kOk:
      return {context.ok};
    case MessageButtons::kOkCancel:
      return {context.ok, context.cancel};
    case MessageButtons::kYesNo:
      return {context.yes, context.no};
    case MessageButtons::kYesNoCancel:
      return {context.yes, context.no, context.cancel};
  }
  return {};
}

}  // namespace

void MessageBoxUI::OnVisibleChanged(bool visible) {
  if (visible) PlaceButtons();
}

// In a row, with the middle button or the middle gap in the middle of the box.
void MessageBoxUI::PlaceButtons() {
  for (KW_Object* object : {context().ok, context().cancel, context().yes, context().no}) {
    if (object) object->control().Hide();
  }
  const std::vector<KW_Object*> buttons = ButtonsOf(request_.buttons, context());
  // A layout may lack a button that the question wants; then no button is shown at all.
  if (std::find(buttons.begin(), buttons.end(), nullptr) != buttons.end()) return;

  const size_t before_middle = buttons.size() / 2;
  const bool has_middle_button = buttons.size() % 2 == 1;
  const int middle = has_middle_button ? buttons[before_middle]->control().width() : kButtonGap;
  // Two buttons 100 wide in a box 400 wide at x = 0: (400 - 16) / 2 = 192, less 100 gives 92, so
  // they span 92 to 192 and 208 to 308.
  int x = GetPosition().x + (client_size().width - middle) / 2;
  if (before_middle > 0) x -= buttons[0]->control().width();
  if (before_middle > 0 && has_middle_button) x -= kButtonGap;
  const int y = buttons.back()->control().top();
  for (KW_Object* object : buttons) {
    KW_Control& button = object->control();
    button.SetPosition(x, y);
    button.Show();
    x += button.width() + kButtonGap;
  }
}

}  // namespace quorli
