#pragma once

#include <string>

namespace quorli {

class CustomUI;

// Puts the text on the clipboard. Returns whether that has worked, and shows a notice that says so.
bool CopyText(CustomUI& screen, const std::string& text);

}  // namespace quorli
