/*
 * Reads a wallpaper from a table row and writes it back, to see that its colour survives as text
 * and that a missing column keeps its default.
 */
#include "kit/graphics/presets/wallpaper_preset.h"

#include <gtest/gtest.h>

namespace quorli {
namespace {

TEST(WallpaperPresetTest, ReadsColoursAndWritesThemAgain) {
  PresetDB<WallpaperPreset> wallpapers;
  wallpapers.ParseHeader("id\ttype\tName\tThumbnail\tImagePath\tColor");
  ASSERT_TRUE(wallpapers.ParseRow("0\t109\tSea\tsmall.png\tsea.png\t255 0 51"));
  const WallpaperPreset& sea = *wallpapers.FindByKey("sea.png");
  // Bytes become fractions of 255, and 51 / 255 is 0.2.
  EXPECT_EQ(sea.color, (Color{1, 0, 0.2f, 1}));
  EXPECT_EQ(sea.bg_color, (Color{1, 1, 1, 1}));  // the table has no such column
  EXPECT_EQ(sea.GetThumbnail().bitmap, nullptr);

  DocNode node;
  wallpapers.SaveToDocument(node);
  std::string color;
  node.children().at(0).ReadField("Color", color);
  EXPECT_EQ(color, "255 0 51");
}

}  // namespace
}  // namespace quorli
