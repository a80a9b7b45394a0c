#include "app/core/screen/find_screen.h"

#include "app/core/screen/custom_ui.h"

namespace quorli {

// Looks along the way back from each visible screen.
CustomUI* FindUnsavedForm(const UIManager& manager) {
  const std::vector<UI*>& screens = manager.screens();
  for (UI* const shown : screens) {
    auto* screen = shown->IsVisible() ? dynamic_cast<CustomUI*>(shown) : nullptr;
    // Two screens may lead to each other.
    for (size_t steps = 0; screen && steps < screens.size(); ++steps) {
      if (screen->HasUnsavedInput()) return screen;
      screen = screen->GetParentScreen();
    }
  }
  return nullptr;
}

}  // namespace quorli
