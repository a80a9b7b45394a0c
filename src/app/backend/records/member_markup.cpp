#include "app/backend/records/member_markup.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kit/base/text_convert.h"
#include "kit/ui/html/html_attributes.h"
#include "kit/ui/html/html_token.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

// None of them gives a text a colour or a size.
constexpr std::string_view kAllowedTags[] = {"a",   "b",  "br", "center", "em",     "i",
                                             "img", "li", "ol", "p",      "strong", "ul"};

// Whether a text is an address on that host, and nothing else.
bool IsAddressOn(std::string_view host, std::string_view text) {
  std::string address = LowerAscii(text) + "/";
  for (const std::string_view scheme : {"https://", "http://"}) {
    if (address.starts_with(scheme)) address.erase(0, scheme.size());
  }
  return address.starts_with(host) && address.find_first_of("/?#") == host.size() &&
         std::ranges::all_of(address, [](char c) { return c > ' ' && c <= '~'; });
}

class MarkupCopy {
 public:
  void Add(const HTMLToken& token) { token.tag.empty() ? AddText(token) : AddTag(token); }

  std::string Take() {
    EndLink();
    return std::move(copy_);
  }

 private:
  struct Link {
    std::string_view tag;
    std::string host = {};  // empty when it leads to a place in the program
    size_t start = 0;       // of its words in the copy
    std::string text = {};
  };

  void AddText(const HTMLToken& token) {
    if (!token.text.empty() && !token.text.starts_with(' ')) LeaveAddress();
    const bool is_bracket = token.source.starts_with('<');
    copy_.append(is_bracket ? "&lt;" : "").append(token.source.substr(is_bracket ? 1 : 0));
    if (link_) link_->text += token.text;
    if (!token.text.empty()) touches_address_ = false;
  }

  void AddTag(const HTMLToken& token) {
    const bool is_end = token.tag.starts_with('/');
    const std::string name = GetTagName(token.tag.substr(is_end ? 1 : 0));
    if (!token.IsWholeTag() || std::ranges::find(kAllowedTags, name) == std::end(kAllowedTags)) {
      return;
    }
    if (name == "a") {
      EndLink();
      if (!is_end) BeginLink(token);
      return;
    }
    if (name == "br") touches_address_ = false;
    if (name == "img") LeaveAddress();
    copy_ += token.source;
    if (link_) link_->text += '\n';  // more than a text
  }

  void BeginLink(const HTMLToken& token) {
    LeaveAddress();
    link_ = {token.source, GetReadableHost(GetTagAttribute(token.tag, "href")), copy_.size()};
  }

  // A web page is opened by its address alone. Other words stand before it, and can't be pressed.
  void EndLink() {
    if (!link_) return;
    const Link link = *std::exchange(link_, std::nullopt);
    std::string words = copy_.substr(link.start);
    if (words.empty()) return;
    copy_.resize(link.start);
    if (!link.host.empty()) {
      if (!IsAddressOn(link.host, link.text)) copy_ += std::exchange(words, link.host);
      const bool is_apart = copy_.empty() || copy_.ends_with(' ') || copy_.ends_with("<br>");
      if (!is_apart) copy_ += ' ';
      touches_address_ = true;
    }
    copy_.append(link.tag).append(words).append("</a>");
  }

  // What touches an address would seem to be a part of it.
  void LeaveAddress() {
    if (std::exchange(touches_address_, false)) copy_ += ' ';
  }

  std::string copy_;
  std::optional<Link> link_;
  bool touches_address_ = false;  // what comes next
};

}  // namespace

std::string GetReadableHost(std::string_view address) {
  constexpr std::string_view kPlain = "abcdefghijklmnopqrstuvwxyz0123456789-.:";
  const std::string host = SplitWebAddress(address).host;
  return host.find_first_not_of(kPlain) == host.npos ? host : LowerAscii(UrlEncode(host));
}

std::string CleanMarkup(std::string_view markup) {
  if (markup.find('<') == markup.npos) return std::string(markup);
  MarkupCopy copy;
  while (!markup.empty()) copy.Add(TakeHTMLToken(&markup));
  return copy.Take();
}

}  // namespace quorli
