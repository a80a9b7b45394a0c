#pragma once

#include "kit/ui/screen/ui.h"
#include "kit/ui/screen/ui_manager.h"

namespace quorli {

// The open screen of that class, or null.
template <class Screen>
Screen* FindScreen(const UIManager& manager) {
  for (UI* const screen : manager.screens()) {
    auto* const found = dynamic_cast<Screen*>(screen);
    if (found && !found->IsClosing()) return found;
  }
  return nullptr;
}

}  // namespace quorli
