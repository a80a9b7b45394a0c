#pragma once

#include <SDL.h>

#include "kit/base/key_code.h"

namespace quorli {

// kNone for keys that the program doesn't know.
KeyCode ToKeyCode(const SDL_Keysym& key);

}  // namespace quorli
