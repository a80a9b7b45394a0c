#pragma once

#include <cstdint>
#include <memory>

namespace quorli {

class LiveChatUI;
class RenderDevice;
class UIManager;

// Runs LiveChatUI on a surface of the embedding program, with a UI manager and a render device of
// its own. That program calls these on the main thread, with the surface's GL context current; the
// context shares its textures with the window's.
class OverlayHost {
 public:
  OverlayHost();
  ~OverlayHost();

  // Makes the overlay, or gives it another size. Does nothing while it is released.
  LiveChatUI* ShowOverlayHost(int width, int height);
  // Updates and draws one frame.
  void TickOverlayHost();
  // Before the surface is lost, and when it is back.
  void ReleaseOverlayHost();
  void RestoreOverlayHost();
  void DestroyOverlayHost();

  // For handing it the surface's input; null while there is no overlay.
  UIManager* manager() const { return manager_.get(); }

 private:
  class Current;

  std::unique_ptr<RenderDevice> device_;
  std::unique_ptr<UIManager> manager_;
  bool is_released_ = false;
  int64_t last_tick_ = 0;  // in ClockMilliseconds
};

}  // namespace quorli
