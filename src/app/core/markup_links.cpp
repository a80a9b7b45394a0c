#include "app/core/markup_links.h"

#include <algorithm>
#include <cctype>
#include <map>

#include "app/stock/stock_preset.h"
#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"
#include "kit/ui/html/html_document.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

constexpr auto kNowhere = std::string_view::npos;
constexpr std::string_view kAddressStarts[] = {"http://", "https://", "www."};
constexpr size_t kLongestCode = 12;              // of a stock, with "#"
constexpr size_t kShortest = std::size("www.");  // with one more letter

// A part of the text. What is a link already is never changed again.
struct Piece {
  std::string markup;
  bool is_link = false;
};

bool IsAlphanumeric(char c) { return std::isalnum(static_cast<unsigned char>(c)); }

// Bytes of the Chinese, Japanese or Korean letter at the start of a text, else 0.
size_t MeasureChineseLetter(std::string_view text) {
  constexpr std::pair<std::string_view, std::string_view> kLetters[] = {
      {"ぁ", "ㄯ"}, {"㐀", "鿿"}, {"가", "힣"}};
  const std::string_view letter = text.substr(0, 3);
  const bool is_one = std::ranges::any_of(
      kLetters, [=](const auto& range) { return letter >= range.first && letter <= range.second; });
  return is_one ? letter.size() : 0;
}

// How long the address is at the start of a text. People write on behind it without a blank, so it
// ends before the signs that end a sentence, and before a bracket that was opened in front of it.
// Chinese belongs to it where a name in its path begins with it, as in "/食譜", but not behind
// Latin letters, as in "/b看這個".
size_t MeasureAddress(std::string_view text) {
  constexpr std::string_view kSigns = "!#$%&()*+,-./:;=?@[]_~", kEndOfSentence = ".,:;!?~*([";
  bool is_in_path = false, has_chinese = false;
  int open_brackets = 0;
  size_t end = 0;
  while (end < text.size()) {
    const char c = text[end], before = end > 0 ? text[end - 1] : ' ';
    if (const size_t length = MeasureChineseLetter(text.substr(end)); length > 0) {
      has_chinese |= is_in_path && std::string_view("/=-_").find(before) != kNowhere;
      if (!has_chinese) break;
      end += length;
      continue;
    }
    if (!IsAlphanumeric(c) && kSigns.find(c) == kNowhere) break;
    if (c == '(' || c == '[') ++open_brackets;
    if ((c == ')' || c == ']') && --open_brackets < 0) break;
    is_in_path |= c == '/' && IsAlphanumeric(before);
    ++end;
  }
  return text.substr(0, end).find_last_not_of(kEndOfSentence) + 1;
}

// As servers want it.
std::string EncodeChinese(std::string_view address) {
  std::string encoded;
  for (const char& c : address) encoded += c & 0x80 ? UrlEncode({&c, 1}) : std::string(1, c);
  return encoded;
}

std::string MakeLink(std::string_view target, std::string_view text) {
  return "<a href=\"" + std::string(target) + "\">" + std::string(text) + "</a>";
}

// Where the next address may begin. A text may have as many beginnings as letters, so what can't be
// one isn't looked at any further.
size_t FindAddress(std::string_view small_letters, size_t from) {
  for (size_t i = from; (i = small_letters.find_first_of("hw#", i)) != kNowhere; ++i) {
    const std::string_view rest = small_letters.substr(i);
    const bool begins_word = i == 0 || !IsAlphanumeric(small_letters[i - 1]);
    const auto is_start = [&](std::string_view start) { return rest.starts_with(start); };
    if (rest[0] == '#' ? rest.size() > 1 && IsAlphanumeric(rest[1])
                       : begins_word && std::ranges::any_of(kAddressStarts, is_start)) {
      return i;
    }
  }
  return kNowhere;
}

std::vector<Piece> LinkAddresses(std::string_view text) {
  const std::string small_letters = LowerAscii(text);
  std::vector<Piece> pieces;
  size_t done = 0;
  size_t start = FindAddress(small_letters, 0);
  while (start != kNowhere) {
    const bool is_stock = text[start] == '#';
    const std::string_view rest = text.substr(start, is_stock ? kLongestCode : kNowhere);
    const std::string address(rest.substr(0, MeasureAddress(rest)));
    const std::string target =
        (small_letters[start] == 'w' ? "https://" : "") + EncodeChinese(address);
    const bool is_link = is_stock ? GetStockName(NormalizeStockCode(address.substr(1))).has_value()
                                  : address.size() >= kShortest && IsWebAddress(target);
    if (!is_link) {
      start = FindAddress(small_letters, start + 1);
      continue;
    }
    pieces.push_back({EscapeHtml(text.substr(done, start - done))});
    pieces.push_back({MakeLink(target, EscapeHtml(address)), true});
    done = start + address.size();
    start = FindAddress(small_letters, done);
  }
  pieces.push_back({EscapeHtml(text.substr(done))});
  return pieces;
}

// "@Ann" isn't meant in "@Anna".
size_t FindWholeName(std::string_view text, std::string_view name) {
  size_t found = text.find(name);
  while (found != kNowhere) {
    const size_t end = found + name.size();
    const bool goes_on =
        end < text.size() && IsAlphanumeric(text[end]) && IsAlphanumeric(name.back());
    if (!goes_on) return found;
    found = text.find(name, end);
  }
  return kNowhere;
}

// Whether the person is mentioned anywhere.
bool LinkMention(const Mention& mention, std::vector<Piece>& pieces) {
  const std::string name = "@" + EscapeHtml(mention.name);
  std::vector<Piece> result;
  for (Piece& piece : pieces) {
    size_t found = piece.is_link ? kNowhere : FindWholeName(piece.markup, name);
    while (found != kNowhere) {
      result.push_back({piece.markup.substr(0, found)});
      result.push_back({MakeLink("@" + mention.uid, name), true});
      piece.markup.erase(0, found + name.size());
      found = FindWholeName(piece.markup, name);
    }
    result.push_back(std::move(piece));
  }
  const bool is_mentioned = result.size() > pieces.size();
  pieces = std::move(result);
  return is_mentioned;
}

// The longest names first, since one may begin with another.
std::vector<std::string> LinkMentions(std::span<const Mention> mentions,
                                      std::vector<Piece>& pieces) {
  std::vector<Mention> sorted(mentions.begin(), mentions.end());
  std::ranges::stable_sort(sorted, std::greater(), [](const Mention& m) { return m.name.size(); });
  std::vector<std::string> tagged;
  for (const Mention& mention : sorted) {
    if (!mention.name.empty() && LinkMention(mention, pieces)) tagged.push_back(mention.uid);
  }
  return tagged;
}

}  // namespace

std::string MarkupLinks(std::string_view text, std::span<const Mention> mentions,
                        std::vector<std::string>* tagged) {
  std::vector<Piece> pieces = LinkAddresses(text);
  std::vector<std::string> uids = LinkMentions(mentions, pieces);
  if (tagged) *tagged = std::move(uids);
  std::string markup;
  for (const Piece& piece : pieces) markup += piece.markup;
  return markup;
}

std::string StripMarkup(std::string_view markup) {
  HTMLDocument text;
  text.SetText(markup, KW_Font());
  return JoinText(text.GetTextLines(), '\n');
}

std::string MarkupEdited(std::string_view text, std::string_view markup) {
  if (text == StripMarkup(markup)) return std::string(markup);
  constexpr std::string_view kLineBreak = "<br>";
  std::map<std::string, std::string_view> known_lines;
  for (size_t start = 0; start <= markup.size();) {
    const size_t end = std::min(markup.find(kLineBreak, start), markup.size());
    const std::string_view line = markup.substr(start, end - start);
    known_lines[std::string(TrimBlanks(StripMarkup(line)))] = line;
    start = end + kLineBreak.size();
  }
  StringList lines;
  lines.SetText(TrimBlanks(text), StringList::LineEnds::kDrop);
  std::string edited;
  for (const std::string& line : lines) {
    if (&line != &lines[0]) edited += kLineBreak;
    const auto known = known_lines.find(std::string(TrimBlanks(line)));
    edited += known == known_lines.end() ? MarkupLinks(line) : std::string(known->second);
  }
  return edited;
}

}  // namespace quorli
