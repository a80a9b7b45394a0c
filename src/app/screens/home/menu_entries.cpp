/*
 * Holds the one table of screens that the home page and the main menu lead to, and copies out the
 * entries that are offered at the moment. The main menu gets the same entries and two pages of the
 * main frame after them.
 */
#include "app/screens/home/menu_entries.h"

#include "app/core/screen/main_frame_ui.h"
#include "app/core/screen/menu_screens.h"
#include "app/screens/channels/joining/search_channel_ui.h"
#include "app/screens/channels/page/channel_edit_ui.h"
#include "app/screens/fishing/fishing_ui.h"
#include "app/screens/items/item_frame_ui.h"
#include "app/screens/notifications/notification_list_ui.h"
#include "app/screens/quizzes/browse/quiz_entry.h"
#include "app/screens/shop/iap_list_ui.h"
#include "kit/base/text_table.h"
#include "texts/common.h"
#include "texts/home.h"

namespace quorli {
namespace {

template <typename Screen>
void Open(CustomUI& page) {
  page.SlideOutTo(GetMenuScreen<Screen>());
}

void OpenNewChannel(CustomUI& page) {
  // The edit screen is shared with the tiles of the home page, so a channel that was opened before
  // has to be taken out of it first.
  GetMenuScreen<ChannelEditUI>().SetChannel(nullptr);
  Open<ChannelEditUI>(page);
}

// In the order in which they are shown.
const std::vector<MenuEntry>& AllEntries() {
  // Built at the first call and then kept. A line without a fourth value is offered at all times,
  // by the default in MenuEntry.
  static const std::vector<MenuEntry> entries{
      {Text::SearchChannels, "entry_search", Open<SearchChannelUI>},
      {Text::NewChannel, "entry_new", OpenNewChannel},
      {Text::Quizzes, "entry_quizzes", OpenQuizzes, AreQuizzesOffered},
      {Text::MyItems, "entry_items", Open<ItemFrameUI>},
      {Text::Fishing, "entry_fishing", Open<FishingUI>},
      {Text::Notifications, "entry_notifications", Open<NotificationListUI>},
      {Text::Store, "entry_store", Open<IAPListUI>},
  };
  return entries;
}

void AddPage(std::vector<MenuEntry>& entries, int32_t caption, const char* icon, FramePage page) {
  // Switches the page of the main frame instead of sliding a screen over the one it is given,
  // which is why that argument isn't used.
  entries.push_back({caption, icon, [page](CustomUI&) { MainFrameUI::ShowPage(page); }});
}

}  // namespace

std::vector<MenuEntry> GetMenuEntries() {
  std::vector<MenuEntry> offered;
  for (const MenuEntry& entry : AllEntries()) {
    // Asked at every call, so the result can differ from one showing to the next.
    if (entry.is_offered()) offered.push_back(entry);
  }
  return offered;
}

std::vector<MenuEntry> GetMainMenuEntries() {
  std::vector<MenuEntry> entries = GetMenuEntries();
  AddPage(entries, Text::Schedules, "entry_schedules", FramePage::kSchedules);
  AddPage(entries, Text::TalkRooms, "entry_talks", FramePage::kTalks);
  return entries;
}

}  // namespace quorli
