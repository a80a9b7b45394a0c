#include "kit/base/text_direction.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <memory>

#include "kit/base/line_breaks.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

constexpr std::u16string_view kLeftToRightMark = u"\u200E";
constexpr std::u16string_view kRightToLeftMark = u"\u200F";
constexpr std::u16string_view kArabicMark = u"\u061C";  // numbers behind Arabic words differ

constexpr size_t kFarEnough = 1000;  // where no letter has come, none will

// Takes the next character off the text. A malformed one is negative.
UChar32 TakeCharacter(std::string_view* text) {
  size_t length = 0;
  UChar32 character;
  U8_NEXT(text->data(), length, text->size(), character);
  text->remove_prefix(length);
  return character;
}

UCharDirection TakeDirection(std::string_view* text) {
  return u_charDirection(std::max(TakeCharacter(text), 0));
}

UCharDirection TakeLastDirection(std::string_view* text) {
  auto length = static_cast<int32_t>(text->size());
  UChar32 character;
  U8_PREV(text->data(), 0, length, character);
  text->remove_suffix(text->size() - length);
  return u_charDirection(std::max(character, 0));
}

// Empty for what isn't a letter.
std::u16string_view MarkLike(UCharDirection direction) {
  switch (direction) {
    case U_LEFT_TO_RIGHT:
      return kLeftToRightMark;
    case U_RIGHT_TO_LEFT:
      return kRightToLeftMark;
    case U_RIGHT_TO_LEFT_ARABIC:
      return kArabicMark;
    default:
      return {};
  }
}

std::u16string_view FindWordBefore(std::string_view text) {
  text.remove_prefix(text.size() - std::min(text.size(), kFarEnough));
  while (!text.empty()) {
    const UCharDirection direction = TakeLastDirection(&text);
    const std::u16string_view mark = MarkLike(direction);
    if (!mark.empty() || direction == U_BLOCK_SEPARATOR) return mark;
  }
  return {};
}

std::u16string_view FindWordBehind(std::string_view text, size_t position) {
  std::string_view rest = text.substr(position, kFarEnough);
  while (!rest.empty()) {
    const UCharDirection direction = TakeDirection(&rest);
    const std::u16string_view mark = MarkLike(direction);
    if (!mark.empty() || direction == U_BLOCK_SEPARATOR) return mark;
    if (direction == U_ARABIC_NUMBER) return kRightToLeftMark;
    // Other numbers go with the words before them.
    if (direction == U_EUROPEAN_NUMBER) return FindWordBefore(text.substr(0, position));
  }
  return {};
}

// Whether anything in a text from the left to the right could stand elsewhere than it comes.
bool TurnsAround(UCharDirection direction) {
  constexpr uint32_t kOthers =
      U_MASK(U_LEFT_TO_RIGHT) | U_MASK(U_EUROPEAN_NUMBER) | U_MASK(U_EUROPEAN_NUMBER_SEPARATOR) |
      U_MASK(U_EUROPEAN_NUMBER_TERMINATOR) | U_MASK(U_COMMON_NUMBER_SEPARATOR) |
      U_MASK(U_WHITE_SPACE_NEUTRAL) | U_MASK(U_OTHER_NEUTRAL) | U_MASK(U_DIR_NON_SPACING_MARK) |
      U_MASK(U_BOUNDARY_NEUTRAL) | U_MASK(U_BLOCK_SEPARATOR) | U_MASK(U_SEGMENT_SEPARATOR);
  return !(U_MASK(direction) & kOthers);
}

bool TurnsAround(std::string_view text) {
  while (!text.empty()) {
    if (TurnsAround(TakeDirection(&text))) return true;
  }
  return false;
}

}  // namespace

bool HasRightToLeft(std::string_view text) {
  while (!text.empty()) {
    const UCharDirection direction = TakeDirection(&text);
    if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC) return true;
  }
  return false;
}

bool IsRightToLeft(std::string_view paragraph) {
  paragraph = paragraph.substr(0, std::min(paragraph.find('\n'), kFarEnough));
  while (!paragraph.empty()) {
    const UCharDirection direction = TakeDirection(&paragraph);
    if (direction == U_LEFT_TO_RIGHT) return false;
    if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC) return true;
  }
  return false;
}

std::string WithoutForcedDirections(std::string_view text) {
  if (!TurnsAround(text)) return std::string(text);
  std::string rest, unmarked;
  while (!text.empty()) {
    const std::string_view from = text;
    const UChar32 character = TakeCharacter(&text);
    if (ForcesDirection(character)) continue;
    const std::string_view part = from.substr(0, from.size() - text.size());
    rest += part;
    const bool is_mark = HasRightToLeft(part) && u_charType(character) == U_FORMAT_CHAR;
    if (!is_mark) unmarked += part;
  }
  return HasRightToLeft(unmarked) ? rest : unmarked;
}

LineContext GetLineContext(std::string_view paragraph, size_t start, size_t end) {
  if (end > start && paragraph[end - 1] == '\n') --end;
  LineContext context{IsRightToLeft(paragraph), FindWordBefore(paragraph.substr(0, start)),
                      FindWordBehind(paragraph, end)};
  const std::u16string_view usual = context.is_right_to_left ? kRightToLeftMark : kLeftToRightMark;
  if (context.mark_before == usual) context.mark_before = {};
  if (context.mark_behind == usual) context.mark_behind = {};
  return context;
}

std::vector<DirectedText> GetDisplayOrder(std::string_view line, const LineContext& context) {
  const bool is_plain =
      !context.is_right_to_left && context.mark_before.empty() && !TurnsAround(line);
  if (line.empty() || is_plain) return {{0, line.size(), false}};
  std::u16string units;
  std::vector<size_t> places;  // of each unit in the line
  for (std::string_view rest = line; !rest.empty();) {
    const size_t place = line.size() - rest.size();
    UChar32 character = TakeCharacter(&rest);
    if (character < 0) character = 0xFFFD;
    if (ForcesDirection(character)) character = 0x200B;  // nothing at all
    if (U_IS_SUPPLEMENTARY(character)) units += U16_LEAD(character);
    units += U_IS_SUPPLEMENTARY(character) ? U16_TRAIL(character) : character;
    places.resize(units.size(), place);
  }
  places.push_back(line.size());
  const size_t words_end = WithoutBlanksBehind(line).size();
  const auto end = std::ranges::lower_bound(places, words_end);
  units.insert(end - places.begin(), context.mark_behind);
  places.insert(end, context.mark_behind.size(), words_end);
  units.insert(0, context.mark_before);
  places.insert(places.begin(), context.mark_before.size(), 0);

  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> rules(ubidi_open(), ubidi_close);
  UErrorCode error = U_ZERO_ERROR;
  ubidi_setPara(rules.get(), units.data(), static_cast<int32_t>(units.size()),
                context.is_right_to_left ? 1 : 0, nullptr, &error);
  std::vector<DirectedText> order;
  const int32_t runs = ubidi_countRuns(rules.get(), &error);
  for (int32_t i = 0; i < runs; ++i) {
    int32_t start = 0;
    int32_t length = 0;
    const UBiDiDirection direction = ubidi_getVisualRun(rules.get(), i, &start, &length);
    const DirectedText part{places[start], places[start + length], direction == UBIDI_RTL};
    if (part.start < part.end) order.push_back(part);  // not only a mark
  }
  return order;
}

std::string WithDirection(std::string_view line, const LineContext& context) {
  const std::string_view words = WithoutBlanksBehind(line);
  std::string directed = WideToLocal(context.mark_before);
  directed += words;
  directed += WideToLocal(context.mark_behind);
  directed += line.substr(words.size());
  if (IsRightToLeft(directed) != context.is_right_to_left) {
    directed.insert(0, WideToLocal(context.is_right_to_left ? kRightToLeftMark : kLeftToRightMark));
  }
  return directed;
}

}  // namespace quorli
