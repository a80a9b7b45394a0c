#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "kit/base/cs_lock.h"
#include "kit/graphics/bitmap.h"

namespace quorli {

// One bitmap for each picture file, found by its name without the folder, whatever the case. The
// cache owns what Get hands out, until shutdown; holders keep plain pointers.
class BitmapCache {
 public:
  // The program's cache.
  static BitmapCache& Get();

  // Reads the file's header when the picture is new. Null when there is no such picture; a damaged
  // file is remembered, and read again only once it has changed.
  Bitmap* Find(const std::string& name);

  // Registers a bitmap that somebody else owns, so that its texture is released with all others.
  void Add(Bitmap& bitmap);
  void Remove(Bitmap& bitmap);

  // Frees every texture; the next draw makes each one again.
  void ReleaseTextures();
  // Deletes all that is not kept, or everything.
  void Purge(bool all);
  // The file behind a bitmap was written anew: its pixels and texture are dropped.
  void OnFileChanged(const std::string& path);

  // Called with every bitmap whose pixels have just been read from its file.
  std::function<void(Bitmap&)> on_pixels_read;
};

}  // namespace quorli
