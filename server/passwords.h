#pragma once

#include <string>

namespace quorli {

// A slow, salted hash.
std::string HashPassword(const std::string& password);
// An empty hash matches no password, but takes as long to check as any other.
bool VerifyPassword(const std::string& password, const std::string& hash);

// Digits and letters that can be read aloud, with at least one of each.
std::string MakePassword(size_t length);
std::string MakeDigits(size_t length);

}  // namespace quorli
