#pragma once

#include <optional>

#include "app/stock/live_quote.h"
#include "app/stock/stock_preset.h"

namespace quorli {

// Keeps the feeds of one stock or index subscribed while a screen shows it, and fetches the day's
// trades: at first, after a lost connection, and on a new trading day.
class QuoteWatch {
 public:
  void SetSecurity(Security security);
  const Security& security() const { return security_; }

  // Every frame.
  void Update(float seconds);
  void OnMatchHistoryStored(const std::string& code);

 private:
  void FetchTradesAgain();

  Security security_;
  std::optional<MarketDate> trading_day_;
  bool needs_trades_ = true;
  float seconds_to_next_try_ = 0;
};

// Whether there are no live quotes, so that what is known is old.
bool HasLostQuotes(const Security& security);
// Returns nothing before the first quote.
std::optional<LiveQuote> FindLiveQuote(const Security& security);

}  // namespace quorli
