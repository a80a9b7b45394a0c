#include "kit/graphics/image_file.h"

#include <algorithm>
#include <string_view>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/formats/image_formats.h"

namespace quorli {
namespace {

// Enough for the header of nearly every picture.
constexpr size_t kHeaderSize = 32 * 1024;

ImageInfo ReadInfo(ImageBytes file) {
  switch (DetectImageType(file)) {
    case ImageFileType::kPng:
      return ReadPngInfo(file);
    case ImageFileType::kJpeg:
      return ReadJpegInfo(file);
    case ImageFileType::kWebp:
      return ReadWebpInfo(file);
    case ImageFileType::kGif:
      return ReadGifInfo(file);
    case ImageFileType::kBmp:
      return ReadBmpInfo(file);
    default:
      return ReadTgaInfo(file);
  }
}

PixelBuffer ReadPixels(ImageBytes file, Size needed) {
  switch (DetectImageType(file)) {
    case ImageFileType::kPng:
      return ReadPng(file);
    case ImageFileType::kJpeg:
      return ReadJpeg(file, needed);
    case ImageFileType::kWebp:
      return ReadWebp(file, needed);
    case ImageFileType::kGif:
      return ReadGif(file);
    case ImageFileType::kBmp:
      return ReadBmp(file);
    default:
      return ReadTga(file);
  }
}

void LogRefusal(const std::string& path, const std::exception& error) {
  DebugLog("picture %s refused: %s", path.c_str(), error.what());
}

}  // namespace

ImageFileType GetImageFileType(const std::string& name) {
  constexpr struct {
    std::string_view ending;
    ImageFileType type;
  } kEndings[] = {
      {".jpg", ImageFileType::kJpeg},  {".jpeg", ImageFileType::kJpeg},
      {".png", ImageFileType::kPng},   {".bmp", ImageFileType::kBmp},
      {".tga", ImageFileType::kTga},   {".gif", ImageFileType::kGif},
      {".webp", ImageFileType::kWebp},
  };
  const size_t dot = name.rfind('.');
  if (dot == std::string::npos) return ImageFileType::kNone;
  const std::string ending = LowerAscii(std::string_view(name).substr(dot));
  for (const auto& known : kEndings) {
    if (ending.starts_with(known.ending)) return known.type;
  }
  return ImageFileType::kNone;
}

Size CheckImageSize(int64_t width, int64_t height) {
  if (width < 1 || height < 1) throw ImageError("it is empty");
  if (width > kMaxImagePixels || height > kMaxImagePixels || width * height > kMaxImagePixels) {
    throw ImageError("it is too large");
  }
  return {static_cast<int>(width), static_cast<int>(height)};
}

ImageFileType DetectImageType(ImageBytes file) {
  const std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
  if (text.starts_with("\x89PNG")) return ImageFileType::kPng;
  if (text.starts_with("\xFF\xD8")) return ImageFileType::kJpeg;
  if (text.starts_with("GIF87a") || text.starts_with("GIF89a")) return ImageFileType::kGif;
  if (text.starts_with("RIFF") && text.find("WEBP") == 8) return ImageFileType::kWebp;
  if (text.starts_with("BM")) return ImageFileType::kBmp;
  return ImageFileType::kNone;
}

bool IsPicture(ImageBytes file) {
  try {
    // The smallest size still reads every pixel's data.
    ReadPixels(file, {1, 1});
    return true;
  } catch (const std::exception& error) {
    return false;
  }
}

std::optional<ImageInfo> ReadImageInfo(const std::string& path) {
  File file(path, "rb");
  if (!file) return std::nullopt;
  std::string bytes(kHeaderSize, '\0');
  bytes.resize(file.Read(bytes.data(), bytes.size()));
  const bool is_whole = bytes.size() < kHeaderSize;
  try {
    return ReadInfo(AsImageBytes(bytes));
  } catch (const std::exception& error) {
    if (is_whole) {
      LogRefusal(path, error);
      return std::nullopt;
    }
  }
  try {
    bytes += file.ReadRest();
    return ReadInfo(AsImageBytes(bytes));
  } catch (const std::exception& error) {
    LogRefusal(path, error);
    return std::nullopt;
  }
}

std::optional<PixelBuffer> LoadImageFile(const std::string& path, Size needed) {
  const std::optional<std::string> file = ReadWholeFile(path);
  if (!file) return std::nullopt;
  try {
    return ReadPixels(AsImageBytes(*file), needed);
  } catch (const std::exception& error) {
    LogRefusal(path, error);
    return std::nullopt;
  }
}

bool SaveImageFile(const std::string& path, const PixelBuffer& pixels, int quality) {
  if (pixels.IsEmpty()) return false;
  try {
    switch (GetImageFileType(path)) {
      case ImageFileType::kPng:
        return SaveFileAtomically(path, WritePng(pixels));
      case ImageFileType::kJpeg:
        return SaveFileAtomically(path, WriteJpeg(pixels, quality));
      case ImageFileType::kWebp:
        return SaveFileAtomically(path, WriteWebp(pixels, quality));
      case ImageFileType::kBmp:
        return SaveFileAtomically(path, WriteBmp(pixels));
      default:
        return false;
    }
  } catch (const std::exception& error) {
    DebugLog("picture %s not saved: %s", path.c_str(), error.what());
    return false;
  }
}

}  // namespace quorli
