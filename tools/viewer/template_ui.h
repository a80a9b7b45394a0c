#pragma once

#include <string>

namespace quorli {

class UIManager;

// Plays one template of the fishing game or the effects in the middle of the window, at the size
// that its screen gives it. False when there is none of that name.
bool OpenTemplate(const std::string& name, UIManager& manager);

}  // namespace quorli
