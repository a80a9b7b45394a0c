#pragma once

#include <string>

namespace quorli {

class CustomUI;

// Puts the text on the clipboard, and shows a notice that says whether that has worked.
bool CopyText(CustomUI& screen, const std::string& text);

}  // namespace quorli
