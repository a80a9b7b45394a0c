#pragma once

#include "platform/window_client.h"

namespace quorli {

// Runs the program in its window until that is closed; answers the exit code. When the program
// already runs, its window comes to the front instead.
int RunProgram(WindowClient& client);

}  // namespace quorli
