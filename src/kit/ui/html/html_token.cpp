#include "kit/ui/html/html_token.h"

#include <algorithm>
#include <iterator>

namespace quorli {
namespace {

// Takes the tag that the markup begins with, and answers what stands between its brackets. Nothing
// when the bracket is a character like others.
std::string_view TakeTag(std::string_view* markup) {
  bool is_quoted = false;
  size_t end = 1;
  for (; end < markup->size(); ++end) {
    const char c = (*markup)[end];
    if (c == '"') is_quoted = !is_quoted;
    if (is_quoted) continue;
    if (c == '<') return {};
    if (c == '>') break;
  }
  const std::string_view tag = markup->substr(1, end - 1);
  if (!tag.empty()) markup->remove_prefix(std::min(end + 1, markup->size()));
  return tag;
}

// Takes the entity that the markup begins with, and answers its meaning: nothing when it is
// unknown, and the ampersand itself when that begins no entity, as in an address.
std::string_view TakeEntity(std::string_view* markup) {
  struct Entity {
    std::string_view name;
    std::string_view text;
  };
  constexpr Entity kEntities[] = {
      {"quot", "\""}, {"lt", "<"}, {"gt", ">"}, {"nbsp", " "}, {"amp", "&"}};

  const auto ends_name = [](char c) {
    return !((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
             c == '#');
  };
  const std::string_view rest = markup->substr(1);
  const size_t length = std::ranges::find_if(rest, ends_name) - rest.begin();
  if (length == 0 || length == rest.size() || rest[length] != ';') {
    markup->remove_prefix(1);
    return "&";
  }
  markup->remove_prefix(length + 2);
  const auto known = std::ranges::find(kEntities, rest.substr(0, length), &Entity::name);
  return known == std::end(kEntities) ? std::string_view() : known->text;
}

std::string_view TakeText(std::string_view* markup) {
  const std::string_view text = markup->substr(0, markup->find_first_of("<&\t\r\n", 1));
  markup->remove_prefix(text.size());
  return text;
}

}  // namespace

HTMLToken TakeHTMLToken(std::string_view* markup) {
  const std::string_view from = *markup;
  const char first = from.front();
  HTMLToken token;
  if (first == '\t' || first == '\r' || first == '\n') {
    markup->remove_prefix(1);
  } else if (first == '&') {
    token.text = TakeEntity(markup);
  } else {
    if (first == '<') token.tag = TakeTag(markup);
    if (token.tag.empty()) token.text = TakeText(markup);
  }
  token.source = from.substr(0, from.size() - markup->size());
  return token;
}

}  // namespace quorli
