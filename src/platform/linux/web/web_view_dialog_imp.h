#pragma once

#include <memory>

#include "platform/linux/web/web_window.h"
#include "platform/linux/web/webkit_library.h"
#include "platform/web_view_dialog.h"

namespace quorli {

class WebViewDialogImp final : public WebViewDialog {
 public:
  void Close() override;
  void CloseUnreached() override;
  void SetTitle(const std::string& title) override;
  void SetInsets(const Rect& rect) override;

 private:
  // Without an X display, pages are shown outside.
  bool ShowPage(const std::string& address) override;
  bool OpenBrowser(const std::string& address) override;
  void ShowWindow(const std::string& address);
  void MakeWindow();

  WebKitWork start_;
  std::unique_ptr<WebWindow> window_;  // while a page is shown
  std::string title_;
  Rect rect_;
};

}  // namespace quorli
