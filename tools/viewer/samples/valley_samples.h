#pragma once

#include <string_view>

namespace quorli {

// Moves the camera of the sample "valley". False when that isn't open, or has no such lookout.
bool LookAtValleyFrom(std::string_view lookout);

}  // namespace quorli
