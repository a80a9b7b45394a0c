/*
 * Answers as if there were no frame: no UI, the whole screen for pages, and no page to switch to.
 */
#include "app/core/main_frame_ui.h"

#include "kit/ui/ui_manager.h"

namespace quorli {

UI* MainFrameUI::Get() { return nullptr; }

Rect MainFrameUI::GetPageRect() {
  const Size window = GetUIManager()->GetScreenSize();
  return Rect::At(0, 0, window.width, window.height);
}

void MainFrameUI::ShowSelectedPage() {}

}  // namespace quorli
