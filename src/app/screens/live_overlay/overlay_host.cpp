/*
 * Runs the live chat overlay by lending its own UI manager and render device to the program's
 * globals for the length of a call. ShowOverlayHost makes both on first use, TickOverlayHost draws
 * with them, and releasing or restoring affects the device's resources alone. Whatever touches
 * screens or draws does so inside a Current scope.
 */
#include "app/screens/live_overlay/overlay_host.h"

#include <utility>

#include "app/screens/live_overlay/live_chat_ui.h"
#include "kit/base/clock.h"
#include "kit/graphics/render_device.h"
#include "kit/graphics/text/shape_font.h"

namespace quorli {

// Screens and controls use the program's one manager and device: for a scope, those are the
// overlay's.
class OverlayHost::Current {
 public:
  explicit Current(OverlayHost& host) : host_(host), outer_manager_(GetUIManager()) {
    // The swap leaves the program's device in device_ until the scope ends, so code inside must
    // use GetRenderDevice instead.
    SwapRenderDevice(host_.device_);
    SetUIManager(host_.manager_.get());
  }
  ~Current() {
    SetUIManager(outer_manager_);
    SwapRenderDevice(host_.device_);
  }

 private:
  OverlayHost& host_;
  UIManager* const outer_manager_;
};

OverlayHost::OverlayHost() = default;
OverlayHost::~OverlayHost() { DestroyOverlayHost(); }

LiveChatUI* OverlayHost::ShowOverlayHost(int width, int height) {
  if (is_released_) return LiveChatUI::Get();
  const bool is_new = !manager_;
  if (is_new) {
    device_ = CreateRenderDeviceGLES2();
    device_->CreateResources();
    device_->SetShapeFont(CreateShapeFont());
    device_->SetTextScale(GetDesignScale({width, height}));
    manager_ = std::make_unique<UIManager>();
    last_tick_ = ClockMilliseconds();
  }
  // This has to come before the scope, while device_ is still the overlay's.
  device_->SetScreenSize(width, height);
  const Current current(*this);
  manager_->Resize(width, height);
  if (is_new) manager_->Create<LiveChatUI>().Open();
  return LiveChatUI::Get();
}

void OverlayHost::TickOverlayHost() {
  // The clock moves on even while nothing is drawn, so the first frame after a release gets no
  // huge step. 16 ms become 0.016 s.
  const int64_t milliseconds = ClockMilliseconds() - std::exchange(last_tick_, ClockMilliseconds());
  if (!manager_ || is_released_) return;
  const Current current(*this);
  manager_->Update(static_cast<float>(milliseconds) / 1000);
  RenderDevice& device = *GetRenderDevice();
  device.Clear(0);
  device.Begin2D();
  manager_->DrawDesktop();
  device.End2D();
}

void OverlayHost::ReleaseOverlayHost() {
  if (device_ && !std::exchange(is_released_, true)) device_->ReleaseResources();
}

void OverlayHost::RestoreOverlayHost() {
  if (std::exchange(is_released_, false)) device_->CreateResources();
}

void OverlayHost::DestroyOverlayHost() {
  if (!manager_) return;
  {
    // Screens are destroyed with their own manager and device current. The braces end the scope
    // before device_ is reset, or the program's device would go.
    const Current current(*this);
    manager_.reset();
  }
  device_.reset();
  is_released_ = false;
}

}  // namespace quorli
