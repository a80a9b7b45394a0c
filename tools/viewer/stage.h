#pragma once

#include <string>

#include "kit/ui/desktop.h"
#include "kit/ui/project.h"
#include "tests/support/offscreen_window.h"

namespace quorli {

// A window without a display, in which a layout is shown and used. Its time runs only while it is
// told to wait, so the same steps always give the same picture.
class Stage {
 public:
  explicit Stage(Size window);
  ~Stage();

  bool Open(const std::string& layout);
  const KW_Project& project() const { return project_; }

  // "click=OkButton"; the start of main.cpp lists them all. False for what is none of them.
  bool Do(const std::string& action);

  void Wait(float seconds);
  bool SavePicture(const std::string& path);

 private:
  void DrawFrame();
  // Puts the pointer on the control.
  bool PointAt(const std::string& control);
  void Press() { desktop_.MouseDown(MouseButton::kLeft, pointer_.x, pointer_.y); }
  void Release() { desktop_.MouseUp(MouseButton::kLeft, pointer_.x, pointer_.y); }
  bool Drag(const std::string& distance);

  OffscreenWindow window_;
  KW_Desktop desktop_;
  KW_Project project_;
  Point pointer_;
  int64_t time_ = 0;
};

}  // namespace quorli
