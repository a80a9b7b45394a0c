#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "app/stock/feed/stock_quote.h"
#include "app/stock/feed/stomp_client.h"
#include "app/stock/feed/subscription.h"

namespace quorli {

// The four kinds of connection to the feed. Each knows how its subscriptions are named and which
// record takes their messages. StockFeeds explains the results of Subscribe.

// All market indices share one connection.
class TarselExponentStompClient final : public TarselStompClient {
 public:
  explicit TarselExponentStompClient(const FeedHost& host)
      : TarselStompClient(host, UIEventId::kIndexFeedLost) {}

  bool Subscribe(const std::string& destination, std::string* id);
  const SubscribedExponent* FindIndex(const std::string& destination) const;
  void ClearRecords() { records_.clear(); }

 private:
  bool PausesBetweenSubscriptions() const override { return false; }
  void OnMessage(std::string_view, std::string_view destination, std::string_view body) override;

  std::map<std::string, SubscribedExponent> records_;
};

// Order books.
class TarselStockStompClient final : public TarselStompClient {
 public:
  using Records = std::map<std::string, std::unique_ptr<FeedSubscription>>;  // by code
  TarselStockStompClient(const FeedHost& host, Records& records)
      : TarselStompClient(host, UIEventId::kOrderBookFeedLost), records_(records) {}

  bool Subscribe(const std::string& code, std::string* id);
  // For a destination that the caller knows. Its record's code is a number made up for it, and is
  // posted at once when the record is there. `renews` drops the record and asks for it again.
  bool SubscribeOrderBook(const std::string& destination, std::string* id, bool renews);

 private:
  void OnMessage(std::string_view id, std::string_view, std::string_view body) override;

  Records& records_;
};

// Quotes.
class CorvaneStockStomp final : public TarselStompClient {
 public:
  using Records = CorvaneStockTable;
  CorvaneStockStomp(const FeedHost& host, Records& records)
      : TarselStompClient(host, UIEventId::kQuoteFeedLost), records_(records) {}

  bool Subscribe(const std::string& code, std::string* id);

 private:
  void OnMessage(std::string_view id, std::string_view destination,
                 std::string_view body) override {
    records_.Dispatch(id, destination, body);
  }

  Records& records_;
};

// Minute bars.
class CorvaneStockMinuteKBarStomp final : public TarselStompClient {
 public:
  using Records = std::map<std::string, CorvaneKBars>;  // by subscription id
  CorvaneStockMinuteKBarStomp(const FeedHost& host, Records& records)
      : TarselStompClient(host, UIEventId::kMinuteKBarFeedLost), records_(records) {}

  static std::string MakeId(int minutes, const std::string& code);
  bool Subscribe(int minutes, const std::string& code, std::string* id);

 private:
  void OnMessage(std::string_view id, std::string_view, std::string_view body) override;

  Records& records_;
};

}  // namespace quorli
