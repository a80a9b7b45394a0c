/*
 * Folds a text for comparison: ASCII letters become small and 臺 becomes 台, so both spellings match
 * once both sides are folded.
 */
#include "app/core/list/search_text.h"

#include "kit/base/text_convert.h"

namespace quorli {

std::string FoldForSearch(std::string_view text) {
  constexpr std::string_view kFormal = "臺", kUsual = "台";
  std::string folded = LowerAscii(text);
  for (size_t at = 0; (at = folded.find(kFormal, at)) != folded.npos; at += kUsual.size()) {
    folded.replace(at, kFormal.size(), kUsual);
  }
  return folded;
}

}  // namespace quorli
