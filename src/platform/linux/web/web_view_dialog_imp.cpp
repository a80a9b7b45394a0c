/*
 * Shows a web address in a window over the program, or in the browser where that can't be done.
 * ShowPage only queues the work; ShowWindow does it later, in the open window or a new one. Title
 * and insets are kept here, so they outlast the window.
 */
#include "platform/linux/web/web_view_dialog_imp.h"

#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/desktop/system_opener.h"

namespace quorli {

bool WebViewDialogImp::ShowPage(const std::string& address) {
  if (!GtkHost::Init()) return quorli::OpenBrowser(address);
  // Copies the address, as the work runs after this returns. A second call before then replaces
  // the first, whose address is never loaded.
  start_.Start([=, this] { ShowWindow(address); });
  return true;
}

void WebViewDialogImp::ShowWindow(const std::string& address) {
  if (!CanShowPages()) {
    quorli::OpenBrowser(address);
    return;
  }
  if (!window_) MakeWindow();
  window_->overlay.Show();
  window_->page.Load(address);
  GtkHost::RestoreContext();
}

void WebViewDialogImp::Close() {
  // Otherwise a page still waiting for WebKit would open after the closing.
  start_.Cancel();
  window_.reset();
}

void WebViewDialogImp::CloseUnreached() {
  if (window_ && window_->page.says_failure()) Close();
}

void WebViewDialogImp::MakeWindow() {
  window_ = std::make_unique<WebWindow>([this] { Close(); }, nullptr, rect_);
  window_->page.is_allowed = [this](const std::string& address) { return IsAllowed(address); };
  window_->SetTitle(title_);
}

bool WebViewDialogImp::OpenBrowser(const std::string& address) {
  return quorli::OpenBrowser(address);
}

void WebViewDialogImp::SetTitle(const std::string& title) {
  title_ = title;
  if (window_) window_->SetTitle(title);
}

void WebViewDialogImp::SetInsets(const Rect& rect) {
  rect_ = rect;
  if (window_) window_->overlay.SetRect(rect);
}

}  // namespace quorli
