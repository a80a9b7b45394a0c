#pragma once

#include <optional>
#include <string>
#include <vector>

#include "tools/assets/source_file.h"

namespace quorli {

// What a .tune file says; assets/README.md explains it.
struct Tune {
  enum Instrument { kBell, kHarp, kInstrumentCount };

  int tempo = 90;  // beats a minute, of two steps each
  // For each step the frequency of the note that begins there, or 0.
  std::vector<double> parts[kInstrumentCount];
};

// Nothing after an error.
std::optional<Tune> ReadTune(const std::string& path, SourceErrors& errors);

// Plays it into an MP3 file. The last notes ring on at the start, so that it can loop.
bool RecordTune(const Tune& tune, const std::string& path);

}  // namespace quorli
