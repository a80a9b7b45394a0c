/*
 * Reduces markup to a plain line of limited size, quotes names and makes the teasers of locked
 * texts. Sizes count bytes of UTF-8, and a cut moves back to the start of a character.
 */
#include "server/plain_text.h"

#include <algorithm>

#include "app/backend/records/member_markup.h"
#include "kit/base/text_convert.h"
#include "kit/ui/html/html_attributes.h"
#include "kit/ui/html/html_token.h"

namespace quorli {
namespace {

// Where the character begins that this byte belongs to.
size_t FindCharacter(std::string_view text, size_t byte) {
  while (byte > 0 && byte < text.size() && (text[byte] & 0xC0) == 0x80) --byte;
  return byte;
}

}  // namespace

std::string ToPlainText(std::string_view text, size_t max_size) {
  const std::string markup = CleanMarkup(text);
  std::string plain;
  // Stops as soon as the text is longer than allowed. That excess is what later shows that a cut
  // is needed.
  for (std::string_view rest = markup; !rest.empty() && plain.size() <= max_size;) {
    const HTMLToken token = TakeHTMLToken(&rest);
    const std::string tag = GetTagName(token.tag);
    plain += token.tag.empty() ? token.text : tag == "br" || tag == "p" || tag == "li" ? " " : "";
  }
  std::ranges::replace_if(plain, [](unsigned char c) { return c < ' '; }, ' ');
  if (plain.size() > max_size) plain.resize(FindCharacter(plain, max_size));
  return plain;
}

std::string QuoteName(std::string_view name) { return "「" + NestQuotes(name) + "」"; }

std::string MakeTeaser(std::string_view text) {
  constexpr size_t kMaxSize = 120;
  // Measures 360 bytes at most, so the teaser has up to 120 before escaping. A text of 90 bytes
  // shows 30.
  const size_t third = ToPlainText(text, 3 * kMaxSize).size() / 3;
  return EscapeHtml(ToPlainText(text, third)) + "……";
}

}  // namespace quorli
