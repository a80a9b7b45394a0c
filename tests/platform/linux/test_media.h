#pragma once

#include <cstdint>
#include <string>

namespace quorli {

// The content of a WAV file. All its samples are the same, so that its loudness is easily measured.
std::string MakeSound(int milliseconds, int16_t sample = 0);

// Takes the place of the system's sound device, for the rest of the process, and tells what came
// out.
class Ear {
 public:
  Ear();
  int64_t GetHeardMilliseconds() const;
  // The last sample.
  int GetLoudness() const;
};

// Runs a pipeline of GStreamer to its end, to make a file or to look into one. False when it
// fails.
bool RunGStreamer(const std::string& pipeline);

}  // namespace quorli
