#include "app/backend/records/member_markup.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kit/base/text_convert.h"
#include "kit/base/text_direction.h"
#include "kit/base/text_table.h"
#include "kit/ui/html/html_attributes.h"
#include "kit/ui/html/html_token.h"
#include "platform/foreign_text.h"
#include "platform/web_address.h"
#include "texts/classes.h"
#include "texts/quizzes.h"
#include "texts/votes.h"

namespace quorli {
namespace {

// None of them gives a text a colour or a size.
constexpr std::string_view kAllowedTags[] = {"a",   "b",  "br", "center", "em",     "i",
                                             "img", "li", "ol", "p",      "strong", "ul"};

// Places in the program, and what links to them are called.
constexpr std::pair<std::string_view, int32_t> kPlaces[] = {
    {"vote:", Text::GoToVote}, {"quiz:", Text::StartQuiz}, {"sch:", Text::LookAtClass}};

// These stand before the links to votes and quizzes. Other pictures have a line of their own:
// beside a name or a number they would look like what the program shows.
bool IsIcon(std::string_view picture) {
  return picture.starts_with("img/vote") || picture.starts_with("img/exam");
}

// What a link is called when its words don't tell where it leads to. Empty when it leads nowhere.
std::string GetLinkName(std::string_view target) {
  if (const std::string host = GetReadableHost(target); !host.empty()) return host;
  if (target.starts_with('#') || target.starts_with('@')) return std::string(target);
  const auto place = std::ranges::find_if(
      kPlaces, [&](const auto& known) { return target.starts_with(known.first); });
  return place == std::end(kPlaces) ? "" : GetText(place->second);
}

// Whether a text is an address on that host, and nothing else. What stands behind the host without
// a slash could be a sentence that ends with another address.
bool IsAddressOn(std::string_view host, std::string_view text) {
  std::string address = LowerAscii(text) + "/";
  for (const std::string_view scheme : {"https://", "http://"}) {
    if (!address.starts_with(scheme)) continue;
    address.erase(0, scheme.size());
    break;
  }
  std::string_view rest = address;
  while (!rest.empty()) {
    const bool is_latin = rest.front() > ' ' && rest.front() <= '~';
    const size_t length = is_latin ? 1 : MeasureChineseLetter(rest);
    if (length == 0) return false;
    rest.remove_prefix(length);
  }
  return address.starts_with(host) && address.find('/') == host.size();
}

// Whether a character beside an address ends it, seems to go on with it, or leaves that to the next
// one: Chinese words and the signs of a sentence may touch an address, but they could part Latin
// words of one. A dot ends a sentence only where no letter follows.
enum class Beside { kEnds, kLeavesOpen, kDot, kChinese, kGoesOn };
Beside LookBeside(char16_t character) {
  constexpr std::u16string_view kEnds = u" \"<>", kSigns = u"!'(),:;?[]~‘’“”…—";
  constexpr std::pair<char16_t, char16_t> kChinese[] = {
      {0x3000, 0x9FFF}, {0xFF01, 0xFF0F}, {0xFF1A, 0xFF20}};
  if (kEnds.find(character) != kEnds.npos) return Beside::kEnds;
  if (kSigns.find(character) != kSigns.npos) return Beside::kLeavesOpen;
  if (character == '.') return Beside::kDot;
  const bool is_chinese = std::ranges::any_of(kChinese, [=](const auto& range) {
    return character >= range.first && character <= range.second;
  });
  return is_chinese ? Beside::kChinese : Beside::kGoesOn;
}

// No file has one in its name, but an address would. Some Chinese letters are no more than a
// stroke.
bool IsSlash(char16_t character) {
  const char16_t seen = character < 0x80 ? character : ReplaceLookalikes({character})[0];
  return (seen == '/' || seen == '\\' || seen == u'／') &&
         MeasureChineseLetter(WideToLocal({&character, 1})) == 0;
}

class MarkupCopy {
 public:
  explicit MarkupCopy(bool may_turn) : may_turn_(may_turn) {}

  void Add(const HTMLToken& token) {
    if (std::exchange(is_behind_picture_, false) && GetTagName(token.tag) != "br") copy_ += "<br>";
    token.tag.empty() ? AddText(token) : AddTag(token);
  }

  std::string Take() {
    EndLink();
    return std::move(copy_);
  }

 private:
  struct Link {
    std::string_view tag;
    std::string_view target;
    size_t start = 0;       // of its words in the copy
    bool is_apart = false;  // from what stands before them
    std::string text = {};
  };

  void AddText(const HTMLToken& token) {
    for (const char16_t character : LocalToWide(token.text)) {
      const Beside beside = LookBeside(character);
      if (beside == Beside::kEnds) EndRun();
      if (beside == Beside::kGoesOn || (beside == Beside::kChinese && is_behind_dot_)) GoOn();
      is_behind_dot_ = beside == Beside::kDot;
      is_apart_ &= !is_behind_dot_;
    }
    const bool is_bracket = token.source.starts_with('<');
    copy_ += is_bracket ? "&lt;" : "";
    copy_ += WithoutForcedDirections(token.source.substr(is_bracket ? 1 : 0));
    if (link_) link_->text += token.text;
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
    if (name == "br") EndRun();
    if (name == "img") {
      GoOn();
      is_behind_picture_ = !IsIcon(GetTagAttribute(token.tag, "src"));
      if (is_behind_picture_ && !copy_.empty() && !copy_.ends_with("<br>")) copy_ += "<br>";
    }
    copy_ += token.source;
    if (link_) link_->text += '\n';  // more than a text
  }

  void BeginLink(const HTMLToken& token) {
    const bool is_apart = is_apart_;
    GoOn();
    link_ = {token.source, GetTagAttribute(token.tag, "href"), copy_.size(), is_apart};
  }

  // Whether its words may be pressed to get there. A person may have any name.
  bool TellsItsTarget(const Link& link, std::string_view name) const {
    if (link.text == name) return true;
    if (link.target.starts_with('@')) {
      return link.text.starts_with('@') && link.text.find('\n') == link.text.npos;
    }
    const bool turns = may_turn_ && !link.text.empty() && link.text.front() <= '9';
    return IsWebAddress(link.target) && !turns && IsAddressOn(name, link.text);
  }

  // What can be pressed is what a link leads to. Other words stand before it.
  void EndLink() {
    if (!link_) return;
    const Link link = *std::exchange(link_, std::nullopt);
    const std::string name = GetLinkName(link.target);
    std::string words = copy_.substr(link.start);
    if (words.empty() || name.empty()) return;
    copy_.resize(link.start);
    const bool is_page = IsWebAddress(link.target);
    bool is_apart = link.is_apart || !is_page;
    if (!TellsItsTarget(link, name)) {
      copy_ += std::exchange(words, EscapeHtml(name));
      is_apart = copy_.ends_with(' ') || copy_.ends_with("<br>");
    } else if (const size_t host = LowerAscii(words).find(name); is_page && host != words.npos) {
      words.replace(host, name.size(), name);  // an I looks like an l
    }
    copy_.append(is_apart ? "" : " ").append(link.tag).append(words).append("</a>");
    is_apart_ = false;
    if (is_page) address_end_ = copy_.size();
  }

  void EndRun() {
    is_apart_ = true;
    address_end_.reset();
  }

  void GoOn() {
    is_apart_ = false;
    if (address_end_) copy_.insert(*address_end_, " ");
    address_end_.reset();
  }

  const bool may_turn_;  // a number at the beginning of an address may be seen at its end
  std::string copy_;
  std::optional<Link> link_;
  bool is_apart_ = true;  // an address may follow
  bool is_behind_dot_ = false;
  bool is_behind_picture_ = false;
  std::optional<size_t> address_end_;  // of one that nothing but Chinese has followed yet
};

}  // namespace

std::string GetReadableHost(std::string_view address) {
  constexpr std::string_view kPlain = "abcdefghijklmnopqrstuvwxyz0123456789-.:";
  const std::string host = SplitWebAddress(address).host;
  return host.find_first_not_of(kPlain) == host.npos ? host : LowerAscii(UrlEncode(host));
}

// What was apart may make a tag or a character once something between has gone, so the copy is read
// like the original until nothing changes any more.
std::string CleanMarkup(std::string_view markup) {
  constexpr int kMostTimes = 5;
  std::string text(markup);
  for (int i = 0; i < kMostTimes; ++i) {
    if (text.find('<') == text.npos) return WithoutForcedDirections(text);
    MarkupCopy copy(HasRightToLeft(text));
    for (std::string_view rest = text; !rest.empty();) copy.Add(TakeHTMLToken(&rest));
    std::string cleaned = copy.Take();
    if (cleaned == text) return text;
    text = std::move(cleaned);
  }
  return EscapeHtml(text);
}

std::string CleanFileName(std::string_view markup, std::string_view address) {
  constexpr size_t kLongest = 60;  // characters
  std::string text;
  while (!markup.empty()) text += TakeHTMLToken(&markup).text;
  std::u16string wide = LocalToWide(CloseGaps(WithoutForcedDirections(text)));
  wide.erase(wide.begin(), std::ranges::find_if(wide.rbegin(), wide.rend(), IsSlash).base());
  std::string name = WideToLocal(wide.substr(0, kLongest));
  if (wide.size() > kLongest) name += "…";
  const std::string ending = GetExtension(address);
  if (!ending.empty() && !LowerAscii(name).ends_with("." + ending)) name += "." + ending;
  return EscapeHtml(name);
}

std::string_view FindVoteId(std::string_view markup) {
  constexpr std::string_view kScheme = "vote:";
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
