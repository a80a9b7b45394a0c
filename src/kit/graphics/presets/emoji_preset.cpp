/*
 * Keeps the tables of stickers and their categories, and finds the picture for each. LoadBitmap
 * looks among the program's own files first, then at the copy of the server's file, and downloads
 * only if allowed. Categories and stickers are linked by id alone, so lists are made by walking
 * the whole table. The tables and the server's address are shared by the whole program and are
 * created on first use.
 */
#include "kit/graphics/presets/emoji_preset.h"

#include <algorithm>

#include "kit/base/files/zip_file_system.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/remote_image.h"

namespace quorli {
namespace {

std::string& ServerAddress() {
  static std::string address;
  return address;
}

// Other people's messages name pictures too; they must reach no other file of this machine, and
// nothing on the server but its stickers.
bool IsSafePath(const std::string& path) {
  // In an address "%" begins an escape, such as %2e for a dot, which the search for ".." in
  // IsAssetName wouldn't notice, and "?" and "#" end the path.
  return IsAssetName(path) && path.find_first_of("%?#") == path.npos;
}

}  // namespace

void PicturePreset::Serialize(PresetRow& row) {
  row.Field("Name", name);
  row.Field("ImagePath", image_path);
}

bool PicturePreset::LoadBitmap(bool may_download) {
  // A bitmap that is already set is kept. What the archive lacks isn't looked up under its bare
  // name.
  if (!bitmap && !IsMissingFromArchive(image_path)) bitmap = BitmapCache::Get().Find(image_path);
  // Without a server the path alone would be taken for an address.
  if (bitmap || ServerAddress().empty()) return false;
  const std::string address = ServerAddress() + image_path;
  const std::string file = RemoteImageCachePath(address);
  if (!may_download) {
    bitmap = BitmapCache::Get().Find(file);
    return false;
  }
  GetRemoteImage(address, file, &bitmap, &download_);
  // False means only that nothing is under way; whether there is a picture is told by `bitmap`.
  return download_ && download_->IsPending();
}

void PicturePreset::ReleaseImage() {
  bitmap = nullptr;
  download_ = nullptr;
}

void PicturePreset::ReleaseFailedDownload() {
  // A request that is under way or done stays; one in any other state is dropped, so that
  // LoadBitmap can ask again.
  const bool keep =
      download_ && (download_->IsPending() || download_->status() == HTTPRequest::Status::kDone);
  if (!keep) download_ = nullptr;
}

void EmojiPreset::Serialize(PresetRow& row) {
  PicturePreset::Serialize(row);
  row.Field("Category", category);
}

void EmojiCategoryPreset::Serialize(PresetRow& row) {
  PicturePreset::Serialize(row);
  row.Field("ColsPerPage", columns_per_page);
  row.Field("RowsPerPage", rows_per_page);
  row.Field("Usage", usage);
  row.Field("Order", order);
  row.Field("Enabled", enabled);
  row.Field("Width", width);
  row.Field("Height", height);
  row.Field("Scale", scale);
}

bool EmojiCategoryPreset::AreBitmapsLoaded() const {
  // The walk ends at the first sticker without a picture, so those after it aren't looked up in
  // this call. A category without stickers counts as loaded.
  return std::ranges::all_of(GetEmojisInCategory(id()), [](EmojiPreset* emoji) {
    emoji->LoadBitmap(false);
    return emoji->bitmap != nullptr;
  });
}

PresetDB<EmojiPreset>& EmojiPresets() {
  static PresetDB<EmojiPreset> table;
  return table;
}

PresetDB<EmojiCategoryPreset>& EmojiCategoryPresets() {
  static PresetDB<EmojiCategoryPreset> table;
  return table;
}

bool LoadEmojiPresets(bool reload) { return EmojiPresets().Load("emoji.txt", reload); }

bool LoadEmojiCategoryPresets(bool reload) {
  return EmojiCategoryPresets().Load("emojicategory.txt", reload);
}

void SetEmojiServer(std::string address) { ServerAddress() = std::move(address); }

std::vector<EmojiCategoryPreset*> GetEmojiCategories() {
  std::vector<EmojiCategoryPreset*> categories;
  for (EmojiCategoryPreset& category : EmojiCategoryPresets().All()) {
    if (category.enabled) categories.push_back(&category);
  }
  // Categories with the same order stay in the sequence of the table.
  std::ranges::stable_sort(categories, {}, &EmojiCategoryPreset::order);
  return categories;
}

std::vector<EmojiPreset*> GetEmojisInCategory(int32_t category) {
  std::vector<EmojiPreset*> emojis;
  for (EmojiPreset& emoji : EmojiPresets().All()) {
    if (emoji.category == category) emojis.push_back(&emoji);
  }
  return emojis;
}

EmojiPreset* CreateEmojiPreset(int32_t category, const std::string& image_path) {
  const std::vector<EmojiPreset*> models = GetEmojisInCategory(category);
  if (models.empty() || !IsSafePath(image_path)) return nullptr;
  auto emoji = MakeRef<EmojiPreset>();
  // GetEmojisInCategory finds it under kAddedLater alone, whichever category lent its size.
  emoji->category = EmojiPreset::kAddedLater;
  emoji->image_path = image_path;
  emoji->display_size = models[0]->display_size;
  return EmojiPresets().Add(std::move(emoji));
}

void ScaleEmojiSizes(float scale_x, float scale_y) {
  for (EmojiPreset& emoji : EmojiPresets().All()) {
    const EmojiCategoryPreset* category = EmojiCategoryPresets().Find(emoji.category);
    if (!category) continue;
    // Worked out from the category, not from the last result, so repeated calls don't add up.
    // Fractions are cut off: width 50, scale 0.5 and scale_x 1.5 give 37.
    emoji.display_size = {
        static_cast<int>(static_cast<float>(category->width) * category->scale * scale_x),
        static_cast<int>(static_cast<float>(category->height) * category->scale * scale_y)};
  }
}

void ReleaseFailedEmojiDownloads() {
  for (EmojiPreset& emoji : EmojiPresets().All()) emoji.ReleaseFailedDownload();
}

}  // namespace quorli
