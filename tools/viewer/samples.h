#pragma once

#include <functional>
#include <map>
#include <string>

namespace quorli {

class UIManager;

// Screens with something to show, by the names that the viewer knows them by.
using Samples = std::map<std::string, std::function<void(UIManager&)>>;

// One function for each area, in a file of its name.
Samples GetAccountSamples();
Samples GetChatSamples();
Samples GetCoreSamples();
Samples GetDialogSamples();
Samples GetPayeeSamples();
Samples GetPickerSamples();
Samples GetProfileSamples();
Samples GetRoomSamples();

// False when there is none of that name.
bool OpenSample(const std::string& name, UIManager& manager);

}  // namespace quorli
