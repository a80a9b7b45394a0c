/*
 * Turns the prices and volumes of a TradingDay into the JSON of the feed, the trade history and
 * the trade totals. A destination goes from WriteTopic to WriteContent, which finds the listing
 * and picks the writer; the result is then escaped into an envelope. Nothing is kept between
 * calls: the day is built again from the listing and the moment. Snapshots and updates differ for
 * bars and indexes, but a quote and an order book are the same in both.
 */
#include "server/market/quotes.h"

#include <algorithm>
#include <cinttypes>
#include <cmath>

#include "kit/base/digest.h"
#include "kit/base/documents/json.h"
#include "kit/base/gzip.h"
#include "kit/base/printf.h"

namespace quorli {
namespace {

// The history keeps trades whose number divides by 8, besides the last of a minute; an index's
// rows keep those that divide by 36.
constexpr int kHistoryStride = 8, kIndexStride = 36;
constexpr std::string_view kQuoteTopic = "/topic/quote.";

// The list's own text tells whether a comma is needed, so it must start empty and get its brackets
// afterwards.
void AppendElement(const std::string& element, std::string* list) {
  *list += (list->empty() ? "" : ",") + element;
}

struct BestPrices {
  double bid;
  double ask;
};

// A trade at the ask leaves the bid one step lower, any other leaves the ask one step higher. The
// step down is looked up just below the price: if steps were 0.10 under 100 and 0.50 from there
// on, an ask of 100 would get the bid 99.90, not 99.50.
BestPrices GetBestPrices(const Listing& listing, const TradingDay& day, int trade) {
  const double price = day.GetPrice(trade);
  if (day.IsAtAsk(trade)) return {price - GetTickSize(listing, price - 0.001), price};
  return {price, price + GetTickSize(listing, price)};
}

// Its volume is that of all trades after `previous`.
std::string FormatTrade(const Listing& listing, const TradingDay& day, MarketMoment moment,
                        int previous) {
  const int64_t total = day.GetTotalVolume(moment.trade);
  const auto [bid, ask] = GetBestPrices(listing, day, moment.trade);
  // With trade 16 and previous 8, the volume is that of trades 9 to 16. Trades count from 0 here
  // and from 1 in the message.
  return Printf("%.2f,%" PRId64 ",%" PRId64 ",%.2f,%s,%.2f,%.2f,%d", day.GetPrice(moment.trade),
                total - day.GetTotalVolume(previous), total, day.candle().open,
                FormatMoment(moment).c_str(), bid, ask, moment.trade + 1);
}

std::string WriteQuote(const Listing& listing, MarketMoment now) {
  const TradingDay day(listing, now.day);
  // Stops at the current trade, since the day's own candle stands for the whole day and would give
  // away a high or low still to come.
  const Candle so_far = day.Summarize(0, now.trade);
  return Printf(R"({"exchange":"LOCAL","bullBearRefPx":"%.2f,%.2f,%.2f","dayHighLow":"%.2f,%.2f",)"
                R"("match":"%s"})",
                day.limit_up(), day.limit_down(), day.reference(), so_far.high, so_far.low,
                FormatTrade(listing, day, now, now.trade - 1).c_str());
}

std::string WriteOrderBook(const Listing& listing, MarketMoment now) {
  const TradingDay day(listing, now.day);
  const Noise orders(listing, "orders");
  // The orders at one price come and go, but don't depend on its rank in the book.
  const auto write_side = [&](double price, int direction) {
    std::string levels;
    for (int rank = 0; rank < 5; ++rank) {
      // Cents times kLastTrade give a price its own stretch of the series, in which the next trade
      // is the next index. So its size changes slowly, whatever rank the price moves to.
      const int64_t index = std::llround(price * 100) * kLastTrade + now.trade;
      // Noise stays within -1 and 1, so the factor lies between 0.2 and 2.2 and a size can't be
      // negative. A volume of 30,000 gives 20 to 220 lots.
      const double size = 1.2 + 0.9 * orders.Smooth(index, 40) + 0.1 * orders.At(-index);
      AppendElement(Printf("%.2f,%.0f", price, listing.volume * size / 300), &levels);
      price += direction * GetTickSize(listing, price + direction * 0.001);
    }
    return levels;
  };
  const auto [bid, ask] = GetBestPrices(listing, day, now.trade);
  return R"({"depthBuy":")" + write_side(bid, -1) + R"(","depthSell":")" + write_side(ask, 1) +
         "\"}";
}

// The minute whose bar has that trade: the next full one. That of the opening has its trades, too.
int GetMinute(int trade) {
  // With an opening at second 32400, that trade would round to minute 540 and is lifted to 541;
  // second 32460 is still 541, and 32461 is 542.
  return std::max((GetTradeSecond(trade) + 59) / 60, GetTradeSecond(0) / 60 + 1);
}

// Appends the bars of one day that end after a trade. A bar is stamped with the time of its end.
void AppendBars(const Listing& listing, int minutes, MarketMoment last, int after,
                std::string* bars) {
  const TradingDay day(listing, last.day);
  const auto get_end = [=](int trade) {
    // Rounds up to a multiple of the bar's length: with 5, minutes 541 to 545 end at 545, and 546
    // at 550.
    return (GetMinute(trade) + minutes - 1) / minutes * minutes;
  };
  for (int first = 0, trade = 0; trade <= last.trade; ++trade) {
    const int end = get_end(trade);
    // A bar is written at its last trade. The last trade of the range closes one too, so a bar in
    // progress is stamped with the end that it will have.
    if (trade < last.trade && get_end(trade + 1) == end) continue;
    if (trade > after) {
      const Candle bar = day.Summarize(first, trade);
      AppendElement(Printf(R"({"date":"%s","hhmm":"%02d%02d","open":%.2f,"high":%.2f,"low":%.2f,)"
                           R"("close":%.2f,"volume":%)" PRId64 "}",
                           FormatDay(last.day).c_str(), end / 60, end % 60, bar.open, bar.high,
                           bar.low, bar.close, bar.volume),
                    bars);
    }
    // Also moves on past a bar that was left out, or the next one would take in its trades.
    first = trade + 1;
  }
}

std::string WriteMinuteBars(const Listing& listing, int minutes, MarketMoment now, Detail detail) {
  const bool is_snapshot = detail == Detail::kSnapshot;
  std::string bars;
  // Longer bars reach further back: 2 days for 1 minute, 6 for 5, 16 for 15, and 30 for the two
  // longest.
  for (int age = is_snapshot ? std::min(1 + minutes, 30) : 0; age > 0; --age) {
    AppendBars(listing, minutes, {now.day - age, kLastTrade}, -1, &bars);
  }
  // An update repeats the bar that has only just ended.
  AppendBars(listing, minutes, now, is_snapshot ? -1 : now.trade - 5, &bars);
  return "[" + bars + "]";
}

std::string WriteIndex(const Listing& listing, MarketMoment now, Detail detail) {
  const TradingDay day(listing, now.day);
  const auto format_figures = [&](int trade) {
    constexpr int64_t kValueOfLot = 55'000;
    const int64_t volume = day.GetTotalVolume(trade);
    return Printf("%.2f,%" PRId64 ",0,%" PRId64, day.GetPrice(trade), volume, volume * kValueOfLot);
  };
  const Candle so_far = day.Summarize(0, now.trade);
  std::string json =
      Printf(R"({"data":"%s,%s,%.2f","open":%.2f,"high":%.2f,"low":%.2f,"previousClose":%.2f)",
             format_figures(now.trade).c_str(), FormatMoment(now).c_str(), day.reference(),
             so_far.open, so_far.high, so_far.low, day.reference());
  if (detail == Detail::kUpdate) return json + "}";
  std::string rows;
  // At trade 100 the rows are 0, 36 and 72; the current trade itself is in `data`.
  for (int trade = 0; trade <= now.trade; trade += kIndexStride) {
    AppendElement("[" + FormatMoment({now.day, trade}) + "," + format_figures(trade) + ",0]",
                  &rows);
  }
  return json + R"(,"details":")" + Base64Encode(GzipCompress("[" + rows + "]")) + "\"}";
}

std::optional<std::string> WriteContent(std::string_view destination, MarketMoment now,
                                        Detail detail) {
  for (const Listing& index : GetListings()) {
    if (index.is_index() && index.topic == destination) return WriteIndex(index, now, detail);
  }
  // Splits "/topic/quote.1234" into the topic with its dot and the code 1234. Without a dot, npos
  // + 1 wraps to 0, so the topic is empty and matches no case below.
  const std::string_view topic = destination.substr(0, destination.find('.') + 1);
  const Listing* const stock = FindListing(destination.substr(topic.size()));
  if (!stock) return std::nullopt;
  if (topic == kQuoteTopic) return WriteQuote(*stock, now);
  if (topic == "/topic/book.") return WriteOrderBook(*stock, now);
  for (const int minutes : {1, 5, 15, 30, 60}) {
    if (topic == Printf("/topic/mk%d.", minutes))
      return WriteMinuteBars(*stock, minutes, now, detail);
  }
  return std::nullopt;
}

}  // namespace

std::optional<std::string> WriteTopic(std::string_view destination, MarketMoment now,
                                      Detail detail) {
  const std::optional<std::string> content = WriteContent(destination, now, detail);
  if (!content) return std::nullopt;
  // The content is JSON inside a JSON string, so the client has to parse twice.
  return R"({"content":")" + JsonEscape(*content) + "\"}";
}

std::optional<std::string> WriteTotalsOfTopic(std::string_view destination, MarketMoment now) {
  if (!destination.starts_with(kQuoteTopic)) return std::nullopt;
  const Listing* const stock = FindListing(destination.substr(kQuoteTopic.size()));
  if (!stock) return std::nullopt;
  return WriteTradeTotals(*stock, now);
}

std::string WriteTradeHistory(const Listing& listing, MarketMoment now) {
  const TradingDay day(listing, now.day);
  std::string trades;
  for (int previous = -1, trade = 0; trade <= now.trade; ++trade) {
    // The last one of a minute has its price, and tells what was traded by then.
    const bool is_last = trade == now.trade || GetMinute(trade) != GetMinute(trade + 1);
    // A skipped trade isn't lost: `previous` stays where it was, so the next entry's volume
    // includes it.
    if (trade % kHistoryStride != 0 && !is_last) continue;
    AppendElement('"' + FormatTrade(listing, day, {now.day, trade}, previous) + '"', &trades);
    previous = trade;
  }
  return R"({"symbol":")" + std::string(listing.code) + R"(","match":[)" + trades + "]}";
}

std::string WriteTradeTotals(const Listing& listing, MarketMoment now) {
  const TradingDay day(listing, now.day);
  int64_t bought = 0;
  for (int trade = 0; trade <= now.trade; ++trade) {
    if (day.IsAtAsk(trade)) bought += day.GetTotalVolume(trade) - day.GetTotalVolume(trade - 1);
  }
  // What wasn't bought at the ask counts as sold, so both sides add up to the total.
  const int64_t total = day.GetTotalVolume(now.trade);
  return Printf(R"({"symbol":"%s","sell":%)" PRId64 R"(,"buy":%)" PRId64 R"(,"total":%)" PRId64 "}",
                std::string(listing.code).c_str(), total - bought, bought, total);
}

}  // namespace quorli
