/*
 * Gathers the samples that registration objects add and opens them by name.
 */
#include "tools/viewer/samples.h"

namespace quorli {
namespace {

Samples& Registered() {
  // Made on first use, so registrations can run during static initialisation in any order between
  // files.
  static Samples samples;
  return samples;
}

}  // namespace

SampleRegistration::SampleRegistration(std::initializer_list<Samples::value_type> samples) {
  // Inserting keeps the existing entry when a name is registered twice.
  Registered().insert(samples);
}

const Samples& GetSamples() { return Registered(); }

bool OpenSample(const std::string& name, UIManager& manager) {
  const auto sample = Registered().find(name);
  if (sample == Registered().end()) return false;
  sample->second(manager);
  return true;
}

}  // namespace quorli
