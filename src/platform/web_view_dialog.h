#pragma once

#include <functional>
#include <string>

#include "kit/base/geometry.h"
#include "platform/service.h"

namespace quorli {

// Shows web pages inside the window: payments, documents, links. Only web addresses are opened.
class WebViewDialog : public Service<WebViewDialog> {
 public:
  // In the window, or with `outside` in the system's browser. The title of the last page is gone.
  bool OpenUrl(const std::string& address, bool outside = false);
  bool OpenOutside(const std::string& address);
  // The page ends with it, and so does whatever plays there.
  virtual void Close() = 0;
  // Closes a page that only says that the one behind it can't be reached.
  virtual void CloseUnreached() {}

  // The name of a document that is shown, behind its host. While it is empty, the page says its
  // own.
  virtual void SetTitle(const std::string& title) = 0;
  // Where pages are shown in the window, now and later. An edge of 0 at the right or the bottom is
  // that of the window.
  virtual void SetInsets(const Rect& rect) = 0;

  // Asked before the page goes anywhere, also by a redirect. It may close the page.
  using NavigationFilter = std::function<bool(const std::string& address)>;
  void SetNavigationFilter(NavigationFilter filter) { filter_ = std::move(filter); }

 protected:
  virtual bool ShowPage(const std::string& address) = 0;
  virtual bool OpenBrowser(const std::string& address) = 0;
  bool IsAllowed(const std::string& address) const { return !filter_ || filter_(address); }

 private:
  NavigationFilter filter_;
};

}  // namespace quorli
