#pragma once

#include <string>

namespace quorli {

// For numbers and other short texts: at most 255 bytes are kept.
[[gnu::format(printf, 1, 2)]] std::string Printf(const char* format, ...);

}  // namespace quorli
