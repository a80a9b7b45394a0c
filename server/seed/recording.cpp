/*
 * Synthesizes plucked strings and packs them into a WAV file in memory. Each note is added into
 * one shared buffer at its own start and rings on to the end, so notes overlap; the sum is then
 * clamped and written as 16-bit samples behind the header.
 */
#include "server/seed/recording.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "server/seed/section_file.h"

namespace quorli {
namespace {

constexpr int kRate = 16'000;
// Notes start 5120 samples apart, which is 0.32 seconds.
constexpr int kNoteSamples = kRate * 32 / 100;
constexpr int kTailSamples = kRate;

// "A4" is 440 Hz.
double FrequencyOf(std::string_view note) {
  constexpr int kSteps[] = {9, 11, 0, 2, 4, 5, 7};  // of A to G, from C
  // "C4" is 0 + 48 - 57 = -9 semitones from A4, about 261.6 Hz. Only the first and the last
  // character count.
  const int semitones =
      kSteps[std::clamp(note.front() - 'A', 0, 6)] + 12 * (note.back() - '0') - 57;
  return 440 * std::pow(2, semitones / 12.0);
}

// A string is a loop of noise that softens each time it comes round.
void Pluck(double frequency, size_t start, std::vector<float>* samples) {
  // The loop's length sets the pitch: 440 Hz takes 36 samples.
  std::vector<float> loop(static_cast<size_t>(kRate / frequency));
  // A fixed start makes the same notes give the same bytes each time.
  uint32_t noise = 12345;
  for (float& value : loop) {
    noise = noise * 1664525 + 1013904223;
    value = static_cast<float>(noise >> 16) / 32768 - 1;
  }
  for (size_t i = start, at = 0; i < samples->size(); ++i, at = (at + 1) % loop.size()) {
    (*samples)[i] += loop[at] * 0.3f;
    // Slightly less than the mean of two neighbours, so the sound fades as well as softens.
    loop[at] = 0.498f * (loop[at] + loop[(at + 1) % loop.size()]);
  }
}

std::string Number(uint32_t number, int size) {
  std::string bytes;
  // The lowest byte goes first, as WAV requires.
  for (; size > 0; --size, number >>= 8) bytes += static_cast<char>(number);
  return bytes;
}

}  // namespace

Recording PlayStrings(std::string_view notes) {
  const std::vector<std::string> words = SplitWords(notes, ' ');
  // "C4 E4 G4 - C5" takes 5 * 5120 + 16000 = 41600 samples, or 2600 milliseconds; the tail lets
  // the last note fade.
  std::vector<float> samples(words.size() * kNoteSamples + kTailSamples);
  for (size_t i = 0; i < words.size(); ++i) {
    if (words[i] != "-") Pluck(FrequencyOf(words[i]), i * kNoteSamples, &samples);
  }
  std::string data;
  for (const float sample : samples) {
    data += Number(static_cast<int16_t>(std::clamp(sample, -1.0f, 1.0f) * 32767), 2);
  }
  // One channel of 16 bits.
  const std::string format = Number(1, 2) + Number(1, 2) + Number(kRate, 4) + Number(kRate * 2, 4) +
                             Number(2, 2) + Number(16, 2);
  // The first size leaves out its own 8 bytes: 44 of header less 8 are 36.
  return {"RIFF" + Number(36 + data.size(), 4) + "WAVEfmt " + Number(16, 4) + format + "data" +
              Number(data.size(), 4) + data,
          static_cast<int>(samples.size() * 1000 / kRate)};
}

}  // namespace quorli
