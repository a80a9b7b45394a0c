#pragma once

#include <functional>

#include "platform/linux/web/web_page.h"
#include "platform/linux/window/overlay_window.h"

namespace quorli {

// A web page in a window over the main one. The back button leads through its history, and at the
// beginning of that out of the window.
struct WebWindow {
  // Without a context, the page shares the program's cookies.
  explicit WebWindow(std::function<void()> on_close, WebKitWebContext* context = nullptr);

  OverlayWindow overlay;
  WebPage page;
};

}  // namespace quorli
