#pragma once

#include "kit/ui/screen/ui.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {

class CustomUI;

// The open screen of that class, or null.
template <class Screen>
Screen* FindScreen(const UIManager& manager) {
  for (UI* const screen : manager.screens()) {
    auto* const found = dynamic_cast<Screen*>(screen);
    if (found && !found->IsClosing()) return found;
  }
  return nullptr;
}

// A form whose input is lost when the user leaves what is shown: one of these screens, or one from
// which they have been opened. Null when there is none.
CustomUI* FindUnsavedForm(const UIManager& manager);

}  // namespace quorli
