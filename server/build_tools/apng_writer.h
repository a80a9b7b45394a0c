#pragma once

#include <string>
#include <vector>

namespace quorli {

// Returns an animated PNG file that loops through PNG files of one size and kind. Unlike a GIF it
// keeps their soft, transparent edges.
std::string WriteAnimatedPng(const std::vector<std::string>& frames, int frame_milliseconds);

}  // namespace quorli
