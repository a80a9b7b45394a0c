#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "server/market/prices.h"

namespace quorli {

// What the market says about the current trading day, as JSON.

// The first message of a subscription carries the history; the later ones only what is new.
enum class Detail { kSnapshot, kUpdate };
// Returns the body of a message for a destination of the feed, or nothing for an unknown one.
std::optional<std::string> WriteTopic(std::string_view destination, MarketMoment now,
                                      Detail detail);

// Whoever has subscribed a stock's quote also gets its trade totals, at this destination.
inline constexpr char kTotalsDestination[] = "/user/queue/totals";
// Returns nothing for a destination that is no stock's quote.
std::optional<std::string> WriteTotalsOfTopic(std::string_view destination, MarketMoment now);

// Thinned, so that it fits into one page of the client's.
std::string WriteTradeHistory(const Listing& listing, MarketMoment now);
std::string WriteTradeTotals(const Listing& listing, MarketMoment now);

}  // namespace quorli
