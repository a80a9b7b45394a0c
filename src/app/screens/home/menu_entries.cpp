#include "app/screens/home/menu_entries.h"

#include <utility>

#include "app/core/screen/lazy_screen.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/home/empty_page_ui.h"
#include "kit/base/text_table.h"
#include "texts/home.h"

namespace quorli {
namespace {

// The screen belongs to the home page, is made when it is first opened, and then stays.
template <typename Screen>
void Open(CustomUI& page) {
  CustomUI& home = MainFrameUI::GetPage(FramePage::kHome);
  static UIRef screen;
  if (!screen) screen = &MakeChild<Screen>(home);
  page.SlideOutTo(static_cast<Screen&>(*screen.get()));
}

// In the order in which they are shown:
//
//   {Text::SearchChannels, "entry_search", Open<SearchChannelUI>},
const std::vector<MenuEntry>& AllEntries() {
  static const std::vector<MenuEntry> entries{};
  return entries;
}

// A page that is still to come isn't worth a way there.
void AddPage(std::vector<MenuEntry>& entries, int32_t caption, const char* icon, FramePage page) {
  if (!MainFrameUI::Get() || dynamic_cast<EmptyPageUI*>(&MainFrameUI::GetPage(page))) return;
  entries.push_back({caption, icon, [page](CustomUI&) { MainFrameUI::ShowPage(page); }});
}

}  // namespace

std::vector<MenuEntry> GetMenuEntries() {
  std::vector<MenuEntry> offered;
  for (const MenuEntry& entry : AllEntries()) {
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
