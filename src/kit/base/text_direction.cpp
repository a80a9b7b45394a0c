/*
 * Removes characters that force a direction, and splits a line into runs in the order in which
 * they are seen, using ICU's bidirectional algorithm. Both public functions first ask TurnsAround,
 * so plain left-to-right text skips the costlier work. Text is read one character at a time with
 * TakeCharacter, which shortens the view, so a byte position is the difference between the old
 * size and the new.
 */
#include "kit/base/text_direction.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <memory>

namespace quorli {
namespace {

// Takes the next character off the text. A malformed one is negative.
UChar32 TakeCharacter(std::string_view* text) {
  size_t length = 0;
  UChar32 character;
  // Moves `length` past at least one byte even when the sequence is malformed, so loops over the
  // text end. The text mustn't be empty.
  U8_NEXT(text->data(), length, text->size(), character);
  text->remove_prefix(length);
  return character;
}

UCharDirection TakeDirection(std::string_view* text) {
  // A malformed character counts as U+0000, which is neutral and turns nothing around.
  return u_charDirection(std::max(TakeCharacter(text), 0));
}

// Whether anything in a text from the left to the right could stand elsewhere than it comes.
bool TurnsAround(UCharDirection direction) {
  // What is left out, such as right-to-left letters, Arabic numbers and the forcing characters,
  // makes TurnsAround true.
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

// Whether it has any letter or mark from the right to the left.
bool HasRightToLeft(std::string_view text) {
  while (!text.empty()) {
    const UCharDirection direction = TakeDirection(&text);
    if (direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC) return true;
  }
  return false;
}

constexpr bool ForcesDirection(UChar32 character) {
  return (character >= 0x202A && character <= 0x202E) ||
         (character >= 0x2066 && character <= 0x2069);
}

}  // namespace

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
  // Asks `unmarked`, because in `rest` the marks themselves would count as right to left.
  return HasRightToLeft(unmarked) ? rest : unmarked;
}

std::vector<DirectedText> GetDisplayOrder(std::string_view line) {
  if (!TurnsAround(line)) return {{0, line.size(), false}};
  std::u16string units;
  std::vector<size_t> places;  // of each unit in the line
  for (std::string_view rest = line; !rest.empty();) {
    const size_t place = line.size() - rest.size();
    UChar32 character = TakeCharacter(&rest);
    if (character < 0) character = 0xFFFD;
    // Replaced rather than skipped, so that its bytes still belong to a run and the runs cover the
    // whole line.
    if (ForcesDirection(character)) character = 0x200B;  // nothing at all
    if (U_IS_SUPPLEMENTARY(character)) units += U16_LEAD(character);
    units += U_IS_SUPPLEMENTARY(character) ? U16_TRAIL(character) : character;
    // Gives each new unit the byte position of its character; both halves of a pair get the same
    // one.
    places.resize(units.size(), place);
  }
  // One entry more than there are units, so a run that reaches the end finds its end position too.
  places.push_back(line.size());

  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> rules(ubidi_open(), ubidi_close);
  UErrorCode error = U_ZERO_ERROR;
  // The first letter with a direction sets that of the whole line; without one it runs from the
  // left to the right.
  ubidi_setPara(rules.get(), units.data(), static_cast<int32_t>(units.size()), UBIDI_DEFAULT_LTR,
                nullptr, &error);
  std::vector<DirectedText> order(ubidi_countRuns(rules.get(), &error));
  for (size_t i = 0; i < order.size(); ++i) {
    int32_t start = 0;
    int32_t length = 0;
    // Runs come in visual order, but start and length count units in the order of the text. For
    // "ab " and two Hebrew letters of 2 bytes the places are 0, 1, 2, 3, 5, 7, and the parts are 0
    // to 3 and 3 to 7.
    const UBiDiDirection direction =
        ubidi_getVisualRun(rules.get(), static_cast<int32_t>(i), &start, &length);
    order[i] = {places[start], places[start + length], direction == UBIDI_RTL};
  }
  return order;
}

}  // namespace quorli
