#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "kit/base/geometry.h"
#include "kit/graphics/picture_file.h"
#include "kit/graphics/pixel_buffer.h"
#include "kit/graphics/texture.h"

namespace quorli {

class BitmapCache;

// A picture with the texture that draws it. The texture can be made again from the file, so it is
// dropped when it is not needed: after a lost context, or when textures take too much memory. It
// belongs to the main thread.
class Bitmap {
 public:
  Bitmap() = default;
  ~Bitmap();
  Bitmap(const Bitmap&) = delete;
  Bitmap& operator=(const Bitmap&) = delete;

  // Reads the header; the first draw reads the rest. False when the file is missing or damaged.
  bool LoadFromFile(const std::string& name);
  // A picture that has no file keeps its pixels.
  bool CreateFromPixels(PixelBuffer pixels);
  // So does whoever can make them again at any time, on any thread.
  using PixelSource = std::function<std::optional<PixelBuffer>()>;
  bool CreateFromSource(Size size, bool has_alpha, PixelSource source);
  // Forgets everything but where the file is.
  void Unload();

  // Made when there is none, here or on the image worker; null until that is done, and when the
  // picture can't be read.
  Texture2D* GetTexture();
  bool CreateTexture();
  void ReleaseTexture();

  // The size at which it is drawn, in window pixels; the file's own may differ.
  int width() const { return size_.width; }
  int height() const { return size_.height; }
  Size size() const { return size_; }
  void SetDisplaySize(Size size) { size_ = size; }
  // In its own pixels.
  Size pixel_size() const { return pixel_size_; }

  // Every pixel of the picture, kept until Unload. False when they can't be read.
  bool LoadPixels();
  const PixelBuffer& pixels() const { return pixels_; }

  // These change the pixels, and read them first when needed. Positions and sizes are those of the
  // picture as it is drawn. False when that fails, and for a size or an area that is empty.
  bool Resample(int width, int height);
  bool Crop(int x, int y, int width, int height);
  bool FlipPixels(bool horizontally, bool vertically);
  enum class Turn { kClockwise, kHalf, kCounterClockwise };
  bool Rotate(Turn turn);
  // From now on it is the picture of that file.
  bool SaveToFile(const std::string& path);

  bool has_alpha() const { return has_alpha_; }
  void SetBlendMode(BlendMode mode);
  BlendMode blend_mode() const { return blend_mode_; }
  const std::string& file_name() const { return file_name_; }
  const std::string& path() const { return path_; }

  // The texture of a large photo is made no larger than the window needs, unless this is set before
  // it is made: for a screen that zooms in.
  bool needs_all_pixels = false;

  // Set for pictures whose textures the image worker builds: called instead of CreateTexture.
  std::function<void(Bitmap&)> restore_callback;
  // Reads the pixels for a texture, on any thread.
  PixelSource GetTextureSource() const;
  // False while somebody has promised the texture already.
  bool IsTextureExpected() const { return expected_ != nullptr; }
  // Delivers the promised texture, or none when the picture can't be read, on the main thread. It
  // does nothing when the bitmap has changed or gone meanwhile.
  using TextureDelivery = std::function<void(std::shared_ptr<Texture2D>)>;
  TextureDelivery ExpectTexture();

 private:
  friend class BitmapCache;

  void SetPath(const std::string& name);
  bool ReadHeader();
  void Announce();
  // The size that a texture from the file needs, or none.
  Size NeededTextureSize() const;
  void SetHasAlpha(bool has_alpha);
  bool HasFailed() const;
  void SetFailed();
  std::optional<PixelBuffer> ReadPixels(Size needed);
  bool Upload(const PixelBuffer& pixels);
  void TakeTexture(std::shared_ptr<Texture2D> texture);
  void DropTexture();
  void ChangePixels(PixelBuffer pixels, Size display_size);
  void OnFileChanged();

  Size size_;
  Size pixel_size_;
  bool has_alpha_ = true;
  BlendMode blend_mode_ = BlendMode::kOpaque;
  std::string file_name_;
  std::string path_;
  FileStamp file_stamp_;             // when the header was read
  std::optional<FileStamp> failed_;  // the file whose pixels could not be read
  PixelBuffer pixels_;
  PixelSource source_;
  std::shared_ptr<Texture2D> texture_;
  std::shared_ptr<Bitmap*> expected_;  // held by what is promised
  int64_t last_drawn_ = 0;             // milliseconds
  BitmapCache* cache_ = nullptr;       // that owns it
  bool is_announcing_ = false;
};

}  // namespace quorli
