/*
 * Keeps the table of wallpapers and makes images of their pictures, which are looked up in the
 * BitmapCache at each call.
 */
#include "kit/graphics/presets/wallpaper_preset.h"

#include <cmath>

#include "kit/base/value_text.h"
#include "kit/graphics/bitmap_cache.h"

namespace quorli {
namespace {

// The table has red, green and blue from 0 to 255.
void SerializeColor(PresetRow& row, std::string_view column, Color& color) {
  std::string text;
  // The text starts with the present colour and is read back after Field, so one path serves
  // whether Field fills the text or only takes it. A part of 0.5 becomes 128 and returns as 0.502.
  for (const float part : {color.r, color.g, color.b}) AppendValue(text, std::lround(part * 255));
  row.Field(column, text);
  std::string_view rest = text;
  for (float* part : {&color.r, &color.g, &color.b}) {
    float value = *part * 255;
    // Each call goes on where the last one stopped in the text.
    rest = ReadValue(rest, value);
    *part = value / 255;
  }
}

KW_Image MakeImage(const std::string& path) {
  KW_Image image;
  image.bitmap = BitmapCache::Get().Find(path);
  return image;
}

}  // namespace

void WallpaperPreset::Serialize(PresetRow& row) {
  row.Field("Name", name);
  row.Field("Thumbnail", thumbnail);
  row.Field("ImagePath", image_path);
  SerializeColor(row, "Color", color);
  SerializeColor(row, "BgColor", bg_color);
}

KW_Image WallpaperPreset::GetImage() const { return MakeImage(image_path); }

KW_Image WallpaperPreset::GetThumbnail() const { return MakeImage(thumbnail); }

PresetDB<WallpaperPreset>& WallpaperPresets() {
  static PresetDB<WallpaperPreset> table;
  return table;
}

bool LoadWallpaperPresets(bool reload) { return WallpaperPresets().Load("wallpaper.txt", reload); }

}  // namespace quorli
