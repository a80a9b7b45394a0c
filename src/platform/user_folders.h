#pragma once

#include <string>
#include <vector>

namespace quorli {

// Folders of this user that nobody else may enter, without a separator at the end. They are made on
// the first call and stay the same for the whole run.

// The program's state, caches and downloads.
const std::string& GetWritablePath();
// In memory, for what the disk doesn't take. Empty when there is none.
const std::string& GetMemoryPath();
// Settings and keys.
const std::string& GetSettingsPath();

// The folders with the computer's settings for all users, the most important one first. They may be
// missing.
std::vector<std::string> GetSharedSettingsPaths();

}  // namespace quorli
