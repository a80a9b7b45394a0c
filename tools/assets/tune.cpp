/*
 * Turns a .tune file into a looping MP3. ReadTune collects the frequencies of both instruments
 * step by step and hands out a Tune only if reading added no error. RecordTune relies on what was
 * checked there, equal parts and a tempo from 20 to 300, and mixes every note as a few fading
 * sines into one ring of samples before writing it.
 */
#include "tools/assets/tune.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/linux/media/mp3_file.h"

namespace quorli {
namespace {

constexpr int kRate = Mp3File::kSampleRate;

// One sine of a note's sound.
struct Overtone {
  double ratio;  // to the note's frequency
  double volume;
  double seconds;  // in which it fades to 1/e
};

// One row for each Instrument, in the order of the enum: bell, then harp.
const std::vector<Overtone> kOvertones[Tune::kInstrumentCount] = {
    {{1, 0.2, 0.7}, {2, 0.03, 0.3}, {4, 0.025, 0.08}},
    {{1, 0.09, 0.6}, {2, 0.04, 0.35}, {3, 0.015, 0.2}},
};

// "A4" is 440 Hz; "Bb2" and "F#5" are notes too.
std::optional<double> ReadNote(std::string_view word) {
  constexpr std::string_view kScale = "C_D_EF_G_A_B";
  if (word.size() < 2 || word[0] < 'A' || word[0] > 'G') return std::nullopt;
  const int accidental = word[1] == '#' ? 1 : word[1] == 'b' ? -1 : 0;
  const std::optional<int> octave = ReadNumber(word.substr(accidental == 0 ? 1 : 2));
  if (!octave || *octave < 1 || *octave > 7) return std::nullopt;
  // The place in kScale is the number of semitones above C. A4 gives 9 + 48 = 57 and so 440 Hz;
  // Bb2 gives 11 - 1 + 24 = 34, or about 116.5 Hz.
  const int semitones = static_cast<int>(kScale.find(word[0])) + accidental + 12 * *octave;
  return 440 * std::pow(2, (semitones - 57) / 12.0);
}

void AddOvertone(const Overtone& overtone, double frequency, size_t start,
                 std::vector<float>& samples) {
  constexpr double kAttackSamples = kRate * 0.004;  // without it each note begins with a click
  const double angle = 2 * std::numbers::pi * frequency * overtone.ratio / kRate;
  const double fade = std::exp(-1 / (overtone.seconds * kRate));
  // A fading sine follows from its last two values.
  const double last_factor = 2 * fade * std::cos(angle);
  double earlier = 0;
  double last = overtone.volume * std::sin(angle);
  // After six times its fading time a sine is down to e^-6, about a 400th of its volume.
  const auto length = static_cast<size_t>(6 * overtone.seconds * kRate);
  for (size_t i = 0; i < length; ++i) {
    const double value = last_factor * last - fade * fade * earlier;
    // What rings past the end goes on at the start, several times round if the tune is short.
    samples[(start + i) % samples.size()] +=
        static_cast<float>(i < kAttackSamples ? value * i / kAttackSamples : value);
    earlier = last;
    last = value;
  }
}

}  // namespace

std::optional<Tune> ReadTune(const std::string& path, SourceErrors& errors) {
  const int errors_before = errors.count();
  Tune tune;
  for (const auto& [place, words] : ReadSourceLines(path, errors)) {
    if (words[0] == "tempo") {
      // Without a number this becomes 0, which the range check refuses.
      tune.tempo = ReadNumber(words.back()).value_or(0);
      if (tune.tempo < 20 || tune.tempo > 300) errors.Add(place, "a tempo is from 20 to 300");
    } else if (words[0] == "bell" || words[0] == "harp") {
      // Further lines of the same instrument continue its part.
      std::vector<double>& part = tune.parts[words[0] == "bell" ? Tune::kBell : Tune::kHarp];
      for (auto word = words.begin() + 1; word != words.end(); ++word) {
        if (*word == "|") continue;
        const std::optional<double> note = *word == "-" ? 0 : ReadNote(*word);
        if (!note) errors.Add(place, "\"" + *word + "\" is no note");
        // A bad note still takes up its step, so that it doesn't cause a false complaint about
        // unequal parts.
        part.push_back(note.value_or(0));
      }
    } else {
      errors.Add(place, "\"" + words[0] + "\" is none of tempo, bell and harp");
    }
  }
  const size_t steps = tune.parts[Tune::kBell].size();
  if (steps == 0 || tune.parts[Tune::kHarp].size() != steps) {
    errors.Add({path, 1}, "bell and harp need the same number of steps");
  }
  return errors.count() == errors_before ? std::optional(tune) : std::nullopt;
}

bool RecordTune(const Tune& tune, const std::string& path) {
  // A step is half a beat: a third of a second at tempo 90, and a tenth at 300, still more than
  // the hundredth that is moved to the front below.
  const size_t step_samples = kRate * 30 / tune.tempo;
  std::vector<float> samples(tune.parts[0].size() * step_samples);
  for (int instrument = 0; instrument < Tune::kInstrumentCount; ++instrument) {
    const std::vector<double>& part = tune.parts[instrument];
    for (size_t step = 0; step < part.size(); ++step) {
      // No note begins here, but earlier ones ring on.
      if (part[step] == 0) continue;
      for (const Overtone& overtone : kOvertones[instrument]) {
        AddOvertone(overtone, part[step], step * step_samples, samples);
      }
    }
  }
  // The file begins just before the first note, where the gap that MP3 leaves is heard least.
  std::rotate(samples.begin(), samples.end() - kRate / 100, samples.end());
  std::vector<int16_t> frames(samples.size() * Mp3File::kChannels);
  for (size_t i = 0; i < frames.size(); ++i) {
    // Each sample goes to all channels. Notes that add up to more than 1 are cut off, as they
    // would overflow the 16 bits.
    frames[i] =
        static_cast<int16_t>(std::clamp(samples[i / Mp3File::kChannels], -1.f, 1.f) * 32767);
  }
  Mp3File file(path);
  file.Write(frames);
  return file.Finish();
}

}  // namespace quorli
