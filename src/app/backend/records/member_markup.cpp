/*
 * Takes members' markup apart token by token, with TakeHTMLToken moving the view forward until
 * nothing is left. CleanMarkup copies text and the tags on its list, and holds back its verdict on
 * a link until the link ends, since only then are all its words known. CleanFileName keeps nothing
 * but text, and FindVoteId looks no further than the first link to a vote.
 */
#include "app/backend/records/member_markup.h"

#include <algorithm>

#include "kit/base/text_convert.h"
#include "kit/base/text_direction.h"
#include "kit/ui/html/html_attributes.h"
#include "kit/ui/html/html_token.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

// None of them gives a text a colour or a size.
constexpr std::string_view kAllowedTags[] = {"a",   "b",  "br", "center", "em",     "i",
                                             "img", "li", "ol", "p",      "strong", "ul"};

// Whether the words on a link say which page it opens.
bool NamesPage(const std::string& words, std::string_view page) {
  // Only hosts are compared, not paths. The second try lets words without a scheme count too:
  // "example.org" names a page on the host example.org.
  const std::string host = SplitWebAddress(page).host;
  return SplitWebAddress(words).host == host || SplitWebAddress("https://" + words).host == host;
}

}  // namespace

std::string CleanMarkup(std::string_view markup) {
  std::string copy;
  HTMLToken link;     // the one that is open
  size_t start = 0;   // of its tag in the copy
  std::string words;  // on it
  const auto end_link = [&] {
    if (link.tag.empty()) return;
    const std::string_view page = GetTagAttribute(link.tag, "href");
    if (IsWebAddress(page) && !NamesPage(words, page)) {
      // The start tag moves from before the words to behind them, and the escaped address becomes
      // the link's text. A link on "Prize" thus leaves "Prize", a space and the linked address;
      // without words the copy ends at the start and no space is added.
      copy.erase(start, link.source.size());
      copy.append(copy.size() > start ? " " : "").append(link.source).append(EscapeHtml(page));
    }
    copy += "</a>";
    link = {};
  };
  while (!markup.empty()) {
    const HTMLToken token = TakeHTMLToken(&markup);
    if (token.tag.empty()) {
      // A bracket that begins no tag is escaped, so that it can't form one with what follows in
      // the copy.
      const bool is_bracket = token.source.starts_with('<');
      copy.append(is_bracket ? "&lt;" : "").append(token.source.substr(is_bracket ? 1 : 0));
      words += token.text;
      continue;
    }
    const bool is_end = token.tag.starts_with('/');
    const std::string name = GetTagName(token.tag.substr(is_end ? 1 : 0));
    if (!token.IsWholeTag() || std::ranges::count(kAllowedTags, name) == 0) continue;
    if (name == "a") {
      // A new link first ends the open one, so links never nest. The end tag is written by
      // end_link alone, and one without an open link vanishes.
      end_link();
      if (is_end) continue;
      link = token;
      start = copy.size();
      words.clear();
    }
    copy += token.source;
  }
  // The markup may stop inside a link, which must still be closed and show its address.
  end_link();
  return WithoutForcedDirections(copy);
}

std::string CleanFileName(std::string_view markup, std::string_view address) {
  std::string name;
  while (!markup.empty()) name += TakeHTMLToken(&markup).text;
  // Without a slash find_last_of gives npos, and adding 1 wraps to 0, which keeps the whole name.
  name = WithoutForcedDirections(name.substr(name.find_last_of("/\\") + 1));
  const std::string ending = GetExtension(address);
  // "photo.jpg" at an address that ends in "exe" becomes "photo.jpg.exe".
  if (!ending.empty() && !LowerAscii(name).ends_with("." + ending)) name += "." + ending;
  return EscapeHtml(name);
}

std::string_view FindVoteId(std::string_view markup) {
  constexpr std::string_view kScheme = "vote:";
  // Spares texts without the scheme from being taken apart.
  if (markup.find(kScheme) == markup.npos) return {};
  for (size_t tag; (tag = markup.find('<')) != markup.npos;) {
    markup.remove_prefix(tag);
    const HTMLToken token = TakeHTMLToken(&markup);
    if (GetTagName(token.tag) != "a") continue;
    const std::string_view target = GetTagAttribute(token.tag, "href");
    if (target.starts_with(kScheme)) return target.substr(kScheme.size());
  }
  return {};
}

}  // namespace quorli
