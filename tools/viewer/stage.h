#pragma once

#include <string>

#include "app/core/input/screen_input.h"
#include "kit/ui/screen/ui_manager.h"
#include "tests/support/offscreen_window.h"
#include "tests/support/simulated_user.h"

namespace quorli {

// A window without a display, in which screens are shown and used. Its time runs only while it is
// told to wait, so the same steps always give the same picture.
class Stage {
 public:
  explicit Stage(Size window);
  ~Stage();

  // Shows a layout without the code of its screen; null when there is none of that name.
  UI* OpenLayout(const std::string& name);
  UIManager& manager() { return manager_; }
  ScreenInput& input() { return input_; }

  // "click=OkButton"; the start of main.cpp lists them all. False for what is none of them.
  bool Do(const std::string& action);

  void Wait(float seconds);
  PixelBuffer ReadPixels() { return window_.ReadPixels(); }
  bool SavePicture(const std::string& path);

 private:
  void DrawFrame();

  OffscreenWindow window_;
  // As in the program, the bitmaps and the 3D engine outlive the screens that point to them.
  struct CachePurge {
    ~CachePurge();
  } cache_purge_;
  UIManager manager_;
  ScreenInput input_{manager_};
  SimulatedUser person_{manager_};
  int64_t time_ = 0;
};

}  // namespace quorli
