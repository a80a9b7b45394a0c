#pragma once

#include <string>

namespace quorli {

// What others have written, as a single line that isn't long: it can't pass for more than a text
// of theirs, nor push away what stands below it.
std::string MakeLine(const std::string& text, int most_characters = 150);

}  // namespace quorli
