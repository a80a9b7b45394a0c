#pragma once

#include <string>
#include <string_view>

namespace quorli {

// Chats and posts are texts with a few tags. These convert from and to plain text.
std::string EscapeTags(std::string_view text);
// One line without tags, cut to so many bytes between two characters.
std::string ToPlainText(std::string_view text, size_t max_size);

}  // namespace quorli
