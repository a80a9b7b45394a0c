#pragma once

#include <string>

namespace quorli {

class UIManager;

// Opens a screen with its code, and with something in it to look at. Samples have the names of
// their layouts. False when there is none of that name.
bool OpenSample(const std::string& name, UIManager& manager);

}  // namespace quorli
