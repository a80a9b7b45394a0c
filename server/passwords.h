#pragma once

#include <string>

namespace quorli {

// Slow on purpose, and different each time: who steals the data learns no password from it.
std::string HashPassword(const std::string& password);
// An empty hash is nobody's password, and takes as long as any other.
bool IsPassword(const std::string& password, const std::string& hash);

// Digits and letters that can be read aloud, with at least one of each.
std::string MakePassword(size_t length);
std::string MakeDigits(size_t length);

}  // namespace quorli
