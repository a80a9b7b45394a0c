#pragma once

#include <string>
#include <string_view>

namespace quorli {

// What a chat or post says: one line without tags, cut to so many bytes between two characters.
std::string ToPlainText(std::string_view text, size_t max_size);

// What a text said that is changed: its beginning, or the first place where it says something else
// now, and whether there are others behind that.
struct ChangedWords {
  std::string quote;
  bool has_more;
};
ChangedWords QuoteChanged(std::string_view was, std::string_view now, size_t max_size);

// What those who haven't paid may read of a locked text, as markup: a third of it at most.
std::string MakeTeaser(std::string_view text);

}  // namespace quorli
