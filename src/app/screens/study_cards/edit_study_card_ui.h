#pragma once

#include <optional>
#include <string>

#include "app/backend/edits.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/study_cards/card_wallpaper.h"

namespace quorli {

class KW_Edit;
class WallpaperListUI;

// Writes one page of a deck: a title and a text, on a wallpaper.
class EditStudyCardUI final : public CustomUI {
 public:
  // Null for a new page.
  void SetContent(const StudyCardContentList* card, std::string deck_id, bool is_read_only = false);

  const char* GetClassName() const override { return "EditStudyCardUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;

 private:
  void SetWallpaper(int32_t id);
  void PickWallpaper();
  StudyCardContentList BuildCard() const;
  void Submit();

  Opened<StudyCardContentList> opened_;  // what the fields held at first
  bool is_read_only_ = false;
  CardWallpaper wallpaper_;
  KW_Edit* title_ = nullptr;
  KW_RichEdit* content_ = nullptr;
  LazyScreen<WallpaperListUI> wallpapers_{*this};
};

}  // namespace quorli
