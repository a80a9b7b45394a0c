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

// Characters that force others into a direction. Neither script needs them, but "\u202Efdp.exe"
// would read "exe.pdf": they are ignored where texts are drawn, and left out of the names of files.
constexpr bool ForcesDirection(char32_t character) {
  return (character >= 0x202A && character <= 0x202E) ||
         (character >= 0x2066 && character <= 0x2069);
}
std::string WithoutForcedDirections(std::string_view text);

// A part of a line whose characters all run in one direction.
struct DirectedText {
  size_t start = 0;
  size_t end = 0;
  bool is_right_to_left = false;

  friend bool operator==(const DirectedText&, const DirectedText&) = default;
};

// The parts of a line as they are seen from the left to the right. The direction is that of its
// paragraph.
std::vector<DirectedText> GetDisplayOrder(std::string_view line, bool is_right_to_left);

// The line with an invisible mark in front when its own first letter would give it another
// direction than its paragraph's.
std::string WithDirection(std::string_view line, bool is_right_to_left);

}  // namespace quorli
