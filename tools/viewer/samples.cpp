#include "tools/viewer/samples.h"

namespace quorli {

bool OpenSample(const std::string& name, UIManager& manager) {
  for (const auto& get_samples :
       {GetAccountSamples, GetChatSamples, GetCoreSamples, GetDialogSamples, GetPayeeSamples,
        GetPickerSamples, GetProfileSamples, GetRoomSamples}) {
    const Samples samples = get_samples();
    const auto sample = samples.find(name);
    if (sample == samples.end()) continue;
    sample->second(manager);
    return true;
  }
  return false;
}

}  // namespace quorli
