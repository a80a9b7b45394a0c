#pragma once

#include <string>

namespace quorli {

// "v1.5.4", and "v1.5.4 dev" with a server of one's own.
std::string GetVersionText();

}  // namespace quorli
