#include "platform/web_address.h"

#include <strings.h>

#include <algorithm>

namespace quorli {
namespace {

bool TakePrefix(std::string_view* text, std::string_view prefix) {
  if (text->size() < prefix.size()) return false;
  if (strncasecmp(text->data(), prefix.data(), prefix.size()) != 0) return false;
  text->remove_prefix(prefix.size());
  return true;
}

bool IsControlCharacter(unsigned char c) { return c < ' ' || c == 0x7F; }

}  // namespace

bool IsWebAddress(std::string_view address) {
  if (std::any_of(address.begin(), address.end(), IsControlCharacter)) return false;
  if (!TakePrefix(&address, "https://") && !TakePrefix(&address, "http://")) return false;
  std::string_view host = address.substr(0, address.find_first_of("/\\?#"));
  host = host.substr(host.rfind('@') + 1);
  return !host.empty() && host.front() != ':';
}

std::string AddressForLog(std::string_view url) {
  url = url.substr(0, url.find_first_of("?#"));
  const size_t host = url.find("://") == std::string_view::npos ? 0 : url.find("://") + 3;
  const size_t account_end = url.substr(0, url.find('/', host)).rfind('@');
  if (account_end == std::string_view::npos || account_end < host) return std::string(url);
  return std::string(url.substr(0, host)).append(url.substr(account_end + 1));
}

}  // namespace quorli
