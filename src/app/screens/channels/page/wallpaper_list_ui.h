#pragma once

#include "app/core/list/custom_option_list_ui.h"
#include "kit/graphics/presets/wallpaper_preset.h"

namespace quorli {

// A sheet with the wallpapers as tiles. Its result is kOk when the user has picked one.
class WallpaperListUI final : public CustomOptionListUI {
 public:
  const char* GetClassName() const override { return "WallpaperListUI"; }
  void BindControls(ContextObjects& context) override;
  void OnResize(int width, int height) override;

  // Marks the tile of that wallpaper.
  void SetCurrent(int32_t id);
  // Null until the user has picked one.
  const WallpaperPreset* GetPicked() const;

 private:
  bool FitHeightToOptions() const override { return true; }
  void DrawOption(OptionItem& option, const ItemPainter& painter) override;
};

}  // namespace quorli
