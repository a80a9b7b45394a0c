/*
 * Turns an SDL key symbol into the program's KeyCode. ToKeyCode computes letters, digits and
 * function keys from their ranges, then tries the key's position, and looks up the rest in two
 * tables through Find. The order of these steps decides which reading wins.
 */
#include "platform/linux/window/key_map.h"

#include <algorithm>
#include <iterator>

namespace quorli {
namespace {

struct KeyPair {
  SDL_Keycode sdl;
  KeyCode key;
};

// Left and right modifiers get the same code, so callers can't tell them apart.
constexpr KeyPair kKeys[] = {
    {SDLK_BACKSPACE, KeyCode::kBackspace},
    {SDLK_TAB, KeyCode::kTab},
    {SDLK_RETURN, KeyCode::kEnter},
    {SDLK_KP_ENTER, KeyCode::kEnter},
    {SDLK_LSHIFT, KeyCode::kShift},
    {SDLK_RSHIFT, KeyCode::kShift},
    {SDLK_LCTRL, KeyCode::kControl},
    {SDLK_RCTRL, KeyCode::kControl},
    {SDLK_LALT, KeyCode::kAlt},
    {SDLK_RALT, KeyCode::kAlt},
    {SDLK_ESCAPE, KeyCode::kEscape},
    {SDLK_SPACE, KeyCode::kSpace},
    {SDLK_PAGEUP, KeyCode::kPageUp},
    {SDLK_PAGEDOWN, KeyCode::kPageDown},
    {SDLK_END, KeyCode::kEnd},
    {SDLK_HOME, KeyCode::kHome},
    {SDLK_LEFT, KeyCode::kLeft},
    {SDLK_UP, KeyCode::kUp},
    {SDLK_RIGHT, KeyCode::kRight},
    {SDLK_DOWN, KeyCode::kDown},
    {SDLK_INSERT, KeyCode::kInsert},
    {SDLK_DELETE, KeyCode::kDelete},
    {SDLK_APPLICATION, KeyCode::kMenu},
    {SDLK_MENU, KeyCode::kMenu},
    {SDLK_PLUS, KeyCode::kPlus},
    {SDLK_EQUALS, KeyCode::kPlus},  // the same key on most keyboards
    {SDLK_KP_PLUS, KeyCode::kPlus},
    {SDLK_MINUS, KeyCode::kMinus},
    {SDLK_KP_MINUS, KeyCode::kMinus},
};

// The number pad while Num Lock is off.
constexpr KeyPair kPadKeys[] = {
    {SDLK_KP_0, KeyCode::kInsert},      {SDLK_KP_1, KeyCode::kEnd},  {SDLK_KP_2, KeyCode::kDown},
    {SDLK_KP_3, KeyCode::kPageDown},    {SDLK_KP_4, KeyCode::kLeft}, {SDLK_KP_6, KeyCode::kRight},
    {SDLK_KP_7, KeyCode::kHome},        {SDLK_KP_8, KeyCode::kUp},   {SDLK_KP_9, KeyCode::kPageUp},
    {SDLK_KP_PERIOD, KeyCode::kDelete},
};

template <size_t N>
KeyCode Find(const KeyPair (&keys)[N], SDL_Keycode sdl) {
  const auto found = std::ranges::find(keys, sdl, &KeyPair::sdl);
  return found == std::end(keys) ? KeyCode::kNone : found->key;
}

}  // namespace

KeyCode ToKeyCode(const SDL_Keysym& key) {
  const SDL_Keycode sdl = key.sym;
  // SDL's letter symbols are lower case: 'v' is 118 and becomes 118 - 97 + 65 = 86, 'V'.
  if (sdl >= 'a' && sdl <= 'z') return KeyCode{sdl - 'a' + 'A'};
  if (sdl >= '0' && sdl <= '9') return KeyCode{sdl};
  if (sdl >= SDLK_F1 && sdl <= SDLK_F12) {
    // F5 gives kF1 + 4, so the KeyCode values must follow each other as SDL's do.
    return KeyCode{static_cast<int>(KeyCode::kF1) + sdl - SDLK_F1};
  }
  // With a keyboard of another script, Ctrl+V still is the key where V is.
  if (key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z && sdl >= 0x80) {
    // A Russian layout reports U+043C for the key at V: 25 - 4 + 65 = 86, 'V'.
    return KeyCode{key.scancode - SDL_SCANCODE_A + 'A'};
  }
  // With Num Lock off, 7 on the pad is kHome. With it on, the pad's digits end as kNone, because
  // kKeys has none of them.
  const KeyCode pad_key = key.mod & KMOD_NUM ? KeyCode::kNone : Find(kPadKeys, sdl);
  return pad_key != KeyCode::kNone ? pad_key : Find(kKeys, sdl);
}

}  // namespace quorli
