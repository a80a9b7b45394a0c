#pragma once

#include <functional>
#include <string_view>

#include "kit/base/geometry.h"

namespace quorli {

// Hears of every text that a canvas writes into the window, as far as it can be seen there. Tests
// read the window with it, as a person would. None ends it.
using TextReader = std::function<void(std::string_view text, const Rect& place)>;
void SetTextReader(TextReader reader);

}  // namespace quorli
