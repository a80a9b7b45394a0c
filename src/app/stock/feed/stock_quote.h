#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/stock/feed/subscription.h"
#include "app/stock/market_time.h"

namespace quorli {

// One trade, which the exchange calls a match.
struct MatchRow {
  // Takes "price,volume,total volume,opening price,time,bid,ask[,sequence]". A trade without a time
  // or a price is none.
  static std::optional<MatchRow> Parse(std::string_view text);

  // The volume counts for the side whose price the trade is nearer to, and for none in the middle.
  int32_t GetVolumeAtAsk() const;
  int32_t GetVolumeAtBid() const;
  float GetAmountAtAsk() const { return GetAmount(GetVolumeAtAsk()); }
  float GetAmountAtBid() const { return GetAmount(GetVolumeAtBid()); }
  // The price of so many lots of 1000 shares.
  float GetAmount(int32_t lots) const { return static_cast<float>(lots) * price * 1000; }

  MarketTime time;
  float price = 0;
  int32_t volume = 0;
  int32_t total_volume = 0;
  float open = 0;
  float bid = 0;
  float ask = 0;
  int32_t sequence = 0;  // 0 when the trade has none
};

struct PriceLimits {
  float upper = 0;
  float lower = 0;
  float reference = 0;  // the previous close
};

struct PriceSpan {
  float high = 0;
  float low = 0;
};

// The figures that the stock feed and the quote feed both send.
class QuoteSubscription : public FeedSubscription {
 public:
  bool IsEmpty() const override { return !last_match_; }
  const std::optional<MatchRow>& GetLastMatch() const { return last_match_; }
  const std::optional<PriceLimits>& GetPriceLimits() const { return limits_; }
  const std::optional<PriceSpan>& GetDayHighLow() const { return day_span_; }
  // Until the next message.
  void ForgetQuote() { last_match_.reset(), limits_.reset(), day_span_.reset(); }

 protected:
  // Returns whether the content had a trade.
  bool ApplyQuote(const DocNode& content);

 private:
  std::optional<MatchRow> last_match_;
  std::optional<PriceLimits> limits_;
  std::optional<PriceSpan> day_span_;
};

// A stock on the stock feed, when that sends trades in place of an order book.
class SubscribedStock final : public QuoteSubscription {
 public:
  // Each is "time,price,volume,bid,ask,total volume,sequence".
  const std::vector<std::string>& ticks() const { return ticks_; }
  // The change of the price, and its ratio. Only some feeds send them.
  std::optional<float> GetSpread() const { return spread_; }
  std::optional<float> GetSpreadRatio() const { return spread_ratio_; }

 private:
  void ApplyContent(const DocNode& content) override;
  void AppendTick(std::string_view match);

  std::vector<std::string> ticks_;
  std::optional<float> spread_;
  std::optional<float> spread_ratio_;
};

// The live quote of a stock, and its trades of the day.
class CorvaneStock final : public QuoteSubscription {
 public:
  struct SideCounts {
    int32_t buy = 0;
    int32_t sell = 0;
  };
  struct SideAmounts {
    float buy = 0;
    float sell = 0;
  };

  const std::string& GetExchange() const { return exchange_; }
  // The day's volume by the side that initiated the trades.
  SideCounts GetBuySellCounts() const { return counts_; }
  // What these volumes are worth at the latest price.
  SideAmounts GetBuySellAmounts() const;
  int32_t GetTradeTotal() const { return trade_total_; }
  // Whether the last match was only a trial, before the opening or the close.
  bool is_trial() const { return is_trial_; }
  // Sorted by their sequence; those without one follow in the order of time.
  const std::vector<MatchRow>& GetMatchRows();

  void ApplyTradeTotals(std::string_view json);

  // The history comes in pages. Setting one only stores it; loading adds its trades of the live
  // trading day to the rows, which the first page replaces.
  void RestartMatchHistory() { history_offset_ = 0; }
  void SetMatchHistory(std::string json) { history_page_ = std::move(json); }
  void LoadMatchHistory();
  bool HasWholeHistory() const { return history_offset_ < 0; }

 private:
  void ApplyContent(const DocNode& content) override;
  void AppendMatch(const MatchRow& match);

  std::string exchange_;
  SideCounts counts_;
  int32_t trade_total_ = 0;
  bool is_trial_ = false;
  std::vector<MatchRow> matches_;
  std::string history_page_;
  int history_offset_ = 0;  // -1 after the last page
};

// The quotes by stock code.
class CorvaneStockTable {
 public:
  CorvaneStock& GetOrCreate(std::string_view code) { return stocks_[std::string(code)]; }
  void Clear() { stocks_.clear(); }

  // Applies one message of the quote feed and posts its event.
  void Dispatch(std::string_view subscription_id, std::string_view destination,
                std::string_view body);

 private:
  std::map<std::string, CorvaneStock> stocks_;
};

// Subscription ids are this prefix and a code.
inline constexpr std::string_view kSubscriptionPrefix = "sub-";

}  // namespace quorli
