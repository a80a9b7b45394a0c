#pragma once

// For texts of strangers that stand where the program speaks.

#include <string>
#include <string_view>

namespace quorli {

// Each character as the plainest one that it could be taken for.
std::u16string ReplaceLookalikes(const std::u16string& text);

// What could be read as the address of a page, or as a file, becomes "…". For words beside an
// address or on something that leads to one.
std::string HideAddresses(std::string_view text);

}  // namespace quorli
