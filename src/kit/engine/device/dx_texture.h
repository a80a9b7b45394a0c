#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "kit/base/ref_countable.h"
#include "kit/engine/device/dx_buffer.h"

namespace quorli {

// The compressed formats are decoded to RGBA on upload.
enum class TextureFormat {
  kNone = -1,
  kRgb = 0,
  kRgba = 1,
  kAlpha = 2,
  kLuminance = 3,
  kPvrtc2Rgb = 9,
  kPvrtc2Rgba = 10,
  kPvrtc4Rgb = 11,
  kPvrtc4Rgba = 12,
};
bool FormatHasAlpha(TextureFormat format);
// 0 for a format that the device lacks.
int FormatBitsPerPixel(TextureFormat format);

enum class TextureUsage {
  kPicture,
  kRenderTarget,
  kBumpMap,  // RGBA whose first two bytes are signed slopes.
};

enum class DepthFormat {
  kNone = -1,
  kDepth32,
  kDepthStencil,
  kDepth24Stencil8,
  kDepth24,
  kDepth24X8
};

class GpuResource;

// Pixels with straight alpha. The first row is the top of the picture, where v is 0. There is one
// level, whatever is asked for. The pixels stay in memory and reach GL at the next draw.
class DxTexture : public RefCountable {
 public:
  struct LockedPixels {
    std::span<uint8_t> bytes;  // Empty when the lock failed.
    int pitch = 0;
  };

  // The pixels start as zeros.
  bool Create(int width, int height, int levels, TextureFormat format,
              TextureUsage usage = TextureUsage::kPicture);
  // Converts the pixels to the texture's format and scales them to its size.
  bool UploadLevel(int level, int width, int height, TextureFormat format, int pitch,
                   std::span<const uint8_t> pixels);
  bool CopyLevel(int level, const DxTexture& source, int source_level);
  // What was drawn into a render target can't be read this way.
  LockedPixels Lock(int level = 0, LockMode mode = LockMode::kReadWrite);
  bool Unlock();
  // For drawing into the texture. Null for a compressed one.
  RefPtr<GpuResource> GetSurfaceLevel(int level);

  int width() const { return width_; }
  int height() const { return height_; }
  int level_count() const { return width_ > 0 ? 1 : 0; }
  TextureFormat format() const { return format_; }
  TextureUsage usage() const { return usage_; }
  // The format in memory, and its rows, which are padded to four bytes.
  TextureFormat stored_format() const;
  int pitch() const;

 protected:
  DxTexture() = default;

  // Empty while nothing was written.
  const std::vector<uint8_t>& pixels() const { return pixels_; }
  // Whether the pixels changed since the last call of TakeChanged.
  bool has_changed() const { return is_changed_; }
  bool TakeChanged() { return std::exchange(is_changed_, false); }

 private:
  int width_ = 0;
  int height_ = 0;
  TextureFormat format_ = TextureFormat::kRgba;
  TextureUsage usage_ = TextureUsage::kPicture;
  std::vector<uint8_t> pixels_;
  std::optional<LockMode> lock_;
  bool is_changed_ = false;
};

// A colour surface to draw into: the caller's texture, or one of its own.
class GpuResource : public RefCountable {
 public:
  bool Create(int width, int height, TextureFormat format);
  bool CreateFromTexture(DxTexture* texture, int level);

  Size size() const { return size_; }
  TextureFormat format() const { return format_; }
  DxTexture* texture() const { return texture_.get(); }

 private:
  Size size_;
  TextureFormat format_ = TextureFormat::kNone;
  RefPtr<DxTexture> texture_;
};

class DxDepthSurface : public RefCountable {
 public:
  bool Create(int width, int height, DepthFormat format);
  // The texture holds the depths from then on, and can be sampled.
  bool CreateOnTexture(DxTexture* texture, DepthFormat format);

  Size size() const { return size_; }
  DepthFormat format() const { return format_; }
  bool HasStencil() const {
    return format_ == DepthFormat::kDepthStencil || format_ == DepthFormat::kDepth24Stencil8;
  }
  DxTexture* texture() const { return texture_.get(); }

 protected:
  DxDepthSurface() = default;

 private:
  Size size_;
  DepthFormat format_ = DepthFormat::kNone;
  RefPtr<DxTexture> texture_;
};

}  // namespace quorli
