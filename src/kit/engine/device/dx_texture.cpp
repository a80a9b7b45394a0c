/*
 * Keeps the pixels of textures in memory and describes the surfaces that are drawn into.
 * DxTexture::Create fixes size and format but allocates nothing; the first UploadLevel, CopyLevel
 * or Lock sizes the buffer. A write raises is_changed_, which a subclass takes back through
 * TakeChanged when it passes the pixels on. GpuResource and DxDepthSurface own no pixels: they
 * hold a texture, if there is one, beside a copy of its size, so they don't follow a later Create
 * of that texture.
 */
#include "kit/engine/device/dx_texture.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/pvrtc.h"
#include "kit/graphics/pixel_operations.h"

namespace quorli {
namespace {

using enum TextureFormat;
using Texel = std::array<uint8_t, 4>;

// Both tests rest on the numeric order of the enum. kNone and the unused values 4 to 8 are neither
// compressed nor plain.
bool IsCompressed(TextureFormat format) { return format >= kPvrtc2Rgb; }
bool IsPlain(TextureFormat format) { return format >= kRgb && format <= kLuminance; }
// Zero for the compressed formats, since 2 / 8 and 4 / 8 round down, so a compressed format can't
// be walked texel by texel.
int BytesPerPixel(TextureFormat format) { return FormatBitsPerPixel(format) / 8; }

bool IsTextureSize(int width, int height) {
  return std::min(width, height) > 0 && std::max(width, height) <= DxDevice::kMaxTextureSize;
}

Texel ReadTexel(TextureFormat format, const uint8_t* p) {
  if (format == kAlpha) return {0, 0, 0, p[0]};
  if (format == kLuminance) return {p[0], p[0], p[0], 255};
  return {p[0], p[1], p[2], format == kRgba ? p[3] : uint8_t{255}};
}

// Luminance is the plain mean of the three colours, rounded down: (30, 60, 91) gives 60. Alpha is
// dropped for kRgb and kLuminance.
void WriteTexel(TextureFormat format, const Texel& texel, uint8_t* p) {
  if (format == kAlpha) {
    *p = texel[3];
  } else if (format == kLuminance) {
    *p = (texel[0] + texel[1] + texel[2]) / 3;
  } else {
    std::copy_n(texel.begin(), BytesPerPixel(format), p);
  }
}

template <typename Byte>
struct Rows {
  Byte* first;
  size_t pitch;
  TextureFormat format;
};

void ConvertRows(Rows<const uint8_t> from, Rows<uint8_t> to, int width, int height) {
  const int from_size = BytesPerPixel(from.format);
  const int to_size = BytesPerPixel(to.format);
  for (int y = 0; y < height; ++y) {
    const uint8_t* source = from.first + y * from.pitch;
    uint8_t* target = to.first + y * to.pitch;
    // Equal formats need no conversion. A texture copied onto itself has the same memory on both
    // sides, which memmove allows.
    if (from.format == to.format) {
      std::memmove(target, source, width * to_size);
      continue;
    }
    for (int x = 0; x < width; ++x) {
      WriteTexel(to.format, ReadTexel(from.format, source + x * from_size), target + x * to_size);
    }
  }
}

}  // namespace

bool FormatHasAlpha(TextureFormat format) {
  return format == kRgba || format == kAlpha || format == kPvrtc2Rgba || format == kPvrtc4Rgba;
}

int FormatBitsPerPixel(TextureFormat format) {
  switch (format) {
    case kRgb:
      return 24;
    case kRgba:
      return 32;
    case kAlpha:
    case kLuminance:
      return 8;
    case kPvrtc2Rgb:
    case kPvrtc2Rgba:
      return 2;
    case kPvrtc4Rgb:
    case kPvrtc4Rgba:
      return 4;
    default:
      return 0;
  }
}

bool DxTexture::Create(int width, int height, int levels, TextureFormat format,
                       TextureUsage usage) {
  // The size goes first, so a failed Create leaves a texture without levels, which UploadLevel and
  // Lock refuse.
  width_ = height_ = 0;
  pixels_ = {};
  lock_.reset();
  is_changed_ = true;
  if (!IsTextureSize(width, height) || FormatBitsPerPixel(format) == 0) return false;
  if (usage == TextureUsage::kRenderTarget && !IsPlain(format)) return false;
  width_ = width;
  height_ = height;
  format_ = format;
  usage_ = usage;
  return true;
}

bool DxTexture::UploadLevel(int level, int width, int height, TextureFormat format, int pitch,
                            std::span<const uint8_t> pixels) {
  if (level != 0 || width_ == 0 || !IsTextureSize(width, height)) return false;
  if (FormatBitsPerPixel(format) == 0) return false;
  // The decoded picture comes back through this method as RGBA, so the length check below covers
  // the decoder's result too. The caller's pitch plays no part here.
  if (IsCompressed(format)) {
    const auto decoded = DecodePvrtc(pixels, width, height, FormatBitsPerPixel(format));
    return UploadLevel(level, width, height, kRgba, width * 4, decoded);
  }
  const int row_size = width * BytesPerPixel(format);
  // The last row may lack its padding: 3 by 2 RGB pixels with a pitch of 12 need 12 + 9 = 21
  // bytes. The product is taken in 64 bits, as a large pitch could overflow an int.
  if (pitch < row_size || std::ssize(pixels) < int64_t{pitch} * (height - 1) + row_size) {
    return false;
  }

  Rows<const uint8_t> source{pixels.data(), static_cast<size_t>(pitch), format};
  PixelBuffer scaled;
  // Scaling works on four bytes per pixel, whatever came in. The result is declared outside the
  // block because source points into it until the last conversion.
  if (width != width_ || height != height_) {
    PixelBuffer whole(width, height, 4);
    ConvertRows(source, {whole.Row(0), whole.RowSize(), kRgba}, width, height);
    scaled = ScaleImageDown(whole, width_, height_);
    source = {scaled.Row(0), scaled.RowSize(), kRgba};
  }
  const size_t own_pitch = this->pitch();
  pixels_.resize(own_pitch * height_);
  ConvertRows(source, {pixels_.data(), own_pitch, stored_format()}, width_, height_);
  is_changed_ = true;
  return true;
}

bool DxTexture::CopyLevel(int level, const DxTexture& source, int source_level) {
  if (source_level != 0) return false;
  // A source that was never written has no buffer and would fail the length check, so zeros of its
  // full size stand in for it.
  const std::vector<uint8_t> zeros(source.pixels_.empty() ? source.pitch() * source.height_ : 0);
  return UploadLevel(level, source.width_, source.height_, source.stored_format(), source.pitch(),
                     zeros.empty() ? source.pixels_ : zeros);
}

DxTexture::LockedPixels DxTexture::Lock(int level, LockMode mode) {
  if (level != 0 || width_ == 0) return {};
  // A first lock allocates zeros here. The returned span points into pixels_, so it must not be
  // used after a Create.
  pixels_.resize(static_cast<size_t>(pitch()) * height_);
  lock_ = mode;
  return {pixels_, pitch()};
}

bool DxTexture::Unlock() {
  if (!lock_) return false;
  // The flag is added to, not replaced: a read-only lock after an upload must not hide that
  // upload. Emptying lock_ makes a second Unlock fail.
  is_changed_ |= std::exchange(lock_, {}) != LockMode::kReadOnly;
  return true;
}

RefPtr<GpuResource> DxTexture::GetSurfaceLevel(int level) {
  RefPtr<GpuResource> surface = GetDxDevice().CreateRenderSurface();
  return surface->CreateFromTexture(this, level) ? surface : nullptr;
}

TextureFormat DxTexture::stored_format() const {
  if (!IsCompressed(format_)) return format_;
  return FormatHasAlpha(format_) ? kRgba : kRgb;
}

// Rounds up to a multiple of four, GL's default row alignment: 5 RGB pixels take 15 bytes and get
// 16.
int DxTexture::pitch() const { return (width_ * BytesPerPixel(stored_format()) + 3) / 4 * 4; }

bool GpuResource::Create(int width, int height, TextureFormat format) {
  // A texture that nobody samples is as good as a renderbuffer, and needs no extension.
  const RefPtr<DxTexture> storage = GetDxDevice().CreateTexture();
  return storage->Create(width, height, 1, format, TextureUsage::kRenderTarget) &&
         CreateFromTexture(storage.get(), 0);
}

bool GpuResource::CreateFromTexture(DxTexture* texture, int level) {
  // A texture whose Create failed has a level count of 0, so level 0 is refused as well.
  if (!texture || level < 0 || level >= texture->level_count()) return false;
  if (!IsPlain(texture->format())) return false;
  texture_.Assign(texture);
  size_ = {texture->width(), texture->height()};
  format_ = texture->format();
  return true;
}

bool DxDepthSurface::Create(int width, int height, DepthFormat format) {
  if (!IsTextureSize(width, height)) return false;
  // Relies on the order of the enum, and turns away kNone.
  if (format < DepthFormat::kDepth32 || format > DepthFormat::kDepth24X8) return false;
  size_ = {width, height};
  format_ = format;
  texture_ = nullptr;
  return true;
}

bool DxDepthSurface::CreateOnTexture(DxTexture* texture, DepthFormat format) {
  // Create drops the texture of an earlier call, so the new one has to be assigned after it.
  if (!texture || !Create(texture->width(), texture->height(), format)) return false;
  texture_.Assign(texture);
  return true;
}

}  // namespace quorli
