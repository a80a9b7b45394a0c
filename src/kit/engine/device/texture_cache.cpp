/*
 * Maps texture names to shared textures and keeps a folder list for each thread. Two locks guard
 * the two halves separately, so a change of folders doesn't hold up a texture lookup. One cache at
 * a time can be the current one, kept in an atomic pointer that needs neither lock.
 */
#include "kit/engine/device/texture_cache.h"

#include <algorithm>
#include <atomic>

#include "kit/base/files/file_system.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

std::atomic<TextureCache*> current_cache = nullptr;

// "a\b" becomes "a/b/", so spellings that differ only in separators match; case still counts.
std::string NormalFolder(std::string_view folder) {
  std::string result = EnsureTrailingSlash(std::string(folder));
  std::ranges::replace(result, '\\', '/');
  return result;
}

auto FindFolder(std::vector<std::string>& folders, std::string_view folder) {
  return std::ranges::find(folders, NormalFolder(folder));
}

}  // namespace

TextureCache::TextureCache() {
  SetBaseFolder(GetWorkingDirectory());
  TextureCache* none = nullptr;
  // Takes the place only if it is empty, so a second cache needs MakeCurrent.
  current_cache.compare_exchange_strong(none, this);
}

TextureCache::~TextureCache() {
  // A failed exchange overwrites its first argument, hence the local copy of this; another cache
  // that is current stays so.
  TextureCache* self = this;
  current_cache.compare_exchange_strong(self, nullptr);
}

TextureCache* TextureCache::Current() { return current_cache; }

void TextureCache::MakeCurrent() { current_cache = this; }

void TextureCache::SetBaseFolder(std::string_view folder) {
  CS_Lock::Guard guard(folder_lock_);
  base_folder_ = NormalFolder(folder);
}

std::string TextureCache::GetBaseFolder() const {
  CS_Lock::Guard guard(folder_lock_);
  return base_folder_;
}

bool TextureCache::AddFolder(std::string_view folder) {
  CS_Lock::Guard guard(folder_lock_);
  std::vector<std::string>& folders = search_paths_[std::this_thread::get_id()].folders;
  if (FindFolder(folders, folder) != folders.end()) return false;
  folders.push_back(NormalFolder(folder));
  return true;
}

bool TextureCache::RemoveFolder(std::string_view folder) {
  CS_Lock::Guard guard(folder_lock_);
  std::vector<std::string>& folders = search_paths_[std::this_thread::get_id()].folders;
  const auto found = FindFolder(folders, folder);
  if (found == folders.end()) return false;
  folders.erase(found);
  return true;
}

void TextureCache::SetFolderText(std::string_view text) {
  CS_Lock::Guard guard(folder_lock_);
  search_paths_[std::this_thread::get_id()] = {{}, std::string(text)};
  while (!text.empty()) {
    // Without a ';' the rest is the last folder: "a;b" gives "a", then "b", and the second min
    // keeps the cut within the text.
    const size_t end = std::min(text.find(';'), text.size());
    // AddFolder takes folder_lock_ again while it is held here, so the lock must let one thread
    // enter twice.
    AddFolder(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}

std::string TextureCache::GetFolderText() const {
  CS_Lock::Guard guard(folder_lock_);
  return SearchPathInForce().text;
}

std::vector<std::string> TextureCache::GetFolders() const {
  CS_Lock::Guard guard(folder_lock_);
  return SearchPathInForce().folders;
}

// The reference points into search_paths_, so callers hold folder_lock_ while they use it. A
// thread whose list is empty counts as having set none.
const TextureCache::SearchPath& TextureCache::SearchPathInForce() const {
  for (const std::thread::id thread : {std::this_thread::get_id(), creator_}) {
    const auto found = search_paths_.find(thread);
    if (found != search_paths_.end() && !found->second.folders.empty()) return found->second;
  }
  static const SearchPath kNone;
  return kNone;
}

RefPtr<DcTexture> TextureCache::Find(std::string_view name) const {
  CS_Lock::Guard guard(texture_lock_);
  const auto found = textures_.find(LowerAscii(name));
  return found == textures_.end() ? nullptr : found->second;
}

bool TextureCache::Add(DcTexture* texture) {
  if (!texture || !texture->device_texture()) return false;
  CS_Lock::Guard guard(texture_lock_);
  textures_[LowerAscii(texture->name())].Assign(texture);
  return true;
}

bool TextureCache::Remove(const DcTexture* texture) {
  CS_Lock::Guard guard(texture_lock_);
  // Matches the object, not its name, so another texture under the same name stays.
  return std::erase_if(textures_, [&](const auto& entry) { return entry.second == texture; }) > 0;
}

void TextureCache::Clear() {
  CS_Lock::Guard guard(texture_lock_);
  textures_.clear();
}

void TextureCache::PurgeUnused() {
  CS_Lock::Guard guard(texture_lock_);
  // A count of 1 is the cache's own reference. The lock keeps Find from handing the texture out
  // meanwhile.
  std::erase_if(textures_, [](const auto& entry) { return entry.second->ref_count() == 1; });
}

std::string EnsureTrailingSlash(std::string folder) {
  if (!folder.empty() && !folder.ends_with('/') && !folder.ends_with('\\')) folder += '/';
  return folder;
}

std::string StripExtension(std::string_view name) {
  // "a.b.dds" becomes "a.b"; without a dot, rfind gives npos and the whole name stays.
  return std::string(name.substr(0, name.rfind('.')));
}

}  // namespace quorli
