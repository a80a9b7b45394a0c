#pragma once

#include <functional>
#include <vector>

#include "app/backend/records/channel.h"
#include "app/core/list/custom_list_ui.h"
#include "app/screens/home/menu_entries.h"
#include "app/screens/notifications/notification_actions.h"

namespace quorli {

class WallpaperPreset;

// A channel that the user has joined.
class ChannelTile : public ItemInfo {
 public:
  explicit ChannelTile(RefPtr<Channel> joined);

  const RefPtr<Channel> channel;
  std::string name;                        // in two lines at most
  const WallpaperPreset* const wallpaper;  // null when the program doesn't have it
};

// The first page: the user's channels, and the ways to other screens.
class HomePageUI final : public CustomListUI<ChannelTile> {
 public:
  using GetEntries = std::function<std::vector<MenuEntry>()>;
  explicit HomePageUI(GetEntries get_entries = GetMenuEntries)
      : get_entries_(std::move(get_entries)) {}

  // Leads to what the notification is about.
  void OpenNotification(const RefPtr<Notification>& notification) {
    notification_actions_.Open(notification);
  }

  const char* GetClassName() const override { return "HomePageUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnResize(int width, int height) override;
  void OnVisibleChanged(bool visible) override;
  // Opens the channel that a link or a scanned code names, whatever page is shown.
  bool OnEvent(const UIEvent& event) override;
  // Greets somebody who has no channel yet.
  void ShowNoData(bool show) override;

 protected:
  void FillItems() override;
  void DrawItem(ChannelTile& tile, const ItemPainter& painter) override;
  void OnItemClick(ChannelTile& tile, int part) override;

 private:
  // The button with its picture, and what it is called.
  struct EntryControls {
    KW_BitButton* button;
    KW_Label* caption;
  };

  void FitTiles();
  std::string BreakName(const std::string& name) const;
  void ShowEntries();
  void PlaceEntries(size_t count);
  void ShowDailyRewards();
  void CenterGreeting();

  const GetEntries get_entries_;
  NotificationActions notification_actions_{*this};
  std::vector<EntryControls> entries_;
  KW_Control* menu_ = nullptr;
  KW_BitPanel* tile_ = nullptr;
  KW_Control* wallpaper_ = nullptr;
  KW_Label* name_ = nullptr;
  std::vector<KW_Control*> tile_controls_;
  std::vector<KW_Control*> greeting_;
  int tile_width_ = 0;  // at least
  int tile_top_ = 0;    // below the entries
};

}  // namespace quorli
