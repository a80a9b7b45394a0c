#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/geometry.h"
#include "kit/base/http_request.h"
#include "kit/base/presets/preset_db.h"

namespace quorli {

class Bitmap;

// A preset with a picture, which is one of the program's own or else comes from the server.
class PicturePreset : public BasePreset {
 public:
  void Serialize(PresetRow& row) override;

  // Fills `bitmap`. True while the picture is being downloaded; call it again after that. Without
  // downloads it takes only what is there.
  bool LoadBitmap(bool may_download = true);
  void ReleaseImage();
  // After a failure nothing is asked for again until the download was released.
  void ReleaseFailedDownload();

  std::string name;
  std::string image_path;    // the file's name among the program's pictures, and on the server
  Bitmap* bitmap = nullptr;  // owned by the BitmapCache

 private:
  RefPtr<HTTPRequest> download_;
};

// A sticker. Messages name it by its image path.
class EmojiPreset : public PicturePreset {
 public:
  static constexpr int32_t kTypeId = 108;
  static constexpr int32_t kAddedLater = -1;  // as a category: one that the catalogue lacks
  void Serialize(PresetRow& row) override;
  std::string_view Key() const override { return image_path; }

  int32_t category = 0;
  Size display_size;  // pixels in the window
};

// A page of stickers in the picker.
class EmojiCategoryPreset : public PicturePreset {
 public:
  static constexpr int32_t kTypeId = 109;
  void Serialize(PresetRow& row) override;

  // Takes the pictures of its stickers that are there; whether that is all of them.
  bool AreBitmapsLoaded() const;

  int32_t columns_per_page = 0;
  int32_t rows_per_page = 0;
  int32_t usage = 0;
  int32_t order = 0;  // its place among the categories
  bool enabled = true;
  int32_t width = 0;  // of a sticker, in design pixels
  int32_t height = 0;
  float scale = 1;
};

PresetDB<EmojiPreset>& EmojiPresets();
PresetDB<EmojiCategoryPreset>& EmojiCategoryPresets();
bool LoadEmojiPresets(bool reload = false);
bool LoadEmojiCategoryPresets(bool reload = false);

// The address, ending in '/', below which the server keeps the pictures of stickers.
void SetEmojiServer(std::string address);

// The enabled ones in their order.
std::vector<EmojiCategoryPreset*> GetEmojiCategories();
std::vector<EmojiPreset*> GetEmojisInCategory(int32_t category);

// For a sticker that a message names and the catalogue lacks. It is as large as those of the
// category; null when that has none, or for a path that names no picture of the server.
EmojiPreset* CreateEmojiPreset(int32_t category, const std::string& image_path);

// Sets the display size of every sticker from that of its category.
void ScaleEmojiSizes(float scale_x, float scale_y);

void ReleaseFailedEmojiDownloads();

}  // namespace quorli
