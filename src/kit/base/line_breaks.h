#pragma once

#include <functional>
#include <string_view>

namespace quorli {

// Whether a line may end between two pieces of a text.
bool MayBreakBetween(std::string_view before, std::string_view after);

// Where the last piece that must stay together begins.
size_t LastBreak(std::string_view text);

std::string_view WithoutBlanksBehind(std::string_view text);

enum class BreakAt { kWords, kCharacters };

// Bytes at the start of the text that fit on a line of that width, together with the blanks behind
// them, which need no room. 0 when not even the first word fits; one character always does.
//
// The font's em guides the search, so that only a few beginnings are measured.
size_t FitText(std::string_view text, int width, BreakAt where, int em,
               const std::function<int(std::string_view)>& measure);

// The same for a line of its own, where a word that is too wide is cut.
size_t FitLine(std::string_view text, int width,
               const std::function<int(std::string_view)>& measure);

}  // namespace quorli
