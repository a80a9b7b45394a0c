#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "kit/graphics/bitmap.h"

namespace quorli {

// One bitmap for each picture file. The program's own pictures are found by their name without the
// folder, whatever the case, and all others by their whole path. The cache owns what Find hands
// out, until shutdown; holders keep plain pointers.
//
// It also keeps the textures of all bitmaps, whoever owns them, within a limit of memory.
class BitmapCache {
 public:
  // The program's cache.
  static BitmapCache& Get();

  // Reads the file's header when the picture is new. Null when there is no such picture; a damaged
  // file is remembered, and read again only once it has changed.
  Bitmap* Find(const std::string& name);

  // Frees every texture; the next draw makes each one again.
  void ReleaseTextures();
  // Deletes every bitmap that it owns; part of the shutdown.
  void Purge();
  // A picture file was written anew: what was read from the old one is dropped.
  void OnFileChanged(const std::string& path);

  // Called with every bitmap of the cache when its size has been read from its file. It may load
  // another file in its place, and sets the size at which it is drawn.
  std::function<void(Bitmap&)> on_header_read;

  // Called when the file of one of them is gone, which may have been one that can be had again.
  std::function<void(const std::string& path)> on_file_missing;

  // Part of drawing the window. What this frame and the last one show keeps its texture, however
  // long they take.
  void BeginFrame();
  // Above it, textures that were not drawn of late are released, the oldest first.
  void SetTextureLimit(size_t bytes) { texture_limit_ = bytes; }
  size_t TextureMemory() const;

 private:
  friend class Bitmap;

  void AddTexture(Bitmap& bitmap);
  void RemoveTexture(Bitmap& bitmap) { with_texture_.erase(&bitmap); }
  // Find gives that bitmap for the name from now on.
  void FindUnder(const std::string& name, Bitmap& bitmap);

  std::unordered_set<Bitmap*> with_texture_;
  size_t texture_limit_ = 128 * 1024 * 1024;
  // When they began, in milliseconds; where nobody draws frames, only the clock counts.
  int64_t this_frame_ = std::numeric_limits<int64_t>::max();
  int64_t last_frame_ = std::numeric_limits<int64_t>::max();
  std::unordered_map<std::string, std::unique_ptr<Bitmap>> bitmaps_;
  std::vector<std::unique_ptr<Bitmap>> replaced_;  // no longer found, but perhaps still held
  std::unordered_map<std::string, FileStamp> damaged_;
};

}  // namespace quorli
