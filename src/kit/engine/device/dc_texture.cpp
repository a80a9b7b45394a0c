/*
 * Loads pictures from the search folders into device textures, binds them with their sampler
 * state, and turns them into alpha, bump or normal maps. Loading and converting both end in
 * SetDeviceTexture, which first resets the object through Unload, so marks such as restorable and
 * converted must be set after it. Size, format, name and path are kept apart from the device's
 * texture: they outlive Invalidate, and Restore needs the path to read the file again. LoadTexture
 * puts the current TextureCache, if there is one, in front of all this.
 */
#include "kit/engine/device/dc_texture.h"

#include <algorithm>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_convert.h"
#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/texture_cache.h"
#include "kit/engine/device/texture_file.h"

namespace quorli {
namespace {

// Never empty: without a cache or folders it holds one empty string, so a name is tried just as it
// is given. In a folder, the first "$/" stands for the cache's base folder.
std::vector<std::string> SearchFolders() {
  const TextureCache* cache = TextureCache::Current();
  std::vector<std::string> folders = cache ? cache->GetFolders() : std::vector<std::string>{};
  if (folders.empty()) return {""};
  for (std::string& folder : folders) {
    const size_t mark = folder.find("$/");
    if (mark != folder.npos) folder.replace(mark, 2, cache->GetBaseFolder());
  }
  return folders;
}

// A colon anywhere counts, as in a path with a drive letter.
bool IsAbsolute(const std::string& path) {
  return path.starts_with('/') || path.starts_with('\\') || path.find(':') != path.npos;
}

// A texture's pixels as RGB, wrapping around at the edges.
class RgbCopy {
 public:
  explicit RgbCopy(const DxTexture& source) : copy_(GetDxDevice().CreateTexture()) {
    copy_->Create(source.width(), source.height(), 1, TextureFormat::kRgb);
    copy_->CopyLevel(0, source, 0);
    pixels_ = copy_->Lock(0, LockMode::kReadOnly);
  }

  // Adds the size once before the remainder, so coordinates may go one step past either edge: in a
  // width of 4, x = -1 reads column 3 and x = 4 reads column 0.
  const uint8_t* At(int x, int y) const {
    x = (x + copy_->width()) % copy_->width();
    y = (y + copy_->height()) % copy_->height();
    return &pixels_.bytes[y * pixels_.pitch + x * 3];
  }

 private:
  RefPtr<DxTexture> copy_;
  DxTexture::LockedPixels pixels_;
};

// `convert` is called as void(const RgbCopy&, int x, int y, uint8_t* texel).
template <typename Convert>
RefPtr<DxTexture> Converted(const DxTexture& source, TextureFormat format, TextureUsage usage,
                            Convert convert) {
  // The source is only read, so when this fails the caller still has its texture as it was.
  RefPtr<DxTexture> result = GetDxDevice().CreateTexture();
  if (!result->Create(source.width(), source.height(), 1, format, usage)) return nullptr;
  const RgbCopy rgb(source);
  const auto [bytes, pitch] = result->Lock();
  const int texel_size = FormatBitsPerPixel(format) / 8;
  for (int y = 0; y < source.height(); ++y) {
    // Rows are found by the pitch, which may be larger than the width times the texel size.
    for (int x = 0; x < source.width(); ++x) convert(rgb, x, y, &bytes[y * pitch + x * texel_size]);
  }
  result->Unlock();
  return result;
}

bool IsBump(HeightMapKind kind) {
  return kind == HeightMapKind::kBump || kind == HeightMapKind::kBumpWithLuminance;
}

void WriteSlope(HeightMapKind kind, const RgbCopy& heights, int x, int y, uint8_t* texel) {
  constexpr int kFullLuminanceHeight = 64;
  // Heights are in the red channel. The slope is the difference of the two neighbours, from -255
  // to 255.
  const int across = *heights.At(x + 1, y) - *heights.At(x - 1, y);
  const int down = *heights.At(x, y + 1) - *heights.At(x, y - 1);
  const int height = heights.At(x, y)[0];
  const int blue = heights.At(x, y)[2];
  if (IsBump(kind)) {
    // Halved to fit a signed byte, which is stored in two's complement: a rise of 100 gives -50,
    // stored as 206.
    texel[0] = -across / 2;
    texel[1] = -down / 2;
    if (kind == HeightMapKind::kBumpWithLuminance) {
      // Blue is the luminance, dimmed for heights below 64: blue 200 at height 32 gives 100, and
      // from 64 up it stays 200.
      texel[2] = blue * std::min(height, kFullLuminanceHeight) / kFullLuminanceHeight;
    }
    return;
  }
  // The first component points away from the surface. Each component goes from -1..1 to 1..255, so
  // flat ground becomes 255, 128, 128, and a rise of 255 across becomes 217, 128, 38.
  const Vector3 normal = Normalize({1, -down / 255.f, -across / 255.f});
  for (int c = 0; c < 3; ++c) texel[c] = normal[c] * 127 + 128;
  if (kind == HeightMapKind::kNormalWithAlpha) texel[3] = blue;
}

}  // namespace

bool DcTexture::Load(const std::string& file_name, bool mipmaps) {
  Unload();
  const PathParts parts = SplitPath(file_name);
  const std::string name = StripExtension(parts.file);
  if (name.empty()) return false;
  // An earlier folder wins with any of the extensions over a later one. When nothing is found, the
  // object stays unloaded, as its old texture is already gone.
  for (const std::string& folder : SearchFolders()) {
    for (const char* extension : {".png", ".jpg", ".pvr"}) {
      const std::string path = folder + EnsureTrailingSlash(parts.directory) + name + extension;
      RefPtr<DxTexture> texture = CreateTextureFromImageFile(path);
      if (!texture) continue;
      SetDeviceTexture(std::move(texture), name);
      // Kept with the working directory in front, so that Restore finds the file even if that
      // directory has changed since.
      full_path_ = IsAbsolute(path) ? path : GetWorkingDirectory() + path;
      // Must follow SetDeviceTexture, whose Unload takes the mark away.
      SetRestorable(true);
      return true;
    }
  }
  return false;
}

// The addressing and filter settings stay, as they belong to the user of the texture and not to
// its file.
void DcTexture::Unload() {
  SetRestorable(false);
  texture_ = nullptr;
  size_ = {};
  format_ = TextureFormat::kRgb;
  name_.clear();
  is_converted_ = false;
}

// The name is taken by value because callers pass name_ itself, which Unload clears. A null
// texture leaves the object empty but named.
void DcTexture::SetDeviceTexture(RefPtr<DxTexture> texture, std::string name) {
  Unload();
  name_ = std::move(name);
  texture_ = std::move(texture);
  if (!texture_) return;
  size_ = {texture_->width(), texture_->height()};
  format_ = texture_->format();
}

void DcTexture::Invalidate() { texture_ = nullptr; }

// Does nothing while there is a texture. If the file can't be read, the texture stays null while
// size and format still tell the old values.
void DcTexture::Restore() {
  if (texture_) return;
  texture_ = CreateTextureFromImageFile(full_path_);
  if (!texture_) DebugLog("The texture %s can't be read again", full_path_.c_str());
}

// Only the filter's result is answered; that of the addressing is dropped.
bool DcTexture::ApplySamplerState(int stage) const {
  GetDxDevice().SetTextureAddress(stage, address_u, address_v);
  return GetDxDevice().SetTextureFilter(stage, filter);
}

bool DcTexture::Bind(int stage) const {
  return GetDxDevice().SetTexture(stage, texture_.get()) && ApplySamplerState(stage);
}

bool DcTexture::HasAlpha() const { return FormatHasAlpha(format_); }

// Counts pitch times height without adding mipmap levels, and 0 while the pixels are given up.
size_t DcTexture::GetMemorySize() const {
  return texture_ ? static_cast<size_t>(texture_->pitch()) * texture_->height() : 0;
}

bool DcTexture::ConvertToAlphaMap() {
  if (is_converted_) {
    DebugLog("DcTexture::ConvertToAlphaMap() - the texture is already converted.");
    return false;
  }
  if (!texture_) return false;
  RefPtr<DxTexture> map = Converted(*texture_, TextureFormat::kAlpha, TextureUsage::kPicture,
                                    [](const RgbCopy& rgb, int x, int y, uint8_t* alpha) {
                                      const uint8_t* color = rgb.At(x, y);
                                      *alpha = (color[0] + color[1] + color[2]) / 3;
                                    });
  if (!map) return false;
  // This also ends the restorable mark: the file holds the unconverted picture, so reading it
  // again would undo the conversion.
  SetDeviceTexture(std::move(map), name_);
  // Set last, since SetDeviceTexture resets it.
  return is_converted_ = true;
}

bool DcTexture::ConvertHeightMapFormat(HeightMapKind kind) {
  if (is_converted_) {
    DebugLog("DcTexture::ConvertHeightMapFormat() - the texture is already converted.");
    return false;
  }
  if (!texture_) return false;
  RefPtr<DxTexture> map = Converted(*texture_, TextureFormat::kRgba,
                                    IsBump(kind) ? TextureUsage::kBumpMap : TextureUsage::kPicture,
                                    [&](const RgbCopy& rgb, int x, int y, uint8_t* texel) {
                                      WriteSlope(kind, rgb, x, y, texel);
                                    });
  if (!map) {
    DebugLog("DcTexture::ConvertHeightMapFormat() - failed to create bump/normal texture.");
    return false;
  }
  // As with the alpha map, the name survives, but the restorable mark doesn't.
  SetDeviceTexture(std::move(map), name_);
  return is_converted_ = true;
}

RefPtr<DcTexture> LoadTexture(std::string_view file_name) {
  const std::string name(file_name);
  TextureCache* cache = TextureCache::Current();
  if (cache) {
    // The folder plays no part in the lookup, so "a/stone.png" and "b/stone.jpg" both ask for
    // "stone" and share whichever was cached.
    if (RefPtr<DcTexture> known = cache->Find(StripExtension(SplitPath(name).file))) return known;
  }
  auto texture = MakeRef<DcTexture>();
  // Those who don't mind case may have written the name otherwise than the file.
  if (!texture->Load(name) && !texture->Load(LowerAscii(name))) return nullptr;
  // Only textures that loaded are added, so a missing file is searched for again at each call.
  if (cache) cache->Add(texture.get());
  return texture;
}

}  // namespace quorli
