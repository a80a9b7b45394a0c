#pragma once

#include <string>
#include <string_view>

#include "kit/engine/device/dx_resource.h"
#include "kit/engine/device/dx_state.h"

namespace quorli {

// What ConvertHeightMapFormat makes of heights.
enum class HeightMapKind { kBump, kBumpWithLuminance, kNormal, kNormalWithAlpha };

// A texture as materials use it: the device's texture with its name, its file and how it is
// sampled.
class DcTexture : public DxResource {
 public:
  // Tries .png, .jpg and .pvr, whatever the name ends in, in each search folder of the cache.
  bool Load(const std::string& file_name, bool mipmaps = true);
  void Unload();
  void SetDeviceTexture(RefPtr<DxTexture> texture, std::string name = {});

  // A loaded texture gives up its pixels, and reads its file again.
  void Invalidate() override;
  void Restore() override;

  bool ApplySamplerState(int stage) const;
  // Sets the stage's texture and its sampler state.
  bool Bind(int stage) const;

  bool HasAlpha() const;
  size_t GetMemorySize() const;

  // Each texture can be converted once. Brightness becomes alpha.
  bool ConvertToAlphaMap();
  bool ConvertHeightMapFormat(HeightMapKind kind);

  DxTexture* device_texture() const { return texture_.get(); }
  int width() const { return size_.width; }
  int height() const { return size_.height; }
  TextureFormat format() const { return format_; }
  // The file's name without folder and extension.
  const std::string& name() const { return name_; }
  const std::string& full_path() const { return full_path_; }
  bool is_converted() const { return is_converted_; }

  TextureAddress address_u = TextureAddress::kClamp;
  TextureAddress address_v = TextureAddress::kClamp;
  TextureFilter filter = TextureFilter::kMipmap;

 private:
  RefPtr<DxTexture> texture_;
  Size size_;
  TextureFormat format_ = TextureFormat::kRgb;
  std::string name_;
  std::string full_path_;
  bool is_converted_ = false;
};

// The cached texture of that base name, or else the file, whose name is taken in lower case. Null
// when there is neither. Any thread.
RefPtr<DcTexture> LoadTexture(std::string_view file_name);

}  // namespace quorli
