#pragma once

#include <cstdint>
#include <optional>

#include "app/stock/feed/stock_quote.h"

namespace quorli {

// The present state of a stock or an index, as screens show it.
struct LiveQuote {
  bool HasLimits() const { return limit_up > 0 && limit_down > 0; }

  MarketTime time;
  float price = 0;      // 0 before the first trade
  float reference = 0;  // the previous close; 0 while it is unknown
  float open = 0;       // this and the next two are 0 before the opening
  float high = 0;
  float low = 0;
  float limit_up = 0;
  float limit_down = 0;
  int32_t volume = 0;  // of the day so far
  bool is_trial = false;
};

// These return nothing before the first trade.
std::optional<LiveQuote> ReadLiveQuote(const CorvaneStock& stock);
std::optional<LiveQuote> ReadLiveQuote(const SubscribedExponent& index);
// What is known of a stock that hasn't been traded: its limits and the previous close.
std::optional<LiveQuote> ReadLimits(const CorvaneStock& stock);

}  // namespace quorli
