#include "kit/base/search_text.h"

#include <cstdint>

#include "kit/base/text_convert.h"

namespace quorli {

// By bytes, since searches go through many long texts. Wide signs have three.
std::string FoldForSearch(std::string_view text) {
  std::string folded;
  folded.reserve(text.size());
  while (!text.empty()) {
    const std::string_view sign = text.substr(0, static_cast<uint8_t>(text[0]) < 0xE0 ? 1 : 3);
    if (sign.size() == 3 && sign >= "！" && sign <= "～") {
      folded += static_cast<char>(' ' + ((sign[1] & 1) << 6 | (sign[2] & 0x3F)));
    } else {
      folded += sign == "　" ? " " : sign == "臺" ? "台" : sign;
    }
    text.remove_prefix(sign.size());
  }
  return LowerAscii(TrimBlanks(folded));
}

}  // namespace quorli
