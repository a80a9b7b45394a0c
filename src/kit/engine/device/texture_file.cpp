#include "kit/engine/device/texture_file.h"

#include <algorithm>
#include <cstring>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/device/dx_device.h"
#include "kit/graphics/image_file.h"

namespace quorli {
namespace {

struct PvrHeader {
  uint32_t header_size;
  uint32_t height;
  uint32_t width;
  uint32_t level_count;
  uint32_t flags;  // The low byte is the pixel format.
  uint32_t unused[5];
  uint32_t alpha_mask;
  uint32_t magic;
  uint32_t surface_count;
};
static_assert(sizeof(PvrHeader) == 52);

constexpr uint32_t kPvrMagic = 0x21525650;
// What later versions have in place of the header's size, in either byte order.
constexpr uint32_t kLaterVersionMarks[] = {0x03525650, 0x50565203};
constexpr int kPvrtc2Code = 24;
constexpr int kPvrtc4Code = 25;
constexpr size_t kSmallestLevelBytes = 32;
constexpr uint32_t kMaxLevels = 14;

std::nullopt_t Refuse(const char* reason) {
  DebugLog("Refused a PVR file: %s", reason);
  return std::nullopt;
}

RefPtr<DxTexture> MakeTexture(int width, int height, TextureFormat format, int pitch,
                              std::span<const uint8_t> pixels) {
  RefPtr<DxTexture> texture = GetDxDevice().CreateTexture();
  if (texture->Create(width, height, 1, format) &&
      texture->UploadLevel(0, width, height, format, pitch, pixels)) {
    return texture;
  }
  DebugLog("A picture of %d x %d can't be made a texture", width, height);
  return nullptr;
}

}  // namespace

std::optional<PvrImage> ReadPvrImage(std::string_view bytes) {
  PvrHeader header;
  if (bytes.size() < sizeof header) return Refuse("no header");
  std::memcpy(&header, bytes.data(), sizeof header);
  bytes.remove_prefix(sizeof header);
  if (std::ranges::count(kLaterVersionMarks, header.header_size) || header.magic != kPvrMagic) {
    return Refuse("unknown version");
  }
  const int code = header.flags & 0xFF;
  if (code != kPvrtc2Code && code != kPvrtc4Code) return Refuse("unknown pixel format");
  const auto [shorter, longer] = std::minmax(header.width, header.height);
  if (shorter == 0 || longer > DxDevice::kMaxTextureSize || header.level_count > kMaxLevels) {
    return Refuse("impossible size");
  }

  using enum TextureFormat;
  PvrImage image;
  if (code == kPvrtc2Code) {
    image.format = header.alpha_mask ? kPvrtc2Rgba : kPvrtc2Rgb;
  } else {
    image.format = header.alpha_mask ? kPvrtc4Rgba : kPvrtc4Rgb;
  }
  for (uint32_t level = 0; level < std::max(header.level_count, 1u); ++level) {
    const int width = std::max(header.width >> level, 1u);
    const int height = std::max(header.height >> level, 1u);
    const size_t size = std::max(size_t{1} * width * height * FormatBitsPerPixel(image.format) / 8,
                                 kSmallestLevelBytes);
    if (size > bytes.size()) return Refuse("cut short");
    image.levels.push_back({width, height, {bytes.begin(), bytes.begin() + size}});
    bytes.remove_prefix(size);
  }
  return image;
}

std::optional<PvrImage> LoadPvrImage(const std::string& path) {
  const std::optional<std::string> bytes = ReadWholeFile(path);
  return bytes ? ReadPvrImage(*bytes) : std::nullopt;
}

RefPtr<DxTexture> CreateTextureFromImageFile(const std::string& path) {
  if (!File(path, "rb")) return nullptr;
  const std::string name = SplitPath(path).file;
  const auto has = [&](const char* text) { return name.find(text) != name.npos; };

  if (has(".png") || has(".PNG") || has(".jpg") || has(".JPG")) {
    std::optional<PixelBuffer> pixels = LoadImageFile(path);
    if (!pixels) return nullptr;
    MirrorPixels(*pixels, false, true);
    return MakeTexture(pixels->width, pixels->height,
                       pixels->HasAlpha() ? TextureFormat::kRgba : TextureFormat::kRgb,
                       pixels->RowSize(), pixels->bytes);
  }
  if (has(".pvr") || has(".PVR")) {
    const std::optional<PvrImage> image = LoadPvrImage(path);
    if (!image) return nullptr;
    const PvrImage::Level& largest = image->levels.front();
    return MakeTexture(largest.width, largest.height, image->format, 0, largest.bytes);
  }
  return nullptr;
}

}  // namespace quorli
