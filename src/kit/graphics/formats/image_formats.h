#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

#include "kit/graphics/image_file.h"

namespace quorli {

class AnimationDecoder;

// The file formats of pictures, each in a file of its own. A reader gets the file in memory,
// believes nothing that it says, and throws an ImageError with the reason when it can't be read.
// image_file.cpp and animated_image.cpp choose the reader and catch what it throws.
using ImageBytes = std::span<const uint8_t>;

inline ImageBytes AsImageBytes(const std::string& file) {
  return {reinterpret_cast<const uint8_t*>(file.data()), file.size()};
}

inline std::string_view AsText(ImageBytes bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

class ImageError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Throws when a picture is empty or has more pixels than any may have.
Size CheckImageSize(int64_t width, int64_t height);

// What the bytes hold, whatever the file is called.
ImageFileType DetectImageType(ImageBytes file);

// The first bytes of a file are enough when they hold its header.
ImageInfo ReadPngInfo(ImageBytes file);
ImageInfo ReadJpegInfo(ImageBytes file);
ImageInfo ReadWebpInfo(ImageBytes file);
ImageInfo ReadGifInfo(ImageBytes file);
ImageInfo ReadBmpInfo(ImageBytes file);
ImageInfo ReadTgaInfo(ImageBytes file);

// The size that a picture is kept at for the `needed` size of LoadImageFile; never a larger one.
Size ShrinkToNeeded(Size size, Size needed);

// `needed` is that of LoadImageFile, for the formats that can be decoded at a smaller size.
PixelBuffer ReadPng(ImageBytes file, Size needed = {});
PixelBuffer ReadJpeg(ImageBytes file, Size needed);
PixelBuffer ReadWebp(ImageBytes file, Size needed);
PixelBuffer ReadGif(ImageBytes file, Size needed = {});
PixelBuffer ReadBmp(ImageBytes file);
PixelBuffer ReadTga(ImageBytes file);

// The file in memory decodes as a picture, whole.
bool IsPicture(ImageBytes file);
// By what its header says.
bool IsHugePicture(ImageBytes file);

std::string WritePng(const PixelBuffer& pixels);
std::string WriteJpeg(const PixelBuffer& pixels, int quality);
std::string WriteWebp(const PixelBuffer& pixels, int quality);
std::string WriteBmp(const PixelBuffer& pixels);

// The bytes must outlive the decoder. A PNG file without an animation is one of a single frame.
std::unique_ptr<AnimationDecoder> OpenGif(ImageBytes file);
std::unique_ptr<AnimationDecoder> OpenApng(ImageBytes file);

}  // namespace quorli
