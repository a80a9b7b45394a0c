#pragma once

#include <string>
#include <string_view>

namespace quorli {

// Pasted text brings blanks of many kinds, which become plain ones, and what can't be seen, which
// goes unless emojis are made of it. Empty when nothing is left to see.
std::string TidyName(std::string_view name);

// Whether people, channels and classes may be called so. The program's own name would speak for the
// program, and a name that can't be seen for whoever stands above: it has to be tidy. An empty one
// is none.
bool IsName(std::string_view text, size_t max_size = 120);

// The same for all names that look alike.
std::string GetAppearance(std::string_view name);
// Whether somebody called so could be taken for the other one, whose name may be a part of it.
bool Resembles(std::string_view name, std::string_view other);

// A name within a sentence, which it can't go on by itself.
std::string QuoteName(std::string_view name);

}  // namespace quorli
