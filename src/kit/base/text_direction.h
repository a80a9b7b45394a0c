#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace quorli {

// Hebrew and Arabic are written from the right to the left, but the numbers and the other words
// between theirs from the left to the right.

// The text without the characters that force others into a direction. Neither script needs them,
// but "\u202Efdp.exe" would read "exe.pdf": they are ignored where texts are drawn, and left out of
// what others send.
//
// Invisible marks go with them unless the text has words of these scripts: beside others they only
// turn numbers around, which would be copied as they were written.
std::string WithoutForcedDirections(std::string_view text);

// A part of a line whose characters all run in one direction.
struct DirectedText {
  size_t start = 0;
  size_t end = 0;
  bool is_right_to_left = false;
};

// The parts of a line as they are seen from the left to the right.
std::vector<DirectedText> GetDisplayOrder(std::string_view line);

}  // namespace quorli
