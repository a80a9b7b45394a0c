#pragma once

#include "app/core/screen/lazy_screen.h"
#include "app/core/screen/main_frame_ui.h"

namespace quorli {

// Returns the one screen of that class that the home page and the main menu open. It belongs to the
// home page, is made on first use, and stays until the user signs out.
template <typename Screen>
Screen& GetMenuScreen() {
  static UIRef screen;
  if (!screen) screen = &MakeChild<Screen>(MainFrameUI::GetPage(FramePage::kHome));
  return static_cast<Screen&>(*screen.get());
}

}  // namespace quorli
