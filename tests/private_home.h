#pragma once

#include <cstdlib>

#include "tests/temporary_folder.h"

namespace quorli {

// Gives the test a home of its own, so that it neither reads the user's settings nor leaves files
// there. Before anything asks for a folder, since the program chooses its folders once.
inline void UsePrivateHome() {
  static const TemporaryFolder home;
  setenv("HOME", home.path().c_str(), 1);
  for (const char* variable : {"TEMP", "XDG_CONFIG_HOME", "XDG_STATE_HOME", "XDG_RUNTIME_DIR"}) {
    unsetenv(variable);
  }
  setenv("XDG_CONFIG_DIRS", home.path().c_str(), 1);
}

}  // namespace quorli
