/*
 * Fills a popup menu with an option for each entry that the given function returns, anew whenever
 * the menu is shown. Each option carries its own entry, so a choice leads straight to the function
 * that opens the screen, with the selected page of the main frame as the place to start from.
 */
#include "app/screens/home/main_menu_ui.h"

#include "app/backend/calls/channel_calls.h"
#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/core/screen/main_frame_ui.h"
#include "kit/base/text_table.h"
#include "kit/graphics/bitmap_cache.h"

namespace quorli {
namespace {

class EntryOption : public OptionItem {
 public:
  // The base class reads the caption before the entry is moved into the member, as bases are
  // initialized first.
  explicit EntryOption(MenuEntry to_open)
      : OptionItem(GetText(to_open.caption), ""), entry(std::move(to_open)) {
    // This record exists only to carry the icon, since the option has no record of the store.
    record = MakeRef<ImageData>();
    record->bitmap = BitmapCache::Get().Find("img/" + entry.icon + ".png");
  }

  const MenuEntry entry;
};

}  // namespace

void MainMenuUI::OnVisibleChanged(bool visible) {
  if (visible) {
    ClearOptions();
    for (MenuEntry& entry : get_entries_()) AddOption(MakeRef<EntryOption>(std::move(entry)));
    // The menu doesn't wait for the answer; its options are complete without it.
    searchChannels(*GetGameCenter(), "", /*is_serial=*/false, /*has_joined=*/true);
  }
  PopupMenuUI::OnVisibleChanged(visible);
}

void MainMenuUI::Appear() {
  constexpr float kSpeed = 8;
  MoveToDefaultPosition();
  FadeIn(kSpeed);
}

// Below the button that opens it.
Point MainMenuUI::GetDefaultPosition() const {
  return {CustomUI::GetDefaultPosition().x,
          MainFrameUI::GetPageRect().top + CornerSize(kSmallCorner)};
}

// As much room as above the first option.
int MainMenuUI::GetFooterHeight() const {
  return Require("ItemPanel")->top() - context().anchor->control().top();
}

void MainMenuUI::OnOptionChosen(OptionItem& option) {
  // Holds on to the option until its function has run, even if the list lets go of it when the
  // menu closes.
  const RefPtr<EntryOption> chosen(&static_cast<EntryOption&>(option));
  Confirm();
  chosen->entry.open(MainFrameUI::GetSelectedPage());
}

}  // namespace quorli
