#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace quorli {

// Secrets in files: only this user on this computer can read them again. The key lies beside the
// settings. Main thread.

// What is protected begins with "gcm1:". Empty when there is no key and none can be made.
std::string ProtectText(std::string_view text);
// Nothing when it was protected with another key, was changed, or was never protected.
std::optional<std::string> UnprotectText(std::string_view text);

}  // namespace quorli
