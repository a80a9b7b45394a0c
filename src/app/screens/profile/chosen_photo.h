#pragma once

#include <memory>
#include <string>

#include "kit/graphics/bitmap.h"

namespace quorli {

// A photo of the user's, no larger than the server needs it. Null when it can't be read.
std::unique_ptr<Bitmap> LoadChosenPhoto(const std::string& path);

}  // namespace quorli
