#pragma once

#include "kit/graphics/formats/image_formats.h"

namespace quorli {

// How a camera was held, as an EXIF block says it: 1 to 8, or 0 for none. The bytes are those
// after the "Exif" mark, where the format has one.
int ParseExifOrientation(ImageBytes tiff);
// A block that says nothing else.
std::string MakeExifOrientation(int orientation);

// Turns a stored size into the upright one, and back.
Size TurnSize(Size size, int orientation);
void MakeUpright(PixelBuffer& pixels, int orientation);

}  // namespace quorli
