#pragma once

#include <string>
#include <string_view>

namespace quorli {

struct Recording {
  std::string wave;  // a WAV file
  int milliseconds = 0;
};

// Plucked strings that play "C4 E4 G4 - C5"; a dash is a rest.
Recording PlayStrings(std::string_view notes);

}  // namespace quorli
