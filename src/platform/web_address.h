#pragma once

#include <string>
#include <string_view>

namespace quorli {

// Whether an address from outside may be opened, played or downloaded: http or https, with a host.
bool IsWebAddress(std::string_view address);

// An address as the log may show it, without what may be private: account, query and fragment.
std::string AddressForLog(std::string_view address);

}  // namespace quorli
