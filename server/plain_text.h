#pragma once

#include <string>
#include <string_view>

namespace quorli {

// What a chat or post says: one line without tags, cut to so many bytes between two characters.
std::string ToPlainText(std::string_view text, size_t max_size);

// Quotes a name, so that it can't continue the sentence around it.
std::string QuoteName(std::string_view name);

// What those who haven't paid may read of a locked text, as markup: a third of it at most.
std::string MakeTeaser(std::string_view text);

}  // namespace quorli
