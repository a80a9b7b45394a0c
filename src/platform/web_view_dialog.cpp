/*
 * Hands an address to the page in the window or to the system's browser, but only after
 * IsWebAddress has accepted it; a refused one is logged and answered with false. OpenUrl empties
 * the title before ShowPage.
 */
#include "platform/web_view_dialog.h"

#include "kit/base/debug_log.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

bool Check(const std::string& address) {
  const bool is_good = IsWebAddress(address);
  if (!is_good)
    DebugLog("Not opened, since it is no web address: %s", AddressForLog(address).c_str());
  return is_good;
}

}  // namespace

bool WebViewDialog::OpenUrl(const std::string& address, bool outside) {
  if (outside) return OpenOutside(address);
  if (!Check(address)) return false;
  SetTitle("");
  return ShowPage(address);
}

bool WebViewDialog::OpenOutside(const std::string& address) {
  return Check(address) && OpenBrowser(address);
}

}  // namespace quorli
