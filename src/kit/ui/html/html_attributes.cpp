/*
 * Reads tag names, attribute and style values, colours and numbers out of markup. The scanning
 * helpers shorten the caller's view as they take from it, so each step goes on where the last one
 * stopped. Attribute and style values come back as views into the given text and are good only as
 * long as it is. Attribute and property names are lowered before they are compared, so callers
 * must ask in small letters.
 */
#include "kit/ui/html/html_attributes.h"

#include <algorithm>
#include <charconv>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

constexpr std::string_view kBlanks = " \t\r\n";

std::string_view SkipBlanks(std::string_view text) {
  // For blank text the search gives npos, which substr would throw on; the text's size gives an
  // empty view instead.
  return text.substr(std::min(text.find_first_not_of(kBlanks), text.size()));
}

std::string_view TakeUntil(std::string_view ends, std::string_view* text) {
  const std::string_view taken = text->substr(0, text->find_first_of(ends));
  text->remove_prefix(taken.size());
  return taken;
}

std::string_view TakeAttributeValue(std::string_view* tag) {
  if (!tag->starts_with('"')) return TakeUntil(kBlanks, tag);
  tag->remove_prefix(1);
  const std::string_view value = TakeUntil("\"", tag);
  // Steps over the closing quote. Without one, the value has run to the end of the tag.
  if (!tag->empty()) tag->remove_prefix(1);
  return value;
}

}  // namespace

std::string GetTagName(std::string_view tag) {
  tag = SkipBlanks(tag);
  return LowerAscii(TakeUntil(kBlanks, &tag));
}

std::string_view GetTagAttribute(std::string_view tag, std::string_view name) {
  while (!tag.empty()) {
    tag = SkipBlanks(tag);
    const std::string_view attribute = TakeUntil(" \t\r\n=", &tag);
    // A word without a value, such as the tag's own name, is passed over: "img src=a" skips "img",
    // then finds "src".
    if (!tag.starts_with('=')) continue;
    tag.remove_prefix(1);
    const std::string_view value = TakeAttributeValue(&tag);
    if (LowerAscii(attribute) == name) return value;
  }
  return {};
}

std::string_view GetStyleValue(std::string_view style, std::string_view name) {
  while (!style.empty()) {
    std::string_view property = SkipBlanks(TakeUntil(";", &style));
    if (!style.empty()) style.remove_prefix(1);
    // What is left of the property begins with its colon, or is empty when it has none. "color:
    // red" leaves ": red", then "red".
    if (LowerAscii(TakeUntil(":", &property)) != name || property.empty()) continue;
    return SkipBlanks(property.substr(1));
  }
  return {};
}

std::optional<Color> ParseHTMLColor(std::string_view text) {
  struct NamedColor {
    std::string_view name;
    uint32_t rgb;
  };
  constexpr NamedColor kColors[] = {{"black", 0x000000}, {"white", 0xFFFFFF}, {"red", 0xFF0000},
                                    {"green", 0x00FF00}, {"blue", 0x0000FF},  {"yellow", 0xFFFF00},
                                    {"pink", 0xFF00FF},  {"gray", 0x808080},  {"purple", 0x400080},
                                    {"cyan", 0x00FFFF},  {"orange", 0xFF8000}};

  uint32_t rgb = 0;
  if (text.size() > 2 && text.starts_with('#')) {
    const std::string_view digits = text.substr(1);
    const auto [end, error] = std::from_chars(digits.begin(), digits.end(), rgb, 16);
    if (error != std::errc() || rgb > 0x7FFFFFFF) return std::nullopt;
  } else {
    const auto known = std::ranges::find(kColors, text, &NamedColor::name);
    if (known == std::end(kColors)) return std::nullopt;
    rgb = known->rgb;
  }
  // "#ff8000" gives 255, 128 and 0, so about 1, 0.5 and 0. Bits above the lower 24 are dropped.
  const auto component = [rgb](int shift) {
    return static_cast<float>(rgb >> shift & 0xFF) / 255.0f;
  };
  return Color{component(16), component(8), component(0), 1};
}

int ParseFontSize(std::string_view text) {
  constexpr int kSteps[] = {8, 10, 12, 16, 20, 24};
  const int number = ParseIntValue(text);
  if (text.find("pt") != text.npos) return number;
  // "16px" is 12 points. A bare "3" is the third step, also 12, but a bare 7 stays 7.
  if (text.find("px") != text.npos) return number * 12 / 16;
  return number >= 1 && number <= 6 ? kSteps[number - 1] : number;
}

int ParseIntValue(std::string_view text) {
  text = SkipBlanks(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  int number = 0;
  const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
  // An overflow leaves the number at 0, so the sign in the text decides which limit it gets.
  if (error == std::errc::result_out_of_range) {
    number = text.starts_with('-') ? -kMaxHTMLNumber : kMaxHTMLNumber;
  }
  return std::clamp(number, -kMaxHTMLNumber, kMaxHTMLNumber);
}

}  // namespace quorli
