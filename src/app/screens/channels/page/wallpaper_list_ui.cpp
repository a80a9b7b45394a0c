/*
 * Shows the wallpaper presets as tiles in three columns. The choice lives in the options' chosen
 * flags, which SetCurrent sets and GetPicked reads. One set of controls, ItemPanel and ItemLabel,
 * gives the size and place for drawing every tile.
 */
#include "app/screens/channels/page/wallpaper_list_ui.h"

#include "app/core/drawing.h"
#include "app/core/list/item_painter.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/look.h"

namespace quorli {
namespace {

constexpr int kColumns = 3;

struct WallpaperTile : OptionItem {
  explicit WallpaperTile(const WallpaperPreset& preset)
      : OptionItem(preset.name, ""), preset(preset) {}
  // Not a copy: the preset in the table has to outlive the tile.
  const WallpaperPreset& preset;
};

}  // namespace

void WallpaperListUI::BindControls(ContextObjects& context) {
  CustomOptionListUI::BindControls(context);
  list().SetColumns(kColumns);
  for (const WallpaperPreset& preset : WallpaperPresets().All())
    AddOption(MakeRef<WallpaperTile>(preset));
}

// The tiles share the sheet's width.
void WallpaperListUI::OnResize(int width, int height) {
  CustomOptionListUI::OnResize(width, height);
  KW_Control& tile = *Require("ItemPanel");
  const KW_Control& sheet = *Require("BgPanel");
  const int margin = tile.left() - sheet.left();
  // With a sheet of 360, a margin of 12 and a tile of 100, this is (360 - 36) / 3 - 100 = 8. It is
  // 0 once the tiles fit.
  const int growth = (sheet.width() - 3 * margin) / kColumns - tile.width();
  for (const char* name : {"ItemPanel", "ItemLabel"})
    Require(name)->SetWidth(Require(name)->width() + growth);
  // The sheet is as high as they need.
  if (IsVisible()) CustomOptionListUI::OnResize(width, height);
}

void WallpaperListUI::SetCurrent(int32_t id) {
  // Goes through all tiles, so an earlier choice is cleared; an unknown id leaves none chosen.
  for (OptionItem& tile : options())
    tile.chosen = static_cast<WallpaperTile&>(tile).preset.id() == id;
}

const WallpaperPreset* WallpaperListUI::GetPicked() const {
  return GetChosenOption() ? &static_cast<const WallpaperTile*>(GetChosenOption())->preset
                           : nullptr;
}

void WallpaperListUI::DrawOption(OptionItem& option, const ItemPainter& painter) {
  const WallpaperPreset& preset = static_cast<WallpaperTile&>(option).preset;
  auto* const name = Require<KW_Label>("ItemLabel");
  const Rect tile = painter.GetPlace(*Require("ItemPanel"));
  Rect picture = tile;
  picture.bottom = painter.GetPlace(*name).top;
  FillRoundRect(tile, 0, preset.bg_color, kSmallCorner);
  // Without a thumbnail the tile shows its background colour alone.
  if (Bitmap* const thumbnail = preset.GetThumbnail().bitmap) {
    DrawRoundImage(picture, 0, thumbnail, look::kWhite, kSmallCorner);
  }
  name->SetTextColor(preset.color);
  painter.DrawText(name, option.text);
  DrawMark(option, painter);
  if (painter.pressed_part() == kWholeItem) FillRoundRect(tile, 0, look::kPress, kSmallCorner);
}

}  // namespace quorli
