#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "kit/base/geometry.h"
#include "kit/graphics/pixel_operations.h"

namespace quorli {

enum class ImageFileType { kNone, kBmp, kTga, kGif, kPng, kJpeg, kWebp };

// By the ending of the name.
ImageFileType GetImageFileType(const std::string& name);

// No picture may have more pixels than this, whatever its file says.
inline constexpr int64_t kMaxImagePixels = 64 * 1024 * 1024;

struct ImageInfo {
  Size size;  // upright, as the pixels will be
  bool has_alpha = false;
  ImageFileType type = ImageFileType::kNone;
};

// Reads pictures through the current file system. What a file really holds decides, not its ending.
// Damaged files are refused, with the reason in the log. Of an animation the first frame is read.
std::optional<ImageInfo> ReadImageInfo(const std::string& path);
// With a size, a picture that is much larger may come back smaller, but never below that size.
std::optional<PixelBuffer> LoadImageFile(const std::string& path, Size needed = {});

// By the ending of the path: PNG, JPEG, WebP or BMP. The quality is that of JPEG and WebP; above
// 99, WebP keeps every pixel.
bool SaveImageFile(const std::string& path, const PixelBuffer& pixels, int quality = 90);

}  // namespace quorli
