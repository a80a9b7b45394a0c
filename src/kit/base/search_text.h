#pragma once

#include <string>
#include <string_view>

namespace quorli {

// What is compared when somebody searches, here and on the server: capitals, full width and blanks
// around a text don't matter, and 臺 is 台.
std::string FoldForSearch(std::string_view text);

}  // namespace quorli
