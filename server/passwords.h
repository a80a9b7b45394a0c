#pragma once

#include <string>

namespace quorli {

// A slow, salted hash. Each sender has to wait for the one before.
std::string HashPassword(const std::string& password, const std::string& sender);
// An empty hash matches no password, but takes as long to check as any other.
bool VerifyPassword(const std::string& password, const std::string& hash,
                    const std::string& sender);

// Digits and letters that can be read aloud, with at least one of each.
std::string MakePassword(size_t length);
std::string MakeDigits(size_t length);

}  // namespace quorli
