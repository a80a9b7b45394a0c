#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

// Hebrew and Arabic are written from the right to the left, but the numbers and the other words
// between theirs from the left to the right.

// Whether a paragraph begins at the right, as its first letter says.
bool IsRightToLeft(std::string_view paragraph);
// Whether it has any letter or mark that is, so that numbers may be seen elsewhere than written.
bool HasRightToLeft(std::string_view text);

// Characters that force others into a direction. Neither script needs them, but "\u202Efdp.exe"
// would read "exe.pdf": they are ignored where texts are drawn, and left out of what others send.
constexpr bool ForcesDirection(char32_t character) {
  return (character >= 0x202A && character <= 0x202E) ||
         (character >= 0x2066 && character <= 0x2069);
}
// Invisible marks go with them unless the text has words of these scripts: beside others they only
// turn numbers around, which would be copied as they were written.
std::string WithoutForcedDirections(std::string_view text);

// A part of a line whose characters all run in one direction.
struct DirectedText {
  size_t start = 0;
  size_t end = 0;
  bool is_right_to_left = false;

  friend bool operator==(const DirectedText&, const DirectedText&) = default;
};

// What gives a line its order besides its own words: the direction of its paragraph, and for signs
// and numbers at its ends the words on the lines beside it. An invisible mark stands for such a
// word when its direction isn't the paragraph's.
struct LineContext {
  bool is_right_to_left = false;  // the paragraph
  std::u16string_view mark_before = {};
  std::u16string_view mark_behind = {};
};
// Of the line between two places in a text that begins with the paragraph.
LineContext GetLineContext(std::string_view paragraph, size_t start, size_t end);

// The parts of a line as they are seen from the left to the right.
std::vector<DirectedText> GetDisplayOrder(std::string_view line, const LineContext& context);

// The line with the marks that it needs to be seen in the same order by itself.
std::string WithDirection(std::string_view line, const LineContext& context);

}  // namespace quorli
