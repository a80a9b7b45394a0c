/*
 * Splits web addresses, encodes and decodes their text, and shortens them for the log. The rule
 * for what may be opened rests on SplitWebAddress alone: it leaves the host empty for what it
 * refuses, and IsWebAddress looks at nothing else. GetExtension takes its path from there too, so
 * a refused address has no ending.
 */
#include "platform/web_address.h"

#include <strings.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdint>

#include "kit/base/text_convert.h"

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

// Which addresses of others may be opened is decided here, and whoever opens one asks. Redirects
// meet the same rule (http_transfer.cpp). Where an address leads is told in what members write
// (member_markup.h), and above web pages (web_window.h).
bool IsWebAddress(std::string_view address) { return !SplitWebAddress(address).host.empty(); }

WebAddressParts SplitWebAddress(std::string_view address) {
  if (std::any_of(address.begin(), address.end(), IsControlCharacter)) return {};
  if (!TakePrefix(&address, "https://") && !TakePrefix(&address, "http://")) return {};
  address = address.substr(0, address.find('#'));
  // A backslash ends the host as a slash does, since browsers read it so.
  const size_t host_end = std::min(address.find_first_of("/\\?"), address.size());
  std::string_view host = address.substr(0, host_end);
  // What stands before the last @ is an account, not the host: "me:pw@host:80" gives "host:80".
  // Without an @, rfind gives npos, and npos + 1 is 0, which keeps all of it.
  host = host.substr(host.rfind('@') + 1);
  if (host.empty() || host.front() == ':') return {};

  const std::string_view rest = address.substr(host_end);
  const size_t path_end = std::min(rest.find('?'), rest.size());
  const std::string_view query = rest.substr(std::min(path_end + 1, rest.size()));
  return {LowerAscii(host), path_end == 0 ? "/" : rest.substr(0, path_end), query};
}

std::string GetExtension(std::string_view address) {
  // Browsers save a file under its decoded name.
  const std::string path = UrlDecode(SplitWebAddress(address).path);
  const std::string_view name = std::string_view(path).substr(path.rfind('/') + 1);
  // Without a dot the smaller value is size - 1, so the ending starts at the end and is empty. For
  // an empty name size - 1 wraps to npos, and adding 1 gives 0.
  const std::string_view ending = name.substr(std::min(name.rfind('.'), name.size() - 1) + 1);
  return LowerAscii(ending.substr(0, std::ranges::find_if_not(ending, isalnum) - ending.begin()));
}

std::string UrlEncode(std::string_view text) {
  constexpr std::string_view kPlain =
      "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_.~";
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string encoded;
  for (const char c : text) {
    if (kPlain.find(c) != kPlain.npos) {
      encoded += c;
    } else {
      // As a signed char, a byte from 0x80 up would give a negative index.
      const uint8_t byte = c;
      encoded.append({'%', kDigits[byte >> 4], kDigits[byte & 15]});
    }
  }
  return encoded;
}

std::string UrlDecode(std::string_view text) {
  std::string decoded;
  for (size_t i = 0; i < text.size(); ++i) {
    const char* const digits = text.data() + i + 1;
    uint8_t byte = 0;
    // Both digits must be there and be read, so "%4G" and the last character of "100%" stay as
    // they are.
    if (text[i] == '%' && i + 2 < text.size() &&
        std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
      decoded += static_cast<char>(byte);
      i += 2;
    } else {
      decoded += text[i];
    }
  }
  return decoded;
}

std::string AddressForLog(std::string_view url) {
  constexpr size_t kLongest = 300;  // a web page may ask for longer ones without end
  url = url.substr(0, std::min(url.find_first_of("?#"), kLongest));
  const size_t host = url.find("://") == std::string_view::npos ? 0 : url.find("://") + 3;
  // The search stops at the first slash behind the host, so an @ in the path is kept.
  const size_t account_end = url.substr(0, url.find('/', host)).rfind('@');
  if (account_end == std::string_view::npos || account_end < host) return std::string(url);
  return std::string(url.substr(0, host)).append(url.substr(account_end + 1));
}

}  // namespace quorli
