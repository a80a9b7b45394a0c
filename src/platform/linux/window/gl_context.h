#pragma once

#include <SDL.h>

#include <memory>

namespace quorli {

// OpenGL ES 2.0 in a window, and a second context for a worker that prepares textures.
class GLContext {
 public:
  // To be called before the window is made.
  static void ChooseFormat();
  // Makes the context current; null, with a line in the log, when that fails.
  static std::unique_ptr<GLContext> Create(SDL_Window* window);
  ~GLContext();
  GLContext(const GLContext&) = delete;
  GLContext& operator=(const GLContext&) = delete;

  void SwapBuffers();
  // Code beside SDL may have made another context current, and SDL would not notice.
  void Restore();
  void CreateShared();
  // Call it once, on the worker thread.
  bool MakeSharedCurrent();

 private:
  GLContext(SDL_Window* window, SDL_GLContext context) : window_(window), context_(context) {}

  SDL_Window* const window_;
  const SDL_GLContext context_;
  // A context is only current together with a window, so the worker's has a hidden one.
  SDL_Window* shared_window_ = nullptr;
  SDL_GLContext shared_context_ = nullptr;
};

}  // namespace quorli
