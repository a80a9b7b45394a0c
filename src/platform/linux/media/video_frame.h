#pragma once

#include <optional>
#include <string>

#include "kit/graphics/pixel_buffer.h"

namespace quorli {

// The first picture of a film, upright; nothing when the file has none. Takes a moment, so it is
// for workers.
std::optional<PixelBuffer> GrabVideoFrame(const std::string& path);

}  // namespace quorli
