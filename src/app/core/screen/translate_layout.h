#pragma once

#include <string>

namespace quorli {

class KW_Project;

// For readers of other languages: puts the texts of the table "keystring.txt" in place of those in
// the layout.
void TranslateLayout(KW_Project& project, const std::string& layout_file);

}  // namespace quorli
