/*
 * Keeps an image in up to three forms: its size, its pixels in memory, and a texture. Loading a
 * file reads just the header; the first draw makes the texture, from the pixels if there are any,
 * else from the source or the file. Edits load the pixels in full and drop the texture, so that
 * the next draw uploads the result. A failure is remembered with the file's stamp, so that broken
 * files aren't read on each draw. The cache is told whenever a texture comes or goes.
 */
#include "kit/graphics/bitmap.h"

#include <algorithm>

#include "kit/base/clock.h"
#include "kit/base/files/file_system.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/image_file.h"
#include "kit/graphics/pixel_operations.h"
#include "kit/graphics/render_device.h"

namespace quorli {
namespace {

// Takes a coordinate from one scale to another: 50 of 200 becomes 25 of 100. The 64 bits keep the
// product from overflowing, and an empty range counts as 1 to avoid a division by zero.
int Scale(int value, int from, int to) {
  return static_cast<int>(static_cast<int64_t>(value) * to / std::max(from, 1));
}

}  // namespace

Bitmap::~Bitmap() { DropTexture(); }

bool Bitmap::LoadFromFile(const std::string& name) {
  Unload();
  if (name.empty()) return false;
  SetPath(name);
  return ReadHeader();
}

void Bitmap::SetPath(const std::string& name) {
  path_ = ResolvePath(name);
  file_name_ = SplitPath(path_).file;
}

bool Bitmap::ReadHeader() {
  // Taken even if the header can't be read: OnFileChanged then uses it to mark the failure.
  file_stamp_ = ReadFileStamp(path_);
  const std::optional<ImageInfo> info = ReadImageInfo(path_);
  if (!info) return false;
  size_ = pixel_size_ = info->size;
  SetHasAlpha(info->has_alpha);
  // Comes last, since the listener may load another file into this bitmap.
  Announce();
  return true;
}

// Whoever is told may load another file, which is not announced again.
void Bitmap::Announce() {
  if (!cache_ || !cache_->on_header_read || is_announcing_) return;
  is_announcing_ = true;
  cache_->on_header_read(*this);
  is_announcing_ = false;
}

void Bitmap::SetHasAlpha(bool has_alpha) {
  has_alpha_ = has_alpha;
  // Replaces a mode that was set with SetBlendMode, so that has to be called after loading.
  blend_mode_ = has_alpha ? BlendMode::kAlpha : BlendMode::kOpaque;
}

bool Bitmap::CreateFromPixels(PixelBuffer pixels) {
  Unload();
  if (pixels.IsEmpty()) return false;
  SetHasAlpha(pixels.HasAlpha());
  // Noted before the pixels are moved away.
  const Size size{pixels.width, pixels.height};
  ChangePixels(std::move(pixels), size);
  return true;
}

// The source isn't called yet, and the size is taken on trust: it is the size on display, even if
// the source delivers fewer pixels.
bool Bitmap::CreateFromSource(Size size, bool has_alpha, PixelSource source) {
  Unload();
  size_ = pixel_size_ = size;
  SetHasAlpha(has_alpha);
  source_ = std::move(source);
  return true;
}

// Keeps the path, so a later draw can bring the file back; ReadPixels then sees the empty size and
// reads the header again.
void Bitmap::Unload() {
  ReleaseTexture();
  size_ = pixel_size_ = {};
  has_alpha_ = true;
  blend_mode_ = BlendMode::kOpaque;
  pixels_ = {};
  source_ = nullptr;
}

Texture2D* Bitmap::GetTexture() {
  // It may have been made while the window was minimised, and was lost with all others.
  if (texture_ && texture_->size() == Size{}) ReleaseTexture();
  if (!texture_ && !HasFailed()) {
    if (restore_callback) {
      // May deliver the texture later, in which case this draw gets null.
      restore_callback(*this);
    } else {
      CreateTexture();
    }
  }
  last_drawn_ = ClockMilliseconds();
  return texture_.get();
}

bool Bitmap::CreateTexture() {
  if (texture_) return true;
  // Having no device isn't marked as a failure, so it works as soon as there is one.
  if (!GetRenderDevice() || HasFailed()) return false;
  // Pixels in memory may have been edited, so they go before the file.
  if (!pixels_.IsEmpty()) return Upload(pixels_);
  const std::optional<PixelBuffer> read = ReadPixels(NeededTextureSize());
  if (read && Upload(*read)) return true;
  SetFailed();
  return false;
}

// An empty size asks for all pixels. A source ignores it.
std::optional<PixelBuffer> Bitmap::ReadPixels(Size needed) {
  if (source_) return source_();
  const bool was_unloaded = size_ == Size{};
  if (was_unloaded && !ReadHeader()) return std::nullopt;
  return LoadImageFile(path_, needed);
}

bool Bitmap::Upload(const PixelBuffer& pixels) {
  std::shared_ptr<Texture2D> texture = GetRenderDevice()->CreateTexture();
  if (!texture->Upload(pixels)) return false;
  TakeTexture(std::move(texture));
  return true;
}

void Bitmap::TakeTexture(std::shared_ptr<Texture2D> texture) {
  // Takes the old texture out of the cache's books before the new one is entered below.
  DropTexture();
  texture_ = std::move(texture);
  texture_->blend_mode = blend_mode_;
  last_drawn_ = ClockMilliseconds();
  BitmapCache::Get().AddTexture(*this);
}

Size Bitmap::NeededTextureSize() const {
  const RenderDevice* device = GetRenderDevice();
  return needs_all_pixels || !device ? Size{} : device->GetScreenSize();
}

Bitmap::PixelSource Bitmap::GetTextureSource() const {
  if (source_) return source_;
  // Captures copies and not the bitmap, so it can run on another thread and after the bitmap is
  // gone.
  return [path = path_, needed = NeededTextureSize()] { return LoadImageFile(path, needed); };
}

// The delivery is tied to a token that the bitmap owns. Dropping the texture, asking again or
// destroying the bitmap ends the token, and a delivery that comes too late does nothing. The lock
// keeps the token but not the bitmap, so a delivery must not run while another thread could
// destroy the bitmap.
Bitmap::TextureDelivery Bitmap::ExpectTexture() {
  expected_ = std::make_shared<Bitmap*>(this);
  return [promise = std::weak_ptr(expected_)](std::shared_ptr<Texture2D> texture) {
    const std::shared_ptr<Bitmap*> kept = promise.lock();
    if (!kept) return;
    Bitmap& bitmap = **kept;
    bitmap.expected_ = nullptr;
    if (texture) {
      bitmap.TakeTexture(std::move(texture));
    } else {
      bitmap.SetFailed();
    }
  };
}

// Unlike DropTexture, this also forgets a failure, so the next draw tries the file again.
void Bitmap::ReleaseTexture() {
  DropTexture();
  failed_.reset();
  // The next draw shows it at once, and not when the worker finds the time.
  restore_callback = nullptr;
}

void Bitmap::DropTexture() {
  expected_ = nullptr;
  if (!texture_) return;
  // A bitmap is in the cache only while it has a texture, and is taken out while it still has it.
  BitmapCache::Get().RemoveTexture(*this);
  texture_ = nullptr;
}

// Draws nothing, and costs nothing, until the file has changed.
bool Bitmap::HasFailed() const { return failed_ && *failed_ == ReadFileStamp(path_); }

void Bitmap::SetFailed() {
  failed_ = ReadFileStamp(path_);
  const bool is_gone = cache_ && failed_ == FileStamp();
  if (is_gone && cache_->on_file_missing) cache_->on_file_missing(path_);
}

void Bitmap::SetBlendMode(BlendMode mode) {
  blend_mode_ = mode;
  if (texture_) texture_->blend_mode = mode;
}

// Reads at full size, unlike a texture, for which the screen's size may do. Needs no render
// device.
bool Bitmap::LoadPixels() {
  if (!pixels_.IsEmpty()) return true;
  if (HasFailed()) return false;
  std::optional<PixelBuffer> read = ReadPixels({});
  if (!read) {
    SetFailed();
    return false;
  }
  pixels_ = std::move(*read);
  return true;
}

// The display size is given apart, as it can differ from the number of pixels.
void Bitmap::ChangePixels(PixelBuffer pixels, Size display_size) {
  DropTexture();
  pixels_ = std::move(pixels);
  pixel_size_ = {pixels_.width, pixels_.height};
  size_ = display_size;
}

bool Bitmap::Resample(int width, int height) {
  if (width < 1 || height < 1 || !LoadPixels()) return false;
  ChangePixels(ScaleImageDown(pixels_, width, height), {width, height});
  return true;
}

bool Bitmap::Crop(int x, int y, int width, int height) {
  const Rect area = Rect::At(x, y, width, height).Intersect({0, 0, size_.width, size_.height});
  if (area.IsEmpty() || !LoadPixels()) return false;
  // The area is in display units. If 200 units show 100 pixels, a crop from 50 to 150 takes pixels
  // 25 to 75 and is 100 units wide. One from 50 to 51 holds no whole pixel; it fails and changes
  // nothing.
  const Rect in_pixels = {Scale(area.left, size_.width, pixels_.width),
                          Scale(area.top, size_.height, pixels_.height),
                          Scale(area.right, size_.width, pixels_.width),
                          Scale(area.bottom, size_.height, pixels_.height)};
  if (in_pixels.IsEmpty()) return false;
  ChangePixels(CropPixels(pixels_, in_pixels), {area.width(), area.height()});
  return true;
}

bool Bitmap::FlipPixels(bool horizontally, bool vertically) {
  if (!LoadPixels()) return false;
  DropTexture();
  MirrorPixels(pixels_, horizontally, vertically);
  return true;
}

bool Bitmap::Rotate(Turn turn) {
  // Half a turn is the same as mirroring both ways, and width and height stay. A quarter turn
  // swaps them: 200 by 100 becomes 100 by 200.
  if (turn == Turn::kHalf) return FlipPixels(true, true);
  if (!LoadPixels()) return false;
  ChangePixels(TurnPixels(pixels_, turn == Turn::kClockwise), {size_.height, size_.width});
  return true;
}

bool Bitmap::SaveToFile(const std::string& path) {
  if (!LoadPixels() || !SaveImageFile(path, pixels_)) return false;
  // The cache hears of the new file before this bitmap takes over its path. If saving fails, the
  // bitmap keeps its old path.
  BitmapCache::Get().OnFileChanged(path);
  if (cache_) cache_->FindUnder(path, *this);
  SetPath(path);
  file_stamp_ = ReadFileStamp(path_);
  return true;
}

void Bitmap::OnFileChanged() {
  const Size size = size_;
  Unload();
  if (ReadHeader()) return;
  // Keeps the former size for a file that can't be read now, so that the space it takes up doesn't
  // collapse. The mark below stops further attempts until the file changes again.
  size_ = size;
  failed_ = file_stamp_;
}

}  // namespace quorli
