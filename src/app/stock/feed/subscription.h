#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/stock/market_time.h"

namespace quorli {

class DocNode;

// The latest values of one subscription of the feed. Records belong to the main thread.
class FeedSubscription {
 public:
  virtual ~FeedSubscription() = default;

  // Applies the "content" of a MESSAGE body. What can't be read changes nothing.
  void OnMessage(std::string_view body);
  // Whether no live value has arrived yet.
  virtual bool IsEmpty() const = 0;

 protected:
  virtual void ApplyContent(const DocNode& content) = 0;
  // Unpacks "details", a compressed array of arrays, into comma-separated rows without quotes.
  // Returns nothing for damaged data.
  static std::optional<std::vector<std::string>> DecodeContent(std::string_view details);
};

// One sample of a market index.
struct IndexRow {
  MarketTime time;
  float value = 0;
  int32_t total_volume = 0;
  double trade_value = 0;
};

struct IndexQuote : IndexRow {
  float reference = 0;
};

class SubscribedExponent final : public FeedSubscription {
 public:
  struct DayPrices {
    float open = 0;
    float high = 0;
    float low = 0;
    float previous_close = 0;
  };

  bool IsEmpty() const override { return !latest_; }
  const std::optional<IndexQuote>& GetLatest() const { return latest_; }
  const DayPrices& GetOpenHighLowClose() const { return day_; }
  // The samples of the latest trading day, one for each time.
  const std::vector<IndexRow>& rows() const { return rows_; }

 private:
  void ApplyContent(const DocNode& content) override;
  void ApplyDetails(std::string_view details);
  void AppendRow(const IndexRow& row);

  std::optional<IndexQuote> latest_;
  DayPrices day_;
  std::vector<IndexRow> rows_;
};

struct BookRow {
  float price = 0;
  float volume = 0;

  friend bool operator==(const BookRow&, const BookRow&) = default;
};

// The order book: the best five bids and offers.
class SubscribedFivePrice final : public FeedSubscription {
 public:
  bool IsEmpty() const override { return buy_.empty() && sell_.empty(); }
  const std::vector<BookRow>& GetBuyDepth() const { return buy_; }
  const std::vector<BookRow>& GetSellDepth() const { return sell_; }

 private:
  void ApplyContent(const DocNode& content) override;

  std::vector<BookRow> buy_;
  std::vector<BookRow> sell_;
};

struct KBarRow {
  MarketTime time;
  float open = 0;
  float high = 0;
  float low = 0;
  float close = 0;
  int32_t volume = 0;
};

// The minute bars of one stock and one bar length.
class CorvaneKBars final : public FeedSubscription {
 public:
  bool IsEmpty() const override { return rows_.empty(); }
  // Oldest first. A bar that is sent again has replaced its earlier state.
  const std::vector<KBarRow>& rows() const { return rows_; }

 private:
  void ApplyContent(const DocNode& content) override;

  std::vector<KBarRow> rows_;
};

}  // namespace quorli
