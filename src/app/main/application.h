#pragma once

#include "platform/window_client.h"

namespace quorli {

// The program: makes everything in order, runs it frame by frame, and takes it down again.
class Application final : public WindowClient {
 public:
  void Init(MainWindow& window) override;
  void Start() override;
  void Shutdown() override;

  bool Tick() override;
  bool IsIdle() const override;
  void Pause() override;
  void Resume() override;
  void Resize(Size size) override;
  void Invalidate() override;

  void PostKeyDown(KeyCode key) override;
  void PostKeyUp(KeyCode key) override;
  void PostText(std::string text) override;

  void PointerDown(int pointer, Point position) override;
  void PointerMove(int pointer, Point position) override;
  void PointerUp(int pointer, Point position) override;
  void PointerHover(Point position) override;
  void DoubleClick(Point position) override;
  void LongPress() override;
  void MouseWheel(Point position, int delta) override;

  bool SendCommand(UIEventId id, int64_t value, std::any data) override;
  void OpenSession(std::string id) override;

 private:
  bool Draw();

  bool paused_ = false;
};

}  // namespace quorli
