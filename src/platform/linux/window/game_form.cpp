#include "platform/linux/window/game_form.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/graphics/pixel_operations.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/window/overlay_window.h"
#include "platform/linux/window/x11_window.h"

namespace quorli {
namespace {

constexpr Size kDefaultSize{640, 960};  // where the desktop enlarges nothing
// What X11 can make a window of; anything else in the settings is a slip.
constexpr int kLargestSide = 32767;
constexpr int kIdleFrameMilliseconds = 100;
// GTK's windows are painted between our frames.
constexpr int kIdleFrameWithGtkWindow = 10;

int RefreshRate(SDL_Window* window) {
  SDL_DisplayMode mode;
  const int display = SDL_GetWindowDisplayIndex(window);
  const bool known = SDL_GetCurrentDisplayMode(display, &mode) == 0 && mode.refresh_rate > 0;
  return known ? mode.refresh_rate : 60;
}

// SDL takes every program for a game unless told otherwise.
void BehaveAsOneOfManyWindows() {
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  // Only a signal ends the program without a question.
  SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
}

// Only a window of X11 can have web pages, films and dialogs over it. Where there is no display for
// one, SDL would rather run unseen than not at all. Tests ask for other drivers.
void ChooseDriver() {
  const std::string_view wish =
      SDL_GetHint(SDL_HINT_VIDEODRIVER) ? SDL_GetHint(SDL_HINT_VIDEODRIVER) : "";
  if (!wish.empty() && !wish.starts_with("wayland")) return;
  SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11,wayland", SDL_HINT_OVERRIDE);
}

// SDL looks for the input method by the session's display. In a Wayland session that isn't the one
// that the window is on. Programs that this one starts have to know the true session again.
bool InitSdlForX11() {
  constexpr char kSession[] = "XDG_SESSION_TYPE";
  const char* const session = std::getenv(kSession);
  if (!session) return SDL_Init(SDL_INIT_VIDEO) == 0;
  const std::string kept = session;
  setenv(kSession, "x11", /*overwrite=*/true);
  const bool has_started = SDL_Init(SDL_INIT_VIDEO) == 0;
  setenv(kSession, kept.c_str(), /*overwrite=*/true);
  return has_started;
}

// An input method may keep the press of Shift for itself. SDL then misses it, and hands the input
// method a comma where the user typed "，". X11 knows better, and tells with every key.
void CatchUpWithShift(bool held) {
  const SDL_Keymod known = SDL_GetModState();
  if (held == ((known & KMOD_SHIFT) != 0)) return;
  SDL_SetModState(static_cast<SDL_Keymod>(held ? known | KMOD_LSHIFT : known & ~KMOD_SHIFT));
  SDL_Event event{};
  event.type = held ? SDL_KEYDOWN : SDL_KEYUP;
  event.key.keysym.scancode = SDL_SCANCODE_LSHIFT;
  event.key.keysym.sym = SDLK_LSHIFT;
  SDL_PushEvent(&event);
}

bool IsTyping(const SDL_Event& event) {
  return event.type == SDL_KEYDOWN || event.type == SDL_TEXTINPUT || event.type == kComposedText ||
         (event.type == SDL_SYSWMEVENT && !X11TypedCharacter(*event.syswm.msg).empty());
}

// The right button acts when it is released.
bool IsPress(const SDL_Event& event) {
  return event.type == SDL_MOUSEBUTTONDOWN ||
         (event.type == SDL_MOUSEBUTTONUP && event.button.button == SDL_BUTTON_RIGHT);
}

// Whether it is for a window that lies over the program, or was meant for one.
bool IsForOverlay(const SDL_Event& event) {
  if (IsTyping(event) && OverlayWindow::TakeKeyboard()) return true;
  return (IsTyping(event) || IsPress(event)) && OverlayWindow::HasJustGone();
}

// Sees X11's events before SDL and the input method do. They are queued only while SDL sends no
// characters of its own.
int FilterEvent(void*, SDL_Event* event) {
  static bool is_composed = false;
  if (event->type == SDL_TEXTINPUT && std::exchange(is_composed, false)) {
    event->type = kComposedText;
    SDL_EventState(SDL_TEXTINPUT, SDL_DISABLE);
  }
  if (event->type != SDL_SYSWMEVENT) return true;
  if (const std::optional<bool> held = X11WasShiftHeld(*event->syswm.msg)) CatchUpWithShift(*held);
  if (SDL_IsTextInputActive()) return false;
  // SDL sends the character next, if it may.
  is_composed = X11IsComposed(*event->syswm.msg);
  if (is_composed) SDL_EventState(SDL_TEXTINPUT, SDL_ENABLE);
  return true;
}

}  // namespace

Rect FitToWorkArea(Size outer, const Rect& work_area) {
  const int margin = (work_area.height() - outer.height) / 2;
  if (margin >= 0) {
    return Rect::At(work_area.left + margin, work_area.top + margin, outer.width, outer.height);
  }
  const int height = work_area.height();
  return Rect::At(work_area.left, work_area.top, std::min(outer.width, 2 * height / 3), height);
}

GameForm::GameForm(WindowClient& client)
    : client_(client), input_(client, settings_.ReadInt("developer").value_or(0) != 0) {}

GameForm::~GameForm() {
  SetMainWindow(nullptr);
  context_.reset();
  if (window_) SDL_DestroyWindow(window_);
  SDL_Quit();
}

bool GameForm::Create(const std::string& title) {
  BehaveAsOneOfManyWindows();
  ChooseDriver();
  // Looking for GLX first takes as long as making the window, and only EGL has OpenGL ES for sure.
  SDL_SetHintWithPriority(SDL_HINT_VIDEO_X11_FORCE_EGL, "1", SDL_HINT_DEFAULT);
  // Composed text is shown by the input method itself, beside the field.
  SDL_SetHint(SDL_HINT_IME_INTERNAL_EDITING, "1");
  if (!InitSdlForX11()) {
    DebugLog("No display: %s", SDL_GetError());
    return false;
  }
  SDL_SetEventFilter(FilterEvent, nullptr);
  SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
  // Nothing here takes what is dropped, and other programs tell their users so.
  for (const Uint32 drop : {SDL_DROPFILE, SDL_DROPTEXT}) SDL_EventState(drop, SDL_IGNORE);
  GLContext::ChooseFormat();
  const Size size = ReadStoredSize();
  window_ = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_UNDEFINED, SDL_WINDOWPOS_UNDEFINED,
                             size.width, size.height, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
  if (!window_) {
    DebugLog("No window: %s", SDL_GetError());
    return false;
  }
  Place();
  SDL_ShowWindow(window_);
  context_ = GLContext::Create(window_);
  if (!context_) return false;
  // Only now the desktop has drawn its frame around the window, whose size counts too.
  SDL_PumpEvents();
  Place();
  if (GetClientSize() != size) SwapBuffers();  // they take the window's new size only then
  SDL_StartTextInput();
  wake_up_event_ = SDL_RegisterEvents(1);
  SetMainWindow(this);
  return true;
}

void GameForm::SetIcon(PixelBuffer picture) {
  MirrorPixels(picture, /*horizontally=*/false, /*vertically=*/true);
  SDL_Surface* const icon = SDL_CreateRGBSurfaceWithFormatFrom(
      picture.bytes.data(), picture.width, picture.height, 32, static_cast<int>(picture.RowSize()),
      SDL_PIXELFORMAT_RGBA32);
  SDL_SetWindowIcon(window_, icon);
  SDL_FreeSurface(icon);
}

void GameForm::SetFrameStyle(FrameStyle style) {
  SDL_SetWindowBordered(window_, style == FrameStyle::kNone ? SDL_FALSE : SDL_TRUE);
  SDL_SetWindowResizable(window_, style == FrameStyle::kResizable ? SDL_TRUE : SDL_FALSE);
  if (style == FrameStyle::kNone) SDL_SetWindowPosition(window_, 0, 0);
}

bool GameForm::SetFullScreenDisplayMode(Size size, int bits_per_pixel, int refresh_rate) {
  const int display = SDL_GetWindowDisplayIndex(window_);
  std::optional<SDL_DisplayMode> best;
  const auto fitness = [&](const SDL_DisplayMode& mode) {
    const int bits = SDL_BYTESPERPIXEL(mode.format) * 8;
    return std::pair(bits == bits_per_pixel, mode.refresh_rate == refresh_rate);
  };
  for (int i = 0; i < SDL_GetNumDisplayModes(display); ++i) {
    SDL_DisplayMode mode;
    if (SDL_GetDisplayMode(display, i, &mode) != 0 || Size{mode.w, mode.h} != size) continue;
    if (!best || fitness(mode) > fitness(*best)) best = mode;
  }
  return best && SDL_SetWindowDisplayMode(window_, &*best) == 0 &&
         SDL_SetWindowFullscreen(window_, SDL_WINDOW_FULLSCREEN) == 0;
}

void GameForm::Place() {
  int top = 0, left = 0, bottom = 0, right = 0;
  SDL_GetWindowBordersSize(window_, &top, &left, &bottom, &right);
  const Size size = GetClientSize();
  const Size outer{size.width + left + right, size.height + top + bottom};
  const Rect frame = FitToWorkArea(outer, GetWorkArea());
  SDL_SetWindowSize(window_, frame.width() - left - right, frame.height() - top - bottom);
  SDL_SetWindowPosition(window_, frame.left + left, frame.top + top);
}

Size GameForm::ReadStoredSize() const {
  const auto read = [this](const char* name, int otherwise) {
    const int side = settings_.ReadInt(name).value_or(0);
    return side > 0 && side <= kLargestSide ? side : otherwise;
  };
  const float scale = X11GetDesktopScale();
  return {read("width", static_cast<int>(kDefaultSize.width * scale)),
          read("height", static_cast<int>(kDefaultSize.height * scale))};
}

void GameForm::StoreSize(Size size) {
  if (size.width <= 0 || size.height <= 0) return;
  settings_.WriteInt("width", size.width);
  settings_.WriteInt("height", size.height);
}

void GameForm::HandleEvents() {
  wake_up_pending_ = false;
  SDL_Event event;
  while (SDL_PollEvent(&event)) {
    if (event.type == SDL_QUIT) {
      closing_ = true;
    } else if (event.type == SDL_WINDOWEVENT) {
      if (event.window.windowID == SDL_GetWindowID(window_)) OnWindowEvent(event.window);
    } else if (!IsForOverlay(event)) {
      input_.Handle(event);
    }
  }
  input_.FlushText();
}

void GameForm::OnWindowEvent(const SDL_WindowEvent& event) {
  switch (event.event) {
    case SDL_WINDOWEVENT_MINIMIZED:
      minimized_ = true;
      client_.Pause();
      break;
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_MAXIMIZED:
      minimized_ = false;
      client_.Resume();
      break;
    case SDL_WINDOWEVENT_SIZE_CHANGED:
      SwapBuffers();
      client_.Resize(GetClientSize());
      break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
      has_focus_ = false;
      break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
      has_focus_ = true;
      OverlayWindow::TakeKeyboard();
      break;
    case SDL_WINDOWEVENT_EXPOSED:
      client_.Invalidate();
      break;
    // With the worker's window beside it, closing this one is not yet the end for SDL.
    case SDL_WINDOWEVENT_CLOSE:
      restart_ = false;
      Close();
      break;
  }
}

void GameForm::WaitForNextFrame(int64_t frame_start) {
  const bool resting = minimized_ || client_.IsIdle();
  const int rest = GtkHost::HasWindow() ? kIdleFrameWithGtkWindow : kIdleFrameMilliseconds;
  const int frame = resting ? rest : 1000 / RefreshRate(window_);
  const int left = static_cast<int>(frame_start + frame - ClockMilliseconds());
  if (left <= 0) return;
  if (resting) {
    SDL_WaitEventTimeout(nullptr, left);
  } else {
    SDL_Delay(left);
  }
}

void GameForm::WakeUp() {
  if (wake_up_pending_.exchange(true)) return;
  SDL_Event event{};
  event.type = wake_up_event_;
  SDL_PushEvent(&event);
}

Size GameForm::GetClientSize() const {
  Size size;
  SDL_GetWindowSize(window_, &size.width, &size.height);
  return size;
}

Rect GameForm::GetClientRect() const {
  Point position;
  SDL_GetWindowPosition(window_, &position.x, &position.y);
  position = X11GetPosition(window_).value_or(position);
  const Size size = GetClientSize();
  return Rect::At(position.x, position.y, size.width, size.height);
}

Rect GameForm::GetWorkArea() const {
  SDL_Rect area{};
  SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(window_)), &area);
  return Rect::At(area.x, area.y, area.w, area.h);
}

unsigned long GameForm::GetX11Id() const { return X11WindowId(window_); }

// On X11, SDL waits until the window is visible, and on another workspace it never may be.
void GameForm::Raise() {
  if (X11Activate(window_)) return;
  SDL_RestoreWindow(window_);
  SDL_RaiseWindow(window_);
}

bool GameForm::IsActive() const {
  return !minimized_ && (has_focus_ || GtkHost::HasActiveWindow());
}

bool GameForm::IsCovered() const { return OverlayWindow::FindCover() != nullptr; }

// GNOME tells of such a window by a notification of its own, which would only come before the one
// that says what is new.
void GameForm::AskForAttention() {
  const char* const desktop = std::getenv("XDG_CURRENT_DESKTOP");
  if (desktop && std::string_view(desktop).find("GNOME") != std::string_view::npos) return;
  SDL_FlashWindow(window_, SDL_FLASH_UNTIL_FOCUSED);
}

void GameForm::SetTextInputRect(const Rect& rect) {
  const SDL_Rect area{rect.left, rect.top, rect.width(), rect.height()};
  SDL_SetTextInputRect(&area);
}

// SDL stops its characters together with the input method, so they are read from X11's own key
// events meanwhile. Elsewhere there is no second source, and the input method has to stay.
void GameForm::UseInputMethod(bool use) {
  if (use == static_cast<bool>(SDL_IsTextInputActive()) || GetX11Id() == 0) return;
  use ? SDL_StartTextInput() : SDL_StopTextInput();
}

void GameForm::SetHeightFraction(float fraction) {
  const Size size = GetClientSize();
  if (size.height <= 0) return;
  const int height = static_cast<int>(std::lround(GetWorkArea().height() * fraction));
  const float ratio = static_cast<float>(size.width) / size.height;
  StoreSize({static_cast<int>(std::lround(height * ratio)), height});
}

void GameForm::SetAspectRatio(float ratio) {
  const int height = GetClientSize().height;
  const float width = height * std::clamp(ratio, 0.5f, 0.6666f);
  StoreSize({static_cast<int>(std::lround(width)), height});
}

void GameForm::Close() { closing_ = closing_ || client_.MayClose(); }

void GameForm::Quit() {
  restart_ = true;
  Close();
}

void GameForm::RestoreContext() { context_->Restore(); }

std::function<bool()> GameForm::CreateSharedContext() {
  context_->CreateShared();
  return [this] { return context_->MakeSharedCurrent(); };
}

}  // namespace quorli
