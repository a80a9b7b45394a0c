#pragma once

#include <optional>
#include <string>

#include "kit/base/geometry.h"

struct SDL_SysWMmsg;
struct SDL_Window;

namespace quorli {

// What SDL doesn't do on X11. Xlib's names stay in the source file, since they are macros.

// How much larger than usual the user wants everything: 2 on most screens with small pixels.
float X11GetDesktopScale();
// 0 when the window is none of X11.
unsigned long X11WindowId(SDL_Window* window);
// Where the window is on the screen right now. While the user drags it, some window managers keep
// that from SDL. Nothing when the window is none of X11.
std::optional<Point> X11GetPosition(SDL_Window* window);
// Asks the window manager to show the window in front, wherever it is, also when it is minimised.
// False when the window is none of X11.
bool X11Activate(SDL_Window* window);
// The character that a key press types in the user's keyboard layout, past any input method. Empty
// for shortcuts, for keys that type nothing and for all other messages.
std::string X11TypedCharacter(const SDL_SysWMmsg& message);
// Whether the input method has made the key press of a dead key and the one before it. SDL alone
// can read the character.
bool X11IsComposed(const SDL_SysWMmsg& message);
// Whether Shift was held when a key or a button was pressed. Nothing for all other messages.
std::optional<bool> X11WasShiftHeld(const SDL_SysWMmsg& message);

}  // namespace quorli
