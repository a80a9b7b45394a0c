/*
 * Turns menu entries into a popup menu with pictures, which fades in below the top bar and is
 * hidden at once.
 */
#pragma once

#include <functional>
#include <vector>

#include "app/core/list/custom_option_list_ui.h"
#include "app/screens/home/menu_entries.h"

namespace quorli {

// Hangs from the top bar and leads to the screens that have no tab.
class MainMenuUI final : public PopupMenuUI {
 public:
  using GetEntries = std::function<std::vector<MenuEntry>()>;
  // The function is kept and not its result, so that every showing gets the entries that are
  // offered at that time.
  explicit MainMenuUI(GetEntries get_entries = GetMainMenuEntries)
      : get_entries_(std::move(get_entries)) {}

  const char* GetClassName() const override { return "MainMenuUI"; }
  void OnVisibleChanged(bool visible) override;
  Point GetDefaultPosition() const override;

 protected:
  void Appear() override;
  void Disappear() override { SetVisible(false); }
  bool ShowsImages() const override { return true; }
  // The distance depends on the layout, so it is worked out when asked for.
  int GetFooterHeight() const override;
  void OnOptionChosen(OptionItem& option) override;

 private:
  const GetEntries get_entries_;
};

}  // namespace quorli
