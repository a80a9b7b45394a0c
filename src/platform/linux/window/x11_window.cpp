/*
 * Speaks to the X server directly, mostly through the display connection that SDL has already
 * opened. The functions that take a window first get its X11 handles from GetX11Info and return an
 * empty result if there are none. Those that take a message inspect the raw X event that SDL
 * passes along, and look at its type before they read the fields of that type.
 */
#include "platform/linux/window/x11_window.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xutil.h>
#include <gdk/gdk.h>

#include <algorithm>
#include <cstdlib>

namespace quorli {
namespace {

bool GetX11Info(SDL_Window* window, SDL_SysWMinfo& info) {
  // SDL reads this version to learn which layout of the struct the caller knows, so it must be
  // filled in before the call.
  SDL_VERSION(&info.version);
  return SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11;
}

// The X server's time right now: it stamps every change with it, even one of nothing.
Time GetServerTime(Display* display, Window window) {
  Atom changed = XInternAtom(display, "QUORLI_TIME", False);
  // Appending zero bytes leaves the property as it is, yet the server reports it with a
  // PropertyNotify.
  XChangeProperty(display, window, changed, changed, 8, PropModeAppend, nullptr, 0);
  XEvent event;
  // Waits until that report arrives and leaves other events in the queue. The window must have
  // PropertyChangeMask selected, or the wait never ends.
  XIfEvent(
      display, &event,
      +[](Display*, XEvent* event, XPointer changed) -> Bool {
        return event->type == PropertyNotify &&
               event->xproperty.atom == *reinterpret_cast<Atom*>(changed);
      },
      reinterpret_cast<XPointer>(&changed));
  return event.xproperty.time;
}

}  // namespace

// Every desktop tells it as the resolution of texts.
float X11GetDesktopScale() {
  constexpr float kUsualResolution = 96;
  Display* const display = XOpenDisplay(nullptr);
  if (!display) return 1;
  // The string belongs to the display, so it is parsed before the display is closed.
  const char* const resolution = XGetDefault(display, "Xft", "dpi");
  const float scale = resolution ? std::strtof(resolution, nullptr) / kUsualResolution : 1;
  XCloseDisplay(display);
  // 192 gives 2. 72 would give 0.75 and is raised to 1, as is the 0 of a text that is no number.
  return std::max(scale, 1.0f);
}

unsigned long X11WindowId(SDL_Window* window) {
  SDL_SysWMinfo info;
  return GetX11Info(window, info) ? info.info.x11.window : 0;
}

std::optional<Point> X11GetPosition(SDL_Window* window) {
  SDL_SysWMinfo info;
  if (!GetX11Info(window, info)) return std::nullopt;
  Display* display = info.info.x11.display;
  Point position;
  Window child = 0;
  // Translates the window's own corner, 0 and 0, into coordinates of the root window.
  XTranslateCoordinates(display, info.info.x11.window, DefaultRootWindow(display), 0, 0,
                        &position.x, &position.y, &child);
  return position;
}

bool X11Activate(SDL_Window* window) {
  SDL_SysWMinfo info;
  if (!GetX11Info(window, info)) return false;
  Display* display = info.info.x11.display;
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = info.info.x11.window;
  event.xclient.message_type = XInternAtom(display, "_NET_ACTIVE_WINDOW", False);
  event.xclient.format = 32;
  event.xclient.data.l[0] = 2;  // on the user's behalf, so that it isn't refused as a stolen focus
  // Without it, GNOME doesn't go to the window's workspace.
  event.xclient.data.l[1] = static_cast<long>(GetServerTime(display, info.info.x11.window));
  // Window managers listen for such requests at the root window, with these two masks.
  XSendEvent(display, DefaultRootWindow(display), False,
             SubstructureNotifyMask | SubstructureRedirectMask, &event);
  XFlush(display);
  return true;
}

std::string X11TypedCharacter(const SDL_SysWMmsg& message) {
  if (message.subsystem != SDL_SYSWM_X11 || message.msg.x11.event.type != KeyPress) return {};
  XKeyEvent press = message.msg.x11.event.xkey;
  // With Ctrl, or with Mod1 and Mod4, commonly Alt and Super, the press is a shortcut.
  if (press.state & (ControlMask | Mod1Mask | Mod4Mask)) return {};
  KeySym symbol = NoSymbol;
  char text[8];
  // Only the symbol matters here. The text it writes is overwritten below with UTF-8, which takes
  // 6 bytes at most.
  XLookupString(&press, text, sizeof text, &symbol, nullptr);
  const gunichar character = gdk_keyval_to_unicode(symbol);
  if (!g_unichar_isprint(character)) return {};
  return std::string(text, g_unichar_to_utf8(character, text));
}

bool X11IsComposed(const SDL_SysWMmsg& message) {
  const XEvent& event = message.msg.x11.event;
  // No real key has the code 0; input methods use it for a press that carries composed text.
  return message.subsystem == SDL_SYSWM_X11 && event.type == KeyPress && event.xkey.keycode == 0;
}

std::optional<bool> X11WasShiftHeld(const SDL_SysWMmsg& message) {
  if (message.subsystem != SDL_SYSWM_X11) return std::nullopt;
  const XEvent& event = message.msg.x11.event;
  // The state is that from just before the event, so the press of Shift itself doesn't count as
  // held.
  if (event.type == KeyPress) return (event.xkey.state & ShiftMask) != 0;
  if (event.type == ButtonPress) return (event.xbutton.state & ShiftMask) != 0;
  return std::nullopt;
}

}  // namespace quorli
