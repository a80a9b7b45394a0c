#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace quorli {

// The tokens that clients get for the market's secret. A token is its end and a signature, so none
// is stored. It lasts half a day, and no longer than the server runs.
class MarketTokens {
 public:
  MarketTokens();

  std::string Issue() const;
  bool IsValid(std::string_view token) const;

 private:
  std::string Sign(int64_t end) const;

  const std::string key_;
};

// Compares secrets in a time that tells nothing about them.
bool IsSameSecret(std::string_view a, std::string_view b);

}  // namespace quorli
