#pragma once

#include <SDL.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "kit/graphics/pixel_buffer.h"
#include "platform/linux/window/gl_context.h"
#include "platform/linux/window/window_input.h"
#include "platform/main_window.h"
#include "platform/registry_key.h"

namespace quorli {

// Where a window of this outer size goes: to the left of the work area, with the same margin above
// as beside it. A window that is too high is made to fit, and narrower than two thirds of its
// height.
Rect FitToWorkArea(Size outer, const Rect& work_area);

// The main window: of a fixed size, which it remembers.
class GameForm final : public MainWindow {
 public:
  explicit GameForm(WindowClient& client);
  ~GameForm() override;

  // Makes the window, places it and gives it its GL context.
  bool Create(const std::string& title);

  void SetIcon(PixelBuffer picture);

  // It starts with a fixed frame. Without a frame it moves to the corner of the screen.
  enum class FrameStyle { kResizable, kFixed, kNone };
  void SetFrameStyle(FrameStyle style);
  // Switches the display to the mode of that size, with that depth and refresh rate if it has one,
  // and fills it. False, changing nothing, when it has none of that size.
  bool SetFullScreenDisplayMode(Size size, int bits_per_pixel, int refresh_rate);

  // Passes on everything that has happened since the last call.
  void HandleEvents();
  void SwapBuffers() { context_->SwapBuffers(); }
  // Until the next frame is due. An idle or minimised window is woken by whatever happens.
  void WaitForNextFrame(int64_t frame_start);
  // Any thread: ends that wait.
  void WakeUp();

  bool IsClosing() const { return closing_; }
  bool IsRestartRequested() const { return restart_; }

  Rect GetClientRect() const override;
  Rect GetWorkArea() const override;
  unsigned long GetX11Id() const override;
  void Raise() override;
  bool IsActive() const override;
  bool IsCovered() const override;
  void AskForAttention() override;
  void SetTextInputRect(const Rect& rect) override;
  void UseInputMethod(bool use) override;
  void SetHeightFraction(float fraction) override;
  void SetAspectRatio(float ratio) override;
  void Close() override;
  void Quit() override;
  void RestoreContext() override;
  std::function<bool()> CreateSharedContext() override;

 private:
  Size GetClientSize() const;
  Size ReadStoredSize() const;
  void StoreSize(Size size);
  void Place();
  void OnWindowEvent(const SDL_WindowEvent& event);

  WindowClient& client_;
  RegistryKey settings_;
  WindowInput input_;
  SDL_Window* window_ = nullptr;
  std::unique_ptr<GLContext> context_;
  Uint32 wake_up_event_ = 0;
  std::atomic<bool> wake_up_pending_ = false;
  bool minimized_ = false;
  bool has_focus_ = true;  // some displays never tell
  bool closing_ = false;
  bool restart_ = false;
};

}  // namespace quorli
