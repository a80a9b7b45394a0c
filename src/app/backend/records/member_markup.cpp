#include "app/backend/records/member_markup.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kit/base/string_list.h"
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
// that people send: "report.pdf" is no place, nor is "v1.2".
constexpr std::string_view kHostEndings[] = {"app", "biz",    "cn",  "co",   "com",  "dev",   "edu",
                                             "eu",  "gov",    "hk",  "info", "io",   "jp",    "me",
                                             "net", "online", "org", "shop", "site", "store", "top",
                                             "tv",  "tw",     "uk",  "us",   "xyz"};

bool IsHost(std::string_view name) {
  const std::vector<std::string> labels = SplitText(name, '.');
  return std::any_of(labels.begin() + 1, labels.end(), [](const std::string& label) {
    return std::ranges::find(kHostEndings, label) != std::end(kHostEndings);
  });
}

std::string FindBareHost(std::string_view small_letters) {
  constexpr std::string_view kCharacters = "abcdefghijklmnopqrstuvwxyz0123456789-.";
  while (!small_letters.empty()) {
    const size_t end = std::min(small_letters.find_first_not_of(kCharacters), small_letters.size());
    std::string_view name = small_letters.substr(0, end);
    name.remove_prefix(std::min(name.find_first_not_of('.'), end));
    while (name.ends_with('.')) name.remove_suffix(1);
    if (!name.empty() && IsHost(name)) return std::string(name);
    small_letters.remove_prefix(std::max<size_t>(end, 1));
  }
  return "";
}

// What takes no room in a text would make an address another one, which looks the same.
std::string WithoutInvisible(std::string_view text) {
  constexpr std::pair<char16_t, char16_t> kInvisible[] = {
      {0x01, 0x08},     {0xAD, 0xAD},     {0x34F, 0x34F},   {0x61C, 0x61C},   {0x180B, 0x180E},
      {0x200B, 0x200F}, {0x202A, 0x202E}, {0x2060, 0x206F}, {0xFE00, 0xFE0F}, {0xFEFF, 0xFEFF}};
  std::u16string wide = LocalToWide(text);
  std::erase_if(wide, [&](char16_t character) {
    return std::ranges::any_of(kInvisible, [=](const auto& range) {
      return character >= range.first && character <= range.second;
    });
  });
  return WideToUtf8(wide);
}

// The host of the address that a text shows, or the address itself when it makes no sense. Empty
// for other texts.
std::string FindHost(std::string_view text) {
  const std::string small_letters = LowerAscii(WithoutInvisible(text));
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
