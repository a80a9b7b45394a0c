/*
 * Offers three ways to hold a class and keeps the one chosen for the opener to read.
 */
#include "app/screens/classes/editor/live_type_select_ui.h"

namespace quorli {

void LiveTypeSelectUI::BindControls(ContextObjects& context) {
  DialogUI::BindControls(context);
  OnClick("VideoButton", [this] { Choose(LiveType::kVideo); });
  OnClick("AudioButton", [this] { Choose(LiveType::kAudio); });
  OnClick("TextButton", [this] { Choose(LiveType::kText); });
  OnClick("BasePanel", [this] { SetVisible(false); });
}

void LiveTypeSelectUI::OnVisibleChanged(bool visible) {
  DialogUI::OnVisibleChanged(visible);
  // The choice is cleared on opening and not on closing, so it can still be read afterwards.
  if (visible) live_type_ = LiveType::kNone;
}

void LiveTypeSelectUI::Choose(LiveType type) {
  // Stored before the dialog finishes, because the opener's callback reads it.
  live_type_ = type;
  FinishWith(DialogResult::kOk);
  SetVisible(false);
}

}  // namespace quorli
