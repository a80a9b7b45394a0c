#include "app/stock/live_quote.h"

namespace quorli {

std::optional<LiveQuote> ReadLiveQuote(const CorvaneStock& stock) {
  if (stock.IsEmpty()) return std::nullopt;
  const MatchRow& match = *stock.GetLastMatch();
  const PriceLimits limits = stock.GetPriceLimits().value_or(PriceLimits());
  const PriceSpan day = stock.GetDayHighLow().value_or(PriceSpan{match.price, match.price});
  return LiveQuote{.time = match.time,
                   .price = match.price,
                   .reference = limits.reference,
                   .open = match.open,
                   .high = day.high,
                   .low = day.low,
                   .limit_up = limits.upper,
                   .limit_down = limits.lower,
                   .volume = match.total_volume,
                   .is_trial = stock.is_trial()};
}

std::optional<LiveQuote> ReadLimits(const CorvaneStock& stock) {
  const std::optional<PriceLimits>& limits = stock.GetPriceLimits();
  if (!limits) return std::nullopt;
  LiveQuote quote;
  quote.reference = limits->reference;
  quote.limit_up = limits->upper;
  quote.limit_down = limits->lower;
  return quote;
}

std::optional<LiveQuote> ReadLiveQuote(const SubscribedExponent& index) {
  if (index.IsEmpty()) return std::nullopt;
  const IndexQuote& latest = *index.GetLatest();
  const SubscribedExponent::DayPrices& day = index.GetOpenHighLowClose();
  return LiveQuote{.time = latest.time,
                   .price = latest.value,
                   .reference = latest.reference > 0 ? latest.reference : day.previous_close,
                   .open = day.open,
                   .high = day.high,
                   .low = day.low,
                   .volume = latest.total_volume};
}

}  // namespace quorli
