/*
 * Copies a text character by character, with a space for each control character such as a line
 * break, and ends it with an ellipsis when it exceeds the limit.
 */
#include "app/core/one_line.h"

#include <cstdint>

#include "kit/base/text_convert.h"
#include "kit/base/text_direction.h"

namespace quorli {

std::string MakeLine(const std::string& text, int most_characters) {
  const std::string whole = WithoutForcedDirections(text);
  std::string line;
  int count = 0;
  for (size_t at = 0; const size_t length = CharLengthAt(whole, at); at += length) {
    if (++count > most_characters) return line + "…";
    const bool is_control = static_cast<uint8_t>(whole[at]) < ' ';
    line += is_control ? " " : whole.substr(at, length);
  }
  return line;
}

}  // namespace quorli
