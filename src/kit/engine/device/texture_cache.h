#pragma once

#include <map>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "kit/base/tasks/cs_lock.h"
#include "kit/engine/device/dc_texture.h"

namespace quorli {

// The loaded textures by base name, ignoring case, and the folders in which their files are looked
// for. Each thread has its own folders; one that set none uses those of the cache's creator.
class TextureCache {
 public:
  // The first cache becomes the current one.
  TextureCache();
  ~TextureCache();

  // Null when there is none: LoadTexture then shares nothing.
  static TextureCache* Current();
  void MakeCurrent();

  // What "$/" stands for in a search folder.
  void SetBaseFolder(std::string_view folder);
  std::string GetBaseFolder() const;
  // False when the folder is listed already, or not at all.
  bool AddFolder(std::string_view folder);
  bool RemoveFolder(std::string_view folder);
  // Replaces the list with the folders of the text, which ';' separates.
  void SetFolderText(std::string_view text);
  std::string GetFolderText() const;
  std::vector<std::string> GetFolders() const;

  RefPtr<DcTexture> Find(std::string_view name) const;
  // Replaces a texture of the same name. False for one without pixels.
  bool Add(DcTexture* texture);
  bool Remove(const DcTexture* texture);
  void Clear();
  // Drops the textures that nobody else holds.
  void PurgeUnused();

 private:
  struct SearchPath {
    std::vector<std::string> folders;
    std::string text;
  };

  const SearchPath& SearchPathInForce() const;

  mutable CS_Lock texture_lock_;
  std::map<std::string, RefPtr<DcTexture>> textures_;  // By name in lower case.

  mutable CS_Lock folder_lock_;
  std::string base_folder_;
  std::map<std::thread::id, SearchPath> search_paths_;
  const std::thread::id creator_ = std::this_thread::get_id();
};

// Appends '/' unless the text is empty or ends in a separator.
std::string EnsureTrailingSlash(std::string folder);
// Cuts at the last '.'.
std::string StripExtension(std::string_view name);

}  // namespace quorli
