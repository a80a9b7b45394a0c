#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "app/screens/chat/messages/picture_animation.h"
#include "kit/graphics/presets/emoji_preset.h"
#include "kit/ui/motion/scroll_ctrl.h"

namespace quorli {

class KW_Control;
class KW_Label;
class KW_Project;

// The stickers below the text that is written: a tab for each category, and its stickers on pages
// beside each other. The first tap on one shows it large, the second sends it.
class StickerPanel {
 public:
  // The controller moves the pages.
  StickerPanel(KW_Project& project, UI_ScrollCtrl& pages);

  std::function<void(const EmojiPreset& sticker)> on_sent;
  // Without it there is no tab for GIFs.
  std::function<void()> on_gif_tab;

  // The panel opens, or has got another size.
  void Open();
  void Close();
  // Turns to a sticker. False when no page has it.
  bool Show(std::string_view image_path);
  void Update(float seconds);

 private:
  struct Cell {
    Rect place;  // on the panel, before it scrolls
    EmojiPreset* sticker;
  };
  struct Tab {
    Rect place;
    EmojiCategoryPreset* category;
  };
  // Something that scrolls sideways and is tapped.
  struct Strip {
    KW_Control* panel;
    KW_Scrollbar* bar;
    UI_ScrollCtrl* scroll;
  };

  void BindStrip(const Strip& strip, std::function<void(Point point)> on_tap);
  void PlaceTabs();
  void SelectCategory(const EmojiCategoryPreset& category);
  void Select(const EmojiPreset* sticker);
  void Send();
  void LoadPictures();
  void DrawTabs() const;
  void DrawPages() const;
  void UpdateDots() const;

  const Strip pages_;
  UI_ScrollCtrl tab_scroll_;
  const Strip tabs_strip_;
  KW_Label& dots_;
  std::vector<KW_Control*> preview_;  // of the selected sticker
  std::vector<Tab> tabs_;
  std::vector<Cell> cells_;
  const EmojiCategoryPreset* category_ = nullptr;
  const EmojiPreset* selected_ = nullptr;
  PictureAnimation animation_{PictureAnimation::kForever};  // of the selected sticker
};

}  // namespace quorli
