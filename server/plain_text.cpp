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
  for (std::string_view rest = markup; !rest.empty() && plain.size() <= max_size;) {
    const HTMLToken token = TakeHTMLToken(&rest);
    const std::string tag = GetTagName(token.tag);
    plain += token.tag.empty() ? token.text : tag == "br" || tag == "p" || tag == "li" ? " " : "";
  }
  std::ranges::replace_if(plain, [](unsigned char c) { return c < ' '; }, ' ');
  if (plain.size() > max_size) plain.resize(FindCharacter(plain, max_size));
  return plain;
}

ChangedWords QuoteChanged(std::string_view was, std::string_view now, size_t max_size) {
  const std::string old = ToPlainText(was, was.size()), other = ToPlainText(now, now.size());
  size_t start = 0;
  if (old.size() > max_size && old != other) {
    const size_t same = std::ranges::mismatch(old, other).in1 - old.begin();
    // With some words before it.
    start =
        FindCharacter(old, std::min(same - std::min(same, max_size / 2), old.size() - max_size));
  }
  const size_t end = FindCharacter(old, std::min(start + max_size, old.size()));
  return {(start > 0 ? "…" : "") + old.substr(start, end - start),
          !other.substr(start).ends_with(old.substr(end))};
}

std::string MakeTeaser(std::string_view text) {
  constexpr size_t kMaxSize = 120;
  const size_t third = ToPlainText(text, 3 * kMaxSize).size() / 3;
  return EscapeHtml(ToPlainText(text, third)) + "……";
}

}  // namespace quorli
