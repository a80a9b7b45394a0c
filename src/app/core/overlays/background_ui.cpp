/*
 * Marks its screen as the bottommost one and as not focusable.
 */
#include "app/core/overlays/background_ui.h"

namespace quorli {

void BackgroundUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  SetFlag(kFocusable, false);
  SetFlag(kBottomMost, true);
}

}  // namespace quorli
