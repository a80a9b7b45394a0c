#pragma once

#include <functional>
#include <memory>
#include <string>

#include "kit/base/cs_lock.h"
#include "kit/base/geometry.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/texture.h"

namespace quorli {

// A picture with the texture that draws it. Pixels and texture can be made again from the file, so
// both are dropped whenever they are not needed: after a lost context, or when textures take too
// much memory. A bitmap made from pixels keeps them.
class Bitmap {
 public:
  Bitmap() = default;
  ~Bitmap();
  Bitmap(const Bitmap&) = delete;
  Bitmap& operator=(const Bitmap&) = delete;

  enum class Load {
    kHeader,   // size only; the first draw reads the pixels
    kTexture,  // the texture, without keeping the pixels
    kPixels,   // the pixels as well
  };
  bool LoadFromFile(const std::string& name, Load load);
  bool CreateFromPixels(PixelBuffer pixels);
  void Unload();

  // Made when there is none, here or on the image worker; null until that is done.
  Texture2D* GetTexture();
  bool CreateTexture();
  void ReleaseTexture();

  // The size at which it is drawn, in window pixels; the texture's own may differ.
  int width() const { return size_.width; }
  int height() const { return size_.height; }
  Size size() const { return size_; }
  void SetDisplaySize(Size size) { size_ = size; }

  // These change the pixels, reading them again when they are gone. False when that fails, and for
  // a size or an area that is empty.
  bool Resample(int width, int height);
  bool Crop(int x, int y, int width, int height);
  bool FlipPixels(bool horizontally, bool vertically);
  enum class Turn { kClockwise, kHalf, kCounterClockwise };
  bool Rotate(Turn turn);
  bool SaveToFile(const std::string& path);

  bool has_alpha() const { return has_alpha_; }
  void SetBlendMode(BlendMode mode);
  BlendMode blend_mode() const { return blend_mode_; }
  const std::string& file_name() const { return file_name_; }
  const std::string& path() const { return path_; }
  const PixelBuffer& pixels() const { return pixels_; }

  // A kept bitmap stays in the cache until shutdown and is never replaced by a translated file.
  bool keep = false;
  // Set for pictures whose textures the image worker builds: called instead of CreateTexture.
  std::function<void(Bitmap&)> restore_callback;

 private:
  friend class BitmapCache;

  mutable CS_Lock lock_;
  Size size_;
  bool has_alpha_ = true;
  BlendMode blend_mode_ = BlendMode::kOpaque;
  std::string file_name_;
  std::string path_;
  PixelBuffer pixels_;
  std::unique_ptr<Texture2D> texture_;
  class BitmapCache* owner_ = nullptr;
};

}  // namespace quorli
