#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace quorli {

class CustomUI;

// A screen that the home page and the main menu lead to.
struct MenuEntry {
  int32_t caption;
  std::string icon;  // "entry_search" of look.style
  // From the page that is shown, so that back leads there again.
  std::function<void(CustomUI& page)> open;
  // Some depend on what the server allows.
  std::function<bool()> is_offered = [] { return true; };
};

// What can be opened now. menu_entries.cpp has a line for each.
std::vector<MenuEntry> GetMenuEntries();

// The main menu also has the pages that have no tab.
std::vector<MenuEntry> GetMainMenuEntries();

}  // namespace quorli
