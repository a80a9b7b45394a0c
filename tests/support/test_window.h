/*
 * Stands in for the real window, so that code which talks to the main window runs without one. It
 * registers itself while it lives; tests set its public fields to choose size and state, and read
 * back what was asked for.
 */
#pragma once

#include <functional>
#include <vector>

#include "platform/main_window.h"

namespace quorli {

// The program's window, as a test wants it to be. It writes down what is asked of it.
class TestWindow : public MainWindow {
 public:
  TestWindow() { SetMainWindow(this); }
  ~TestWindow() override { SetMainWindow(nullptr); }

  // Always two thirds as wide as high, in whole pixels: 830 gives 2 * 830 / 3 = 553.
  Rect GetClientRect() const override { return Rect::At(0, 0, 2 * height / 3, height); }
  Rect GetWorkArea() const override { return Rect::At(0, 0, 1920, 1050); }
  unsigned long GetX11Id() const override { return 0; }
  void Raise() override { is_active = true; }
  bool IsActive() const override { return is_active; }
  bool IsCovered() const override { return is_covered; }
  void AskForAttention() override { ++calls_for_attention; }
  void SetTextInputRect(const Rect&) override {}
  void SetHeightFraction(float fraction) override { orders.push_back(fraction); }
  void SetAspectRatio(float ratio) override { orders.push_back(ratio); }
  void Close() override {}
  void Quit() override { orders.push_back(kQuit); }
  void RestoreContext() override {}
  std::function<bool()> CreateSharedContext() override { return {}; }

  int height = 830;
  bool is_active = true;
  bool is_covered = false;  // by a film

  // Shares orders with the fractions and ratios, so a test sees in which order they came.
  static constexpr float kQuit = -1;
  std::vector<float> orders;
  int calls_for_attention = 0;
};

}  // namespace quorli
