#include "server/plain_text.h"

#include <algorithm>
#include <iterator>

namespace quorli {
namespace {

struct Entity {
  std::string_view tagged;
  char plain;
};
constexpr Entity kEntities[] = {{"&amp;", '&'}, {"&quot;", '"'}, {"&lt;", '<'},
                                {"&gt;", '>'},  {"<br>", '\n'},  {"&nbsp;", ' '}};

}  // namespace

std::string ToPlainText(std::string_view text, size_t max_size) {
  std::string plain;
  while (!text.empty() && plain.size() <= max_size) {
    const auto entity = std::ranges::find_if(
        kEntities, [&](const Entity& entity) { return text.starts_with(entity.tagged); });
    if (entity != std::end(kEntities)) {
      plain += entity->plain;
      text.remove_prefix(entity->tagged.size());
    } else if (text.front() == '<') {
      text.remove_prefix(std::min(text.find('>'), text.size() - 1) + 1);
    } else {
      plain += text.front();
      text.remove_prefix(1);
    }
  }
  std::ranges::replace_if(plain, [](unsigned char c) { return c < ' '; }, ' ');
  if (plain.size() > max_size) {
    while (max_size > 0 && (plain[max_size] & 0xC0) == 0x80) --max_size;
    plain.resize(max_size);
  }
  return plain;
}

}  // namespace quorli
