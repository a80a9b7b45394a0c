#include "kit/base/text_direction.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <memory>

namespace quorli {
namespace {

constexpr std::string_view kLeftToRightMark = "\u200E";
constexpr std::string_view kRightToLeftMark = "\u200F";

// Takes the next character off the text. A malformed one is negative.
UChar32 TakeCharacter(std::string_view* text) {
  size_t length = 0;
  UChar32 character;
  U8_NEXT(text->data(), length, text->size(), character);
  text->remove_prefix(length);
  return character;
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
    if (TurnsAround(u_charDirection(std::max(TakeCharacter(&text), 0)))) return true;
  }
  return false;
}

}  // namespace

bool IsRightToLeft(std::string_view paragraph) {
  constexpr size_t kFarEnough = 1000;  // where no letter has come, none will
  paragraph = paragraph.substr(0, std::min(paragraph.find('\n'), kFarEnough));
  while (!paragraph.empty()) {
    const UCharDirection direction = u_charDirection(std::max(TakeCharacter(&paragraph), 0));
    if (direction == U_LEFT_TO_RIGHT) return false;
    if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC) return true;
  }
  return false;
}

std::string WithoutForcedDirections(std::string_view text) {
  std::string rest;
  while (!text.empty()) {
    const std::string_view from = text;
    if (!ForcesDirection(TakeCharacter(&text))) rest += from.substr(0, from.size() - text.size());
  }
  return rest;
}

std::vector<DirectedText> GetDisplayOrder(std::string_view line, bool is_right_to_left) {
  if (line.empty() || (!is_right_to_left && !TurnsAround(line))) return {{0, line.size(), false}};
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

  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> rules(ubidi_open(), ubidi_close);
  UErrorCode error = U_ZERO_ERROR;
  ubidi_setPara(rules.get(), units.data(), static_cast<int32_t>(units.size()),
                is_right_to_left ? 1 : 0, nullptr, &error);
  std::vector<DirectedText> order(ubidi_countRuns(rules.get(), &error));
  for (size_t i = 0; i < order.size(); ++i) {
    int32_t start = 0;
    int32_t length = 0;
    const UBiDiDirection direction =
        ubidi_getVisualRun(rules.get(), static_cast<int32_t>(i), &start, &length);
    order[i] = {places[start], places[start + length], direction == UBIDI_RTL};
  }
  return order;
}

std::string WithDirection(std::string_view line, bool is_right_to_left) {
  std::string directed(line);
  if (IsRightToLeft(line) != is_right_to_left) {
    directed.insert(0, is_right_to_left ? kRightToLeftMark : kLeftToRightMark);
  }
  return directed;
}

}  // namespace quorli
