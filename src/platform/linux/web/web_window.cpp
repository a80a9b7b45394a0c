#include "platform/linux/web/web_window.h"

#include <utility>

namespace quorli {

WebWindow::WebWindow(std::function<void()> on_close, WebKitWebContext* context, const Rect& rect)
    : overlay(), page((ShowFrame(rect), context)) {
  overlay.SetContent(page.widget());
  page.on_no_page = on_close;
  overlay.on_close_requested = std::move(on_close);
  overlay.on_back_requested = [this] {
    if (page.GoBack()) return;
    const auto on_close = overlay.on_close_requested;
    on_close();
  };
  page.on_title_changed = [this] { ShowTitle(); };
}

// WebKit takes a second to start, in which the program stands still.
void WebWindow::ShowFrame(const Rect& rect) {
  overlay.SetRect(rect);
  overlay.ShowAtOnce();
}

void WebWindow::SetTitle(const std::string& title) {
  title_ = title;
  ShowTitle();
}

void WebWindow::ShowTitle() {
  // Until there is a page, nobody knows whose title that would be.
  if (page.origin().empty()) return;
  overlay.SetTitle(page.origin(), title_.empty() ? page.GetTitle() : title_);
}

}  // namespace quorli
