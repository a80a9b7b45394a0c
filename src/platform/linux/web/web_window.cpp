#include "platform/linux/web/web_window.h"

#include <utility>

#include "kit/base/text_table.h"

namespace quorli {

WebWindow::WebWindow(std::function<void()> on_close, WebKitWebContext* context, const Rect& rect)
    : overlay(), page((ShowFrame(rect), context)) {
  overlay.SetContent(page.widget());
  overlay.on_close_requested = std::move(on_close);
  overlay.on_back_requested = [this] {
    if (page.GoBack()) return;
    const auto on_close = overlay.on_close_requested;
    on_close();
  };
  page.on_title_changed = [this] { ShowTitle(); };
  page.on_talkative = [this] {
    overlay.Offer(GetText(Text::SilencePage), [this] { page.Silence(); });
  };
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
  // The end of a host says whose it is, and must not be cut off.
  constexpr size_t kLongestHost = 28;
  std::string text = page.origin();
  if (text.size() > kLongestHost) text = "…" + text.substr(text.size() - kLongestHost);
  const std::string title = title_.empty() ? page.GetTitle() : title_;
  if (!text.empty() && !title.empty()) text += " · ";
  overlay.SetTitle(text + title);
}

}  // namespace quorli
