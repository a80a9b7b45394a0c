#pragma once

#include <functional>
#include <map>
#include <string>

namespace quorli {

class UIManager;

// Screens with something to show, by the names that the viewer knows them by.
using Samples = std::map<std::string, std::function<void(UIManager&)>>;

// Each file of the folder "samples" ends with one:
//
//   const SampleRegistration kSamples({{"settingui", OpenSettings}});
struct SampleRegistration {
  explicit SampleRegistration(std::initializer_list<Samples::value_type> samples);
};

const Samples& GetSamples();

// False when there is none of that name.
bool OpenSample(const std::string& name, UIManager& manager);

}  // namespace quorli
