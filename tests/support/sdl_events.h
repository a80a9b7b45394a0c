/*
 * Builds SDL events from zeroed structs, so fields that aren't set here, such as the window's
 * number and the timestamp, stay 0.
 */
#pragma once

#include <SDL.h>

#include <cstring>

namespace quorli {

// What SDL reports when a person does these things.

inline SDL_Event KeyEvent(Uint32 type, SDL_Keycode key, Uint16 modifiers = 0) {
  SDL_Event event{};
  event.type = type;
  // The scancode follows from the current keyboard layout.
  event.key.keysym = {SDL_GetScancodeFromKey(key), key, modifiers, 0};
  return event;
}

inline SDL_Event TextEvent(const char* text) {
  SDL_Event event{};
  event.type = SDL_TEXTINPUT;
  // One byte less than the buffer holds, so the zero at its end survives; longer text is cut.
  std::strncpy(event.text.text, text, sizeof event.text.text - 1);
  return event;
}

inline SDL_Event ButtonEvent(Uint32 type, Uint8 button, int x, int y, Uint8 clicks = 1) {
  SDL_Event event{};
  event.type = type;
  event.button.button = button;
  event.button.clicks = clicks;
  event.button.x = x;
  event.button.y = y;
  return event;
}

inline SDL_Event MotionEvent(int x, int y) {
  SDL_Event event{};
  event.type = SDL_MOUSEMOTION;
  event.motion.x = x;
  event.motion.y = y;
  return event;
}

}  // namespace quorli
