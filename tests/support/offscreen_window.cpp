/*
 * Opens a hidden window on SDL's offscreen driver, gives it an OpenGL ES 2 context and installs a
 * render device on it for the whole program. A second context that shares its textures can be made
 * for another thread. Anything SDL can't create aborts the test with SDL's message, so no null
 * window or context is ever kept.
 */
#include "tests/support/offscreen_window.h"

#include <SDL.h>

#include <cstdio>
#include <cstdlib>

namespace quorli {
namespace {

void* CheckSdl(void* made, const char* what) {
  if (made) return made;
  std::fprintf(stderr, "No %s: %s\n", what, SDL_GetError());
  std::abort();
}

SDL_Window* CreateHiddenWindow(int width, int height) {
  return static_cast<SDL_Window*>(CheckSdl(
      SDL_CreateWindow("offscreen", 0, 0, width, height, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN),
      "offscreen window"));
}

}  // namespace

OffscreenWindow::OffscreenWindow(int width, int height) : size_{width, height} {
  // The driver is chosen when the video subsystem starts, and the attributes below are read when
  // the window and context are created, so this order matters.
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  SDL_InitSubSystem(SDL_INIT_VIDEO);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 2);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 16);
  window_ = CreateHiddenWindow(width, height);
  context_ = CheckSdl(SDL_GL_CreateContext(window_), "OpenGL ES context");
  SetRenderDevice(CreateRenderDeviceGLES2());
  device().CreateResources();
  device().SetScreenSize(width, height);
  device().SetShapeFont(CreateShapeFont());
}

OffscreenWindow::~OffscreenWindow() {
  // The device goes first, while the context it has drawn with still exists.
  SetRenderDevice(nullptr);
  if (shared_context_) SDL_GL_DeleteContext(shared_context_);
  if (shared_window_) SDL_DestroyWindow(shared_window_);
  SDL_GL_DeleteContext(context_);
  SDL_DestroyWindow(window_);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void OffscreenWindow::ReplaceContext() {
  SDL_GL_DeleteContext(context_);
  // SDL makes the new context current as it creates it. The render device stays installed and
  // isn't told that its resources are gone.
  context_ = CheckSdl(SDL_GL_CreateContext(window_), "OpenGL ES context");
}

std::function<bool()> OffscreenWindow::CreateSharedContext() {
  SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1);
  shared_window_ = CreateHiddenWindow(1, 1);
  shared_context_ = CheckSdl(SDL_GL_CreateContext(shared_window_), "shared context");
  // Switched off again so that a later ReplaceContext shares nothing.
  SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 0);
  // Creating the shared context made it current here, so the window's own one has to be restored.
  SDL_GL_MakeCurrent(window_, context_);
  return [this] {
    // SDL keeps a few notes for a thread that it didn't start.
    thread_local struct ThreadEnd {
      ~ThreadEnd() { SDL_TLSCleanup(); }
    } thread_end;
    return SDL_GL_MakeCurrent(shared_window_, shared_context_) == 0;
  };
}

}  // namespace quorli
