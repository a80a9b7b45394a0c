#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "app/core/screen/screen_text.h"

namespace quorli {

// The buttons of the top bar. Back, menu and cancel stand left of the title.
enum class OptionButton {
  kBack = 1,
  kMenu = 2,
  kChatMenu = 3,
  kEdit = 4,
  kCancel = 5,  // editing or selecting
  kAction = 6,  // what the screen is for; it gives the caption
  kCalendar = 7,
  kList = 8,
  kCloseChatMenu = 9,
  kNew = 10,
  kTalkMenu = 11,
  kPlayVideo = 13,
  kEditTags = 17,
  kClassVideos = 19,
  kNotifications = 20,
};

struct BarButton {
  OptionButton button;
  std::function<void()> action = {};
  ScreenText caption = {};  // empty keeps the one it has
};

// What the main frame shows around a page.
struct PageBars {
  ScreenText title;
  // From left to right. Unless one of them stands left of the title, a page of the frame gets the
  // menu there, and every other screen the way back.
  std::vector<BarButton> buttons = {};
  // Unless it is given, only pages of the frame have it.
  std::optional<bool> tab_bar = {};
};

}  // namespace quorli
