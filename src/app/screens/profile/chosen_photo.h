#pragma once

#include <memory>
#include <string>

#include "kit/graphics/bitmap.h"

namespace quorli {

// A copy of a photo of the user's, no larger than the server needs it. Its file stays until the
// program starts again. Null when the photo can't be read.
std::unique_ptr<Bitmap> CopyChosenPhoto(const std::string& path);

}  // namespace quorli
