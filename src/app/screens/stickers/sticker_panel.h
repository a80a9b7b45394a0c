#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "app/core/list/sideways_strip.h"
#include "app/screens/stickers/picture_animation.h"
#include "kit/graphics/presets/emoji_preset.h"

namespace quorli {

class KW_Control;
class KW_Label;

// The stickers below the text that is written: a tab for each category, and its stickers on pages
// beside each other. The first tap on one shows it large, the second sends it. A layout without a
// "SelectPanel" has no place for that, and the first tap sends it.
class StickerPanel {
 public:
  explicit StickerPanel(CustomUI& screen);

  std::function<void(const EmojiPreset& sticker)> on_sent;
  // Without it there is no tab for GIFs.
  std::function<void()> on_gif_tab;
  std::function<void()> on_selected;  // another one or none

  // The panel opens, or has got another size.
  void Open();
  void Close();
  // Turns to a sticker. False when no page has it.
  bool Show(std::string_view image_path);
  bool HasSelected() const { return selected_; }
  void SendSelected();
  void Update();

 private:
  struct Cell {
    Rect place;  // on the panel, before it scrolls
    EmojiPreset* sticker;
  };
  struct Tab {
    Rect place;
    EmojiCategoryPreset* category;
  };

  void BindPreview(CustomUI& screen);
  void PlaceTabs();
  void SelectCategory(const EmojiCategoryPreset& category);
  void Select(const EmojiPreset* sticker);
  void LoadPictures();
  void DrawTabs() const;
  void DrawPages() const;
  void UpdateDots() const;

  SidewaysStrip pages_;
  SidewaysStrip tabs_strip_;
  KW_Label& dots_;
  std::vector<KW_Control*> preview_;  // of the selected sticker
  std::vector<Tab> tabs_;
  std::vector<Cell> cells_;
  const EmojiCategoryPreset* category_ = nullptr;
  const EmojiPreset* selected_ = nullptr;
  PictureAnimation animation_{PictureAnimation::kForever};  // of the selected sticker
};

}  // namespace quorli
