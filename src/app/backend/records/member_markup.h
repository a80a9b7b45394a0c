#pragma once

#include <string>
#include <string_view>

namespace quorli {

// What members have written comes with a few tags. This is where it is decided which: those that
// are left can neither hide a part of the text nor show another address than they lead to. A text
// that was written with this program stays as it is.
std::string CleanMarkup(std::string_view markup);

}  // namespace quorli
