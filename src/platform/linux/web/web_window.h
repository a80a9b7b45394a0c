#pragma once

#include <functional>

#include "platform/linux/web/web_page.h"
#include "platform/linux/window/overlay_window.h"

namespace quorli {

// A web page in a window over the main one. The back button leads through its history, and at the
// beginning of that out of the window. Its bar names the page's host.
struct WebWindow {
  // Without a context, the page shares the program's cookies.
  explicit WebWindow(std::function<void()> on_close, WebKitWebContext* context = nullptr,
                     const Rect& rect = {});

  // Takes the place of the page's own title, unless it is empty.
  void SetTitle(const std::string& title);

  OverlayWindow overlay;
  WebPage page;

 private:
  void ShowFrame(const Rect& rect);
  void ShowTitle();

  std::string title_;
};

}  // namespace quorli
