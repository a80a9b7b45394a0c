#pragma once

namespace quorli {

// Loads a library that the program uses but doesn't name, so that it starts without it. Its
// functions are found when they are first called. Nothing may refer to its variables, or keep the
// address of a function. False when it isn't there, which is in the log.
bool LoadLateLibrary(const char* file);

}  // namespace quorli
