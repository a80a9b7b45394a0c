#pragma once

namespace quorli {

class HandlerUI;

// Returns whether the system lets the program record. If not, offers to ask it for that.
bool CheckMicrophone(HandlerUI& screen);

}  // namespace quorli
