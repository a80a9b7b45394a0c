#include "app/main/application.h"

#include <GLES2/gl2.h>

#include <random>

#include "app/core/redraw.h"
#include "kit/base/main_thread.h"
#include "kit/base/random.h"

namespace quorli {

void Application::Init(MainWindow& window) { SeedRandom(std::random_device()()); }

void Application::Start() { AppRequestRedraw(); }

void Application::Shutdown() {
  Pause();
  DropMainThreadWork();
}

bool Application::Tick() {
  DrainMainThreadWork();
  if (paused_) return false;
  Draw();
  return true;
}

void Application::Draw() {
  glClearColor(0.95f, 0.96f, 0.97f, 1);
  glClear(GL_COLOR_BUFFER_BIT);
}

bool Application::IsIdle() const { return !IsRedrawRequested(); }

void Application::Pause() { paused_ = true; }

void Application::Resume() {
  if (!paused_) return;
  paused_ = false;
  AppRequestRedraw();
}

void Application::Resize(Size size) { glViewport(0, 0, size.width, size.height); }

void Application::Invalidate() { AppRequestRedraw(); }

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
