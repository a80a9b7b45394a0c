#pragma once

namespace quorli {

class KW_Project;

// Enlarges the texts of screens that are opened from now on, if their UsesFontScale says so. The
// desktop leaves it at 1.
void AppSetFontScale(float factor);
// Fields and check boxes keep their fonts, since they have no room to grow.
void ApplyFontScale(KW_Project& project);

}  // namespace quorli
