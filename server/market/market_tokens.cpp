/*
 * Issues tokens and checks them by signing their end again, with a key drawn at random for each
 * object.
 */
#include "server/market/market_tokens.h"

#include <charconv>
#include <ctime>

#include "kit/base/digest.h"

namespace quorli {

MarketTokens::MarketTokens() : key_(RandomBytes(32)) {}

std::string MarketTokens::Issue() const { return Sign(std::time(nullptr) + 12 * 3600); }

bool MarketTokens::IsValid(std::string_view token) const {
  int64_t end = 0;
  // Stops at the dash, and leaves 0 for text without a number, which counts as expired. The whole
  // token is then compared, so anything added to it fails.
  std::from_chars(token.data(), token.data() + token.size(), end);
  return end > std::time(nullptr) && IsSameSecret(token, Sign(end));
}

std::string MarketTokens::Sign(int64_t end) const {
  return std::to_string(end) + "-" + Sha256Hex(key_ + Sha256Hex(key_ + std::to_string(end)));
}

bool IsSameSecret(std::string_view a, std::string_view b) { return Sha256Hex(a) == Sha256Hex(b); }

}  // namespace quorli
