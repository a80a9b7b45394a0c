#include "app/backend/records/member_markup.h"

#include <algorithm>
#include <cctype>

#include "kit/base/text_convert.h"
#include "kit/ui/html/html_attributes.h"
#include "kit/ui/html/html_token.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

// None of them gives a text a colour or a size.
constexpr std::string_view kAllowedTags[] = {"a",   "b",  "br", "center", "em",     "i",
                                             "img", "li", "ol", "p",      "strong", "ul"};

// Addresses are also written without their beginning. Most hosts end like this, and no file does
// that people send: "report.pdf" is no place.
constexpr std::string_view kHostEndings[] = {".tw", ".com", ".net", ".org"};

std::string FindBareHost(std::string_view small_letters) {
  const auto is_in_name = [](unsigned char c) { return std::isalnum(c) || c == '-'; };
  for (const std::string_view ending : kHostEndings) {
    size_t dot = small_letters.find(ending);
    for (; dot != small_letters.npos; dot = small_letters.find(ending, dot + 1)) {
      const size_t end = dot + ending.size();
      if (end < small_letters.size() && is_in_name(small_letters[end])) continue;
      size_t start = dot;
      while (start > 0 && (is_in_name(small_letters[start - 1]) || small_letters[start - 1] == '.'))
        --start;
      if (start < dot) return std::string(small_letters.substr(start, end - start));
    }
  }
  return "";
}

// The host of the address that a text shows, or the address itself when it makes no sense. Empty
// for other texts.
std::string FindHost(std::string_view text) {
  const std::string small_letters = LowerAscii(text);
  const size_t scheme = std::min(small_letters.find("http://"), small_letters.find("https://"));
  const size_t start = std::min(scheme, small_letters.find("www."));
  if (start == std::string::npos) return FindBareHost(small_letters);
  const std::string address = small_letters.substr(start, small_letters.find(' ', start) - start);
  const std::string host = SplitWebAddress(start == scheme ? address : "https://" + address).host;
  return host.empty() ? address : host;
}

// A link that is being copied.
struct Link {
  std::string target;
  std::string text;
  size_t start = 0;  // of its content in the copy
};

// Puts the real host in the place of another one.
void EndLink(const Link& link, std::string* copy) {
  const std::string shown = FindHost(link.text);
  const std::string host = SplitWebAddress(link.target).host;
  if (host.empty() || shown.empty() || shown == host) return;
  copy->resize(link.start);
  for (const char c : host) {
    if (c != '<' && c != '&') *copy += c;
  }
}

}  // namespace

std::string CleanMarkup(std::string_view markup) {
  if (markup.find('<') == markup.npos) return std::string(markup);
  std::string copy;
  Link link;
  while (!markup.empty()) {
    const HTMLToken token = TakeHTMLToken(&markup);
    if (token.tag.empty()) {
      const bool is_bracket = token.source.starts_with('<');
      copy.append(is_bracket ? "&lt;" : "").append(token.source.substr(is_bracket ? 1 : 0));
      link.text += token.text;
      continue;
    }
    const bool is_end = token.tag.starts_with('/');
    const std::string name = GetTagName(token.tag.substr(is_end ? 1 : 0));
    if (!token.IsWholeTag() || std::ranges::find(kAllowedTags, name) == std::end(kAllowedTags)) {
      continue;
    }
    if (name == "a") EndLink(link, &copy);
    copy += token.source;
    if (name == "a") {
      link = {std::string(is_end ? "" : GetTagAttribute(token.tag, "href")), "", copy.size()};
    }
  }
  EndLink(link, &copy);
  return copy;
}

}  // namespace quorli
