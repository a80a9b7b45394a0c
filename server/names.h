#pragma once

#include <string>
#include <string_view>

namespace quorli {

// Whether people, channels and classes may be called so. The program's own name would speak for the
// program, and a name that can't be seen for whoever stands above. An empty one is none.
bool IsName(std::string_view text, size_t max_size = 120);

// The same for all names that look alike.
std::string GetAppearance(std::string_view name);

}  // namespace quorli
