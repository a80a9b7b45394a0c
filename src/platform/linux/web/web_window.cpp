#include "platform/linux/web/web_window.h"

#include <utility>

namespace quorli {

WebWindow::WebWindow(std::function<void()> on_close, WebKitWebContext* context) : page(context) {
  overlay.SetContent(page.widget());
  overlay.on_close_requested = std::move(on_close);
  overlay.on_back_requested = [this] {
    if (page.GoBack()) return;
    const auto on_close = overlay.on_close_requested;
    on_close();
  };
  page.on_title_changed = [this](const std::string& title) { overlay.SetTitle(title); };
}

}  // namespace quorli
