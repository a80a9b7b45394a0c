#pragma once

#include <string>
#include <string_view>

#include "kit/base/presets/preset_db.h"
#include "kit/graphics/color.h"
#include "kit/graphics/image.h"

namespace quorli {

// What a channel or a study card can be decorated with.
class WallpaperPreset : public BasePreset {
 public:
  static constexpr int32_t kTypeId = 109;
  void Serialize(PresetRow& row) override;
  std::string_view Key() const override { return image_path; }

  // Without a bitmap when the program has no such picture.
  KW_Image GetImage() const;
  KW_Image GetThumbnail() const;

  std::string name;
  std::string thumbnail;
  std::string image_path;
  Color color{1, 1, 1, 1};  // for texts on the other one
  Color bg_color{1, 1, 1, 1};
};

PresetDB<WallpaperPreset>& WallpaperPresets();
bool LoadWallpaperPresets(bool reload = false);

}  // namespace quorli
