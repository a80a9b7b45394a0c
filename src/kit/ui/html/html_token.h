#pragma once

#include <string_view>

namespace quorli {

// A piece of markup: a tag, or a text between tags.
struct HTMLToken {
  std::string_view source;
  std::string_view tag = {};   // what stands between its brackets; empty for a text
  std::string_view text = {};  // as it is read, without entities and line ends

  bool IsWholeTag() const { return !tag.empty() && source.size() == tag.size() + 2; }
};

// Takes the next one off the markup, which must not be empty.
HTMLToken TakeHTMLToken(std::string_view* markup);

}  // namespace quorli
