/*
 * Maps picture names to bitmaps and bounds the memory of textures. A lookup answers from the map
 * when it can; otherwise it reads the header and stores the bitmap, or notes the stamp of a
 * damaged file. Separately, a set of bitmaps that have a texture, whoever owns them, is trimmed
 * when one is added. BeginFrame supplies the times by which that trimming tells what is still in
 * use.
 */
#include "kit/graphics/bitmap_cache.h"

#include <algorithm>
#include <utility>

#include "kit/base/clock.h"
#include "kit/base/files/file_system.h"
#include "kit/base/text_convert.h"
#include "kit/graphics/animated_image.h"

namespace quorli {
namespace {

std::string KeyOf(const std::string& name) {
  if (IsWholePath(name)) return name;
  return LowerAscii(SplitPath(name).file);
}

}  // namespace

BitmapCache& BitmapCache::Get() {
  static BitmapCache cache;
  return cache;
}

Bitmap* BitmapCache::Find(const std::string& name) {
  if (name.empty()) return nullptr;
  const std::string key = KeyOf(name);
  if (const auto found = bitmaps_.find(key); found != bitmaps_.end()) {
    Bitmap& bitmap = *found->second;
    // Other programs may write files too, but not our own pictures.
    if (!IsWholePath(name)) return &bitmap;
    // The bitmap stays in the map even when its file is gone, so plain pointers to it remain
    // valid.
    const FileStamp stamp = ReadFileStamp(bitmap.path_);
    if (stamp != bitmap.file_stamp_) bitmap.OnFileChanged();
    return stamp == FileStamp() ? nullptr : &bitmap;
  }

  const std::string path = ResolvePath(name);
  const auto damaged = damaged_.find(path);
  if (damaged != damaged_.end() && damaged->second == ReadFileStamp(path)) return nullptr;
  auto bitmap = std::make_unique<Bitmap>();
  bitmap->cache_ = this;
  if (!bitmap->LoadFromFile(name)) {
    // Only a file that opens is noted as damaged; a missing one is looked for again at the next
    // call.
    if (File(path, "rb")) damaged_[path] = bitmap->file_stamp_;
    return nullptr;
  }
  damaged_.erase(path);
  return (bitmaps_[key] = std::move(bitmap)).get();
}

void BitmapCache::FindUnder(const std::string& name, Bitmap& bitmap) {
  const auto old = std::find_if(bitmaps_.begin(), bitmaps_.end(),
                                [&](const auto& entry) { return entry.second.get() == &bitmap; });
  if (old == bitmaps_.end()) return;
  // Moved out first, because erasing the entry would otherwise delete the bitmap.
  std::unique_ptr<Bitmap> moved = std::move(old->second);
  bitmaps_.erase(old);
  std::unique_ptr<Bitmap>& entry = bitmaps_[KeyOf(name)];
  if (entry) replaced_.push_back(std::move(entry));
  entry = std::move(moved);
}

void BitmapCache::ReleaseTextures() {
  for (Bitmap* bitmap : std::vector(with_texture_.begin(), with_texture_.end())) {
    bitmap->ReleaseTexture();
  }
}

void BitmapCache::Purge() {
  bitmaps_.clear();
  replaced_.clear();
  damaged_.clear();
}

void BitmapCache::OnFileChanged(const std::string& path) {
  const std::string resolved = ResolvePath(path);
  std::unordered_set<Bitmap*> bitmaps = with_texture_;
  for (const auto& [key, bitmap] : bitmaps_) bitmaps.insert(bitmap.get());
  for (Bitmap* bitmap : bitmaps) {
    if (bitmap->path_ == resolved) bitmap->OnFileChanged();
  }
  damaged_.erase(resolved);
  ReleaseAnimatedImage(resolved);
}

size_t BitmapCache::TextureMemory() const {
  size_t sum = 0;
  for (const Bitmap* bitmap : with_texture_) sum += bitmap->texture_->memory_size();
  return sum;
}

void BitmapCache::BeginFrame() {
  const int64_t now = ClockMilliseconds();
  // In the first frame this_frame_ still holds the maximum, so last_frame_ becomes now.
  last_frame_ = std::min(std::exchange(this_frame_, now), now);
}

void BitmapCache::AddTexture(Bitmap& bitmap) {
  constexpr int kStillSeen = 1000;  // milliseconds
  // With the clock at 10000 and the last frame begun at 8500, textures drawn since 8500 stay; had
  // it begun at 9980, the bound would be 9000.
  const int64_t seen_since = std::min(ClockMilliseconds() - kStillSeen, last_frame_);
  with_texture_.insert(&bitmap);
  while (TextureMemory() > texture_limit_) {
    Bitmap* oldest = *std::min_element(
        with_texture_.begin(), with_texture_.end(),
        [](const Bitmap* a, const Bitmap* b) { return a->last_drawn_ < b->last_drawn_; });
    // Even the oldest is in use, so the total may stay above the limit.
    if (oldest->last_drawn_ >= seen_since) return;
    oldest->DropTexture();
  }
}

}  // namespace quorli
