#pragma once

#include <string>
#include <string_view>

namespace quorli {

// Whether an address from outside may be opened, played or downloaded: http or https, with a host.
bool IsWebAddress(std::string_view address);

// What decides where a web address leads. It points into the address, and is empty for any other.
struct WebAddressParts {
  std::string host{};  // in small letters, with the port
  std::string_view path{};
  std::string_view query{};  // behind the question mark
};
WebAddressParts SplitWebAddress(std::string_view address);

// The ending of the file that an address names, in small letters: "pdf". Empty when it has none.
std::string GetExtension(std::string_view address);

// A text as it may stand in an address, and back.
std::string UrlEncode(std::string_view text);
std::string UrlDecode(std::string_view text);

// An address as the log may show it, without what may be private: account, query and fragment.
std::string AddressForLog(std::string_view address);

}  // namespace quorli
