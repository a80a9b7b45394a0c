/*
 * Holds the window's OpenGL ES context and, after CreateShared, a second one that shares its
 * objects for a worker thread. ChooseFormat sets what later windows and contexts are made with,
 * Create makes the first context, and CreateShared needs that one to be current. Only then can
 * MakeSharedCurrent succeed.
 */
#include "platform/linux/window/gl_context.h"

#include "kit/base/debug_log.h"

namespace quorli {

void GLContext::ChooseFormat() {
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 2);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_RED_SIZE, 8);
  SDL_GL_SetAttribute(SDL_GL_GREEN_SIZE, 8);
  SDL_GL_SetAttribute(SDL_GL_BLUE_SIZE, 8);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 16);
}

std::unique_ptr<GLContext> GLContext::Create(SDL_Window* window) {
  const SDL_GLContext context = SDL_GL_CreateContext(window);
  if (!context) {
    DebugLog("No OpenGL ES 2.0 in this window: %s", SDL_GetError());
    return nullptr;
  }
  SDL_GL_SetSwapInterval(1);
  return std::unique_ptr<GLContext>(new GLContext(window, context));
}

// SDL makes windows on the main thread only, so all that the worker needs is made here.
void GLContext::CreateShared() {
  shared_window_ = SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
  // The new context shares with the one current on this thread. The attribute stays set until
  // changed, hence the 0 afterwards.
  SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 1);
  if (shared_window_) shared_context_ = SDL_GL_CreateContext(shared_window_);
  SDL_GL_SetAttribute(SDL_GL_SHARE_WITH_CURRENT_CONTEXT, 0);
  if (!shared_context_) DebugLog("No second OpenGL context: %s", SDL_GetError());
  // Making a context also makes it current, so the window's own is put back.
  Restore();
}

GLContext::~GLContext() {
  if (shared_context_) SDL_GL_DeleteContext(shared_context_);
  if (shared_window_) SDL_DestroyWindow(shared_window_);
  SDL_GL_DeleteContext(context_);
}

void GLContext::SwapBuffers() { SDL_GL_SwapWindow(window_); }

void GLContext::Restore() {
  // SDL skips a call for the pair it believes to be current, so releasing first makes the second
  // call take effect.
  SDL_GL_MakeCurrent(window_, nullptr);
  SDL_GL_MakeCurrent(window_, context_);
}

bool GLContext::MakeSharedCurrent() {
  // SDL keeps notes for each thread, and no other thread than its own gives them back.
  thread_local struct ThreadEnd {
    ~ThreadEnd() { SDL_TLSCleanup(); }
  } thread_end;
  return shared_context_ && SDL_GL_MakeCurrent(shared_window_, shared_context_) == 0;
}

}  // namespace quorli
