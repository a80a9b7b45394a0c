#include "app/main/application.h"

#include <random>

#include "app/core/look.h"
#include "app/core/redraw.h"
#include "kit/base/file_system.h"
#include "kit/base/lookup_presets.h"
#include "kit/base/main_thread.h"
#include "kit/base/random.h"
#include "kit/base/text_table.h"
#include "kit/graphics/render_device.h"
#include "kit/ui/layout_fit.h"
#include "platform/main_window.h"

namespace quorli {
namespace {

// A table that can't be read is in the log, and the program goes on without it.
void LoadPresets() {
  LoadStringPresets();
  LoadKeyStringPresets();
  LoadFileMappingPresets();
  LoadZipCodePresets();
}

}  // namespace

void Application::Init(MainWindow& window) {
  SeedRandom(std::random_device()());
  SetChineseLocale(true);
  LoadPresets();

  SetRenderDevice(CreateRenderDeviceGLES2());
  GetRenderDevice()->CreateResources();
  GetRenderDevice()->SetShapeFont(CreateShapeFont());
  const Rect client = window.GetClientRect();
  Resize({client.width(), client.height()});
}

void Application::Start() { AppRequestRedraw(); }

void Application::Shutdown() {
  Pause();
  DropMainThreadWork();
  SetRenderDevice(nullptr);
  ResetFileSystem();
}

bool Application::Tick() {
  DrainMainThreadWork();
  return !paused_ && Draw();
}

bool Application::Draw() {
  RenderDevice& device = *GetRenderDevice();
  device.Clear(PackColor(look::kPage));
  device.Begin2D();
  return device.End2D();
}

bool Application::IsIdle() const { return !IsRedrawRequested(); }

void Application::Pause() {
  if (paused_) return;
  paused_ = true;
  GetRenderDevice()->ReleaseResources();
}

void Application::Resume() {
  if (!paused_) return;
  paused_ = false;
  GetRenderDevice()->CreateResources();
  AppRequestRedraw();
}

void Application::Resize(Size size) {
  GetRenderDevice()->SetScreenSize(size.width, size.height);
  SetDesignScale(GetDesignScale(size));
}

void Application::Invalidate() { GetRenderDevice()->Invalidate(); }

void Application::PostKeyDown(KeyCode key) { AppRequestRedraw(); }

void Application::PostKeyUp(KeyCode key) { AppRequestRedraw(); }

void Application::PostText(std::string text) { AppRequestRedraw(); }

void Application::PointerDown(int pointer, Point position) { AppRequestRedraw(); }

void Application::PointerMove(int pointer, Point position) { AppRequestRedraw(); }

void Application::PointerUp(int pointer, Point position) { AppRequestRedraw(); }

void Application::PointerHover(Point position) { AppRequestRedraw(); }

void Application::DoubleClick(Point position) { AppRequestRedraw(); }

void Application::LongPress() { AppRequestRedraw(); }

void Application::MouseWheel(Point position, int delta) { AppRequestRedraw(); }

bool Application::SendCommand(UIEventId id, int64_t value, std::any data) {
  AppRequestRedraw();
  return false;
}

void Application::OpenSession(std::string id) { AppRequestRedraw(); }

}  // namespace quorli
