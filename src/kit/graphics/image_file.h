#pragma once

#include <optional>
#include <string>

#include "kit/base/geometry.h"
#include "kit/graphics/image_costs.h"
#include "kit/graphics/pixel_operations.h"

namespace quorli {

enum class ImageFileType { kNone, kBmp, kTga, kGif, kPng, kJpeg, kWebp };

// By the ending of the name.
ImageFileType GetImageFileType(const std::string& name);

struct ImageInfo {
  Size size;  // upright, as the pixels will be
  bool has_alpha = false;
  ImageFileType type = ImageFileType::kNone;
};

// Reads pictures through the current file system. What a file really holds decides, not its ending.
// Damaged files are refused, with the reason in the log. Of an animation the first frame is read.
std::optional<ImageInfo> ReadImageInfo(const std::string& path);
// With a size, a picture that is much larger comes back smaller: large enough to cover that size,
// unless it is so long and thin that this would take a multiple of its pixels.
std::optional<PixelBuffer> LoadImageFile(const std::string& path, Size needed = {});
// For pairs of files: "name.jpg" holds the colours, and a grey "name.png" of the same size the
// alpha. A PNG that has alpha itself, or no such partner, comes back as it is.
std::optional<PixelBuffer> LoadPngImageWithColourJpeg(const std::string& path);

// By the ending of the path: PNG, JPEG, WebP or BMP. The quality is that of JPEG and WebP; above
// 99, WebP keeps every pixel. PNG also takes grey pixels of one channel.
bool SaveImageFile(const std::string& path, const PixelBuffer& pixels, int quality = 90);

// The file's content without what a camera writes beside the picture, like the place where it was
// taken. The pixels aren't packed anew, and it is shown as before. For JPEG, PNG and WebP.
std::string RemoveMetadata(std::string file);

}  // namespace quorli
