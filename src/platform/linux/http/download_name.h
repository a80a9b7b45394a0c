#pragma once

#include <string>

namespace quorli {

// The name under which a download is offered for saving. What was suggested may come from anybody,
// so it is cut to a plain file name. When nothing of it is left, the address gives the name.
std::string GetDownloadName(const std::string& address, const std::string& suggested_name);

}  // namespace quorli
