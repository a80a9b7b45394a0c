#pragma once

#include <string>

#include "app/core/input/screen_input.h"

namespace quorli {

class UIManager;

// Somebody who uses the program with pointer and keys, and finds things by the names of controls or
// by what is written in the window: "click=OkButton", "click=登入". The start of
// tools/viewer/main.cpp lists what they can do.
class SimulatedUser {
 public:
  explicit SimulatedUser(UIManager& manager) : manager_(manager), input_(manager) {}

  enum class Progress { kDone, kGoesOn, kNotInSight, kImpossible };
  // What they do within one frame. While it goes on, to be called again in the next one.
  Progress Do(const std::string& action);
  Point pointer() const { return pointer_; }

 private:
  bool PointAt(const std::string& place);
  void Press() { input_.PointerDown(0, pointer_); }
  void Release() { input_.PointerUp(0, pointer_); }
  bool Click(const std::string& place);
  bool OpenMenu(const std::string& place);
  Progress PressKey(const std::string& name);
  Progress Drag(const std::string& distance);
  Progress WaitFor(const std::string& place);
  Progress Wait(const std::string& seconds) const;

  UIManager& manager_;
  ScreenInput input_;
  Point pointer_;
  Point drag_start_;
  int frame_ = 0;         // of an action that goes on
  int64_t began_at_ = 0;  // it did, in ClockMilliseconds
};

}  // namespace quorli
