/*
 * Splits text into words and drops the properties of an element that equal their defaults.
 */
#include "kit/engine/object/text_form.h"

#include <algorithm>

namespace quorli {

std::string_view TakeWord(std::string_view& text) {
  constexpr std::string_view kBlanks = " \t\r\n\v\f";
  // For text that is all blanks the search returns npos; the minimum cuts that to the size, and
  // the word is empty.
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  const std::string_view word = text.substr(0, text.find_first_of(kBlanks));
  text.remove_prefix(word.size());
  return word;
}

int PruneMatchingProperties(DocNode& node, const DocNode& defaults) {
  std::erase_if(node.children(), [&defaults](const DocNode& property) {
    if (property.name() == "Position" || property.name() == "Scale") return false;
    const DocNode* standard = defaults.Find(property.name());
    // Compares the whole XML text, nested elements included.
    return standard && standard->WriteXml() == property.WriteXml();
  });
  return static_cast<int>(node.children().size());
}

}  // namespace quorli
