#pragma once

#include <string>

#include "kit/ui/ui_manager.h"
#include "tests/support/offscreen_window.h"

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

  // "click=OkButton"; the start of main.cpp lists them all. False for what is none of them.
  bool Do(const std::string& action);

  void Wait(float seconds);
  bool SavePicture(const std::string& path);

 private:
  void DrawFrame();
  // Puts the pointer on the control, whichever screen it is in.
  bool PointAt(const std::string& control);
  void Press() { manager_.MouseDown(MouseButton::kLeft, pointer_.x, pointer_.y); }
  void Release() { manager_.desktop().MouseUp(MouseButton::kLeft, pointer_.x, pointer_.y); }
  bool Drag(const std::string& distance);

  OffscreenWindow window_;
  UIManager manager_;
  Point pointer_;
  int64_t time_ = 0;
};

}  // namespace quorli
