/*
 * Stands in for the client of a window and turns calls into lines of text, in the order in which
 * they come. Numbers follow the name, each after a space: key code 13 with again set becomes
 * "KeyDown again 13". Tests read and change the list directly.
 */
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "kit/base/tasks/main_thread.h"
#include "platform/window_client.h"

namespace quorli {

// Writes down what the window reports, one line a call. Frames aren't written down.
class RecordingClient : public WindowClient {
 public:
  std::vector<std::string> calls;

  void Init(MainWindow&) override { calls.push_back("Init"); }
  void Start() override { calls.push_back("Start"); }
  void Shutdown() override { calls.push_back("Shutdown"); }

  bool Tick() override {
    // This is the only place where the client runs work that was posted to the main thread, so
    // such work waits for the next Tick.
    DrainMainThreadWork();
    return true;
  }
  void OnShown(double) override {}
  bool IsIdle() const override { return false; }
  void Pause() override { calls.push_back("Pause"); }
  void Resume() override { calls.push_back("Resume"); }
  void Resize(Size size) override { Add("Resize", size.width, size.height); }
  void Invalidate() override {}

  void PostKeyDown(KeyCode key, bool again) override {
    Add(again ? "KeyDown again" : "KeyDown", static_cast<int>(key));
  }
  void PostKeyUp(KeyCode key) override { Add("KeyUp", static_cast<int>(key)); }
  void PostText(std::string text) override { calls.push_back("Text " + text); }

  void PointerDown(int pointer, Point p, int clicks) override {
    // Only a count of exactly 2 is told apart. A third click in a row is a plain "Down" again.
    Add(clicks == 2 ? "Second down" : "Down", pointer, p.x, p.y);
  }
  void PointerMove(int pointer, Point p) override { Add("Move", pointer, p.x, p.y); }
  void PointerUp(int pointer, Point p) override { Add("Up", pointer, p.x, p.y); }
  void PointerHover(Point p) override { Add("Hover", p.x, p.y); }
  void DoubleClick(Point p) override { Add("DoubleClick", p.x, p.y); }
  void TripleClick(Point p) override { Add("TripleClick", p.x, p.y); }
  void LongPress() override { Add("LongPress"); }
  void MouseWheel(Point p, int delta) override { Add("Wheel", p.x, p.y, delta); }

  bool MayClose() override { return true; }
  bool SendCommand(UIEventId id, int64_t value, std::any data) override {
    Add("Command", static_cast<int>(id), static_cast<int>(value));
    // The pointer form of any_cast gives null for other types and for no data, and the line then
    // stays as it is. This has to follow Add, since it extends the line that Add has just written.
    if (const auto* text = std::any_cast<std::string>(&data)) calls.back() += " " + *text;
    return true;
  }
  void OpenSession(std::string id) override { calls.push_back("Session " + id); }

 private:
  // The fold goes from left to right, so the numbers stand in the order of the arguments. Without
  // numbers the name stands alone.
  template <typename... Numbers>
  void Add(std::string call, Numbers... numbers) {
    ((call += " " + std::to_string(numbers)), ...);
    calls.push_back(std::move(call));
  }
};

}  // namespace quorli
