#include "app/stock/market_time.h"

#include <algorithm>

namespace quorli {
namespace {

bool StartsWithDigits(std::string_view text, size_t count) {
  return text.size() >= count && std::all_of(text.begin(), text.begin() + count,
                                             [](char c) { return c >= '0' && c <= '9'; });
}

int ReadDigits(std::string_view text, size_t position, size_t count) {
  int number = 0;
  for (const char digit : text.substr(position, count)) number = number * 10 + digit - '0';
  return number;
}

}  // namespace

std::optional<MarketDate> MarketDate::Parse(std::string_view digits) {
  if (!StartsWithDigits(digits, 8)) return std::nullopt;
  return MarketDate{ReadDigits(digits, 0, 4), ReadDigits(digits, 4, 2), ReadDigits(digits, 6, 2)};
}

std::optional<MarketTime> MarketTime::Parse(std::string_view digits) {
  if (!StartsWithDigits(digits, 12)) return std::nullopt;
  const int minutes = ReadDigits(digits, 8, 2) * 60 + ReadDigits(digits, 10, 2);
  const int seconds = StartsWithDigits(digits, 14) ? ReadDigits(digits, 12, 2) : 0;
  return MarketTime{*MarketDate::Parse(digits), minutes * 60 + seconds};
}

}  // namespace quorli
