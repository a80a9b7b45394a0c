/*
 * Tells the format of a picture, measures it, decodes it at about the size a caller needs, and
 * saves pixels again. When reading, the first bytes choose the codec; when saving, the ending of
 * the path does. Loading runs in steps: ReadImageInfo tries the header, the file is read whole,
 * then ReadPixels decodes it and shrinks what is still too large. The codecs report trouble by
 * exceptions, which the public functions that read or save files turn into an empty result or
 * false, with a line in the log.
 */
#include "kit/graphics/image_file.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <string_view>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/formats/image_formats.h"

namespace quorli {
namespace {

// Enough for the header of nearly every picture.
constexpr size_t kHeaderSize = 32 * 1024;
// Reading goes on in steps of 32 KiB, 256 KiB, 2 MiB, 16 MiB and 128 MiB. The step after 16 MiB is
// the last, since 128 MiB is past this limit.
constexpr size_t kLongestHeader = 64 * 1024 * 1024;

// TGA has no signature at its start, so whatever DetectImageType doesn't know goes to the TGA
// reader, which has to refuse what isn't one.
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

PixelBuffer Decode(ImageBytes file, Size needed) {
  switch (DetectImageType(file)) {
    case ImageFileType::kPng:
      return ReadPng(file, needed);
    case ImageFileType::kJpeg:
      return ReadJpeg(file, needed);
    case ImageFileType::kWebp:
      return ReadWebp(file, needed);
    case ImageFileType::kGif:
      return ReadGif(file, needed);
    case ImageFileType::kBmp:
      return ReadBmp(file);
    default:
      return ReadTga(file);
  }
}

PixelBuffer ReadPixels(ImageBytes file, Size needed) {
  // Some formats need memory for all of their pixels on the way, so workers take turns with huge
  // ones.
  static std::mutex huge_picture;
  std::unique_lock turn(huge_picture, std::defer_lock);
  // A header that can't be read throws here, before any pixel is decoded. A picture of 5000 x 4000
  // waits for its turn, one of 4000 x 4000 doesn't. The lock lasts until the return, and is also
  // released when Decode throws.
  if (IsHugePicture(ReadInfo(file).size)) turn.lock();

  PixelBuffer pixels = Decode(file, needed);
  // Decoders take the needed size as a hint at most, and those for BMP and TGA don't get it, so
  // the size that really came back is measured again.
  const Size kept = ShrinkToNeeded({pixels.width, pixels.height}, needed);
  if (kept == Size{pixels.width, pixels.height}) return pixels;
  return ScaleImageDown(pixels, kept.width, kept.height);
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
    // Only the beginning must match, so "a.PNG" and "a.png_old" both count as PNG.
    if (ending.starts_with(known.ending)) return known.type;
  }
  return ImageFileType::kNone;
}

Size CheckImageSize(int64_t width, int64_t height) {
  if (width < 1 || height < 1) throw ImageError("it is empty");
  // Each side is checked before the product. With both at most 2^26 the product is at most 2^52,
  // so it can't overflow, and each side fits an int.
  if (width > kMaxImagePixels || height > kMaxImagePixels || width * height > kMaxImagePixels) {
    throw ImageError("it is too large");
  }
  return {static_cast<int>(width), static_cast<int>(height)};
}

Size ShrinkToNeeded(Size size, Size needed) {
  constexpr double kMostAreas = 8;  // of the needed size, for a long and thin picture
  constexpr double kWorthIt = 0.5;
  if (needed.width < 1 || needed.height < 1) return size;
  const double across = static_cast<double>(needed.width) / size.width;
  const double down = static_cast<double>(needed.height) / size.height;
  // The larger ratio makes the result cover the needed size; the root caps its area at eight times
  // the needed one. For 4000 x 3000 and 400 x 400 the scale is 0.133, which gives 534 x 400. For
  // 10000 x 100 and 100 x 100 covering would need scale 1, but the cap gives 0.283, so 2829 x 29.
  const double scale = std::min(std::max(across, down), std::sqrt(kMostAreas * across * down));
  if (scale > kWorthIt) return size;
  const auto shrink = [scale](int side) {
    // Rounding up keeps the size covered. The small subtraction stops a product like 400.0000001
    // from becoming 401, and no side falls to 0.
    return std::max(1, static_cast<int>(std::ceil(side * scale - 1e-6)));
  };
  return {shrink(size.width), shrink(size.height)};
}

ImageFileType DetectImageType(ImageBytes file) {
  const std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
  if (text.starts_with("\x89PNG")) return ImageFileType::kPng;
  if (text.starts_with("\xFF\xD8")) return ImageFileType::kJpeg;
  if (text.starts_with("GIF87a") || text.starts_with("GIF89a")) return ImageFileType::kGif;
  // The four bytes between the two words hold the length of the RIFF data.
  if (text.starts_with("RIFF") && text.find("WEBP") == 8) return ImageFileType::kWebp;
  if (text.starts_with("BM")) return ImageFileType::kBmp;
  return ImageFileType::kNone;
}

bool IsHugePicture(ImageBytes file) {
  try {
    return IsHugePicture(ReadInfo(file).size);
  } catch (const std::exception& error) {
    return false;
  }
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
  std::string bytes;
  for (size_t wanted = kHeaderSize;; wanted *= 8) {
    const size_t known = bytes.size();
    // Never less than what is already there, even if the file reports a smaller size now, so that
    // the subtraction in the next line can't wrap around.
    bytes.resize(std::min<size_t>(wanted, std::max<int64_t>(file.Size(), known)));
    // Appends behind the bytes of the earlier steps, then cuts the buffer to what really arrived.
    // A buffer shorter than `wanted` thus means that the file has no more to give.
    bytes.resize(known + file.Read(bytes.data() + known, bytes.size() - known));
    try {
      return ReadInfo(AsImageBytes(bytes));
    } catch (const std::exception& error) {
      // Only a file that begins like a picture is worth reading on.
      const bool may_come_later = bytes.size() == wanted && wanted < kLongestHeader &&
                                  DetectImageType(AsImageBytes(bytes)) != ImageFileType::kNone;
      if (may_come_later) continue;
      LogRefusal(path, error);
      return std::nullopt;
    }
  }
}

std::optional<PixelBuffer> LoadImageFile(const std::string& path, Size needed) {
  // So that what is no picture isn't read whole.
  if (!ReadImageInfo(path)) return std::nullopt;
  const std::optional<std::string> file = ReadWholeFile(path);
  if (!file) return std::nullopt;
  try {
    return ReadPixels(AsImageBytes(*file), needed);
  } catch (const std::exception& error) {
    LogRefusal(path, error);
    return std::nullopt;
  }
}

std::optional<PixelBuffer> LoadPngImageWithColourJpeg(const std::string& path) {
  constexpr std::string_view kEnding = ".png";
  std::optional<PixelBuffer> mask = LoadImageFile(path);
  const size_t ending = path.rfind(kEnding);
  // The ending is compared as written, so a path in ".PNG" gets no partner and the picture comes
  // back unchanged.
  if (!mask || mask->HasAlpha() || ending == path.npos) return mask;
  const auto colours = LoadImageFile(std::string(path).replace(ending, kEnding.size(), ".jpg"));
  if (!colours || colours->width != mask->width || colours->height != mask->height) return mask;
  PixelBuffer joined = WithAlpha(*colours);
  // The mask has no alpha, so it has three bytes a pixel. In a grey picture they are equal, and
  // the first serves as alpha in place of the 255 from WithAlpha.
  for (size_t i = 0; i < joined.bytes.size() / 4; ++i) joined.bytes[4 * i + 3] = mask->bytes[3 * i];
  return joined;
}

bool SaveImageFile(const std::string& path, const PixelBuffer& pixels, int quality) {
  if (pixels.IsEmpty()) return false;
  if (pixels.channels == 1 && GetImageFileType(path) != ImageFileType::kPng) return false;
  // The picture is encoded in memory before SaveFileAtomically is called, so an encoder that
  // throws leaves an existing file as it was.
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
