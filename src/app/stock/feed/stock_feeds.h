#pragma once

#include <algorithm>
#include <list>
#include <string>

#include "app/stock/feed/feed_clients.h"

namespace quorli {

// The connections of one kind, with their records. A connection carries a limited number of
// subscriptions; another one is opened when all are full.
template <typename Client>
class FeedPool {
 public:
  static constexpr size_t kMaxSubscriptions = 30;

  explicit FeedPool(const FeedHost& host) : host_(host) {}

  // Returns the client that holds the subscription, or null.
  Client* Find(const std::string& key) {
    return FindIf([&](const Client& client) { return client.HasKey(key); });
  }
  // Returns what Find does, or else a client with room for the subscription.
  Client& Choose(const std::string& key) {
    Client* client = Find(key);
    if (!client) client = FindIf([](const Client& c) { return c.key_count() < kMaxSubscriptions; });
    return client ? *client : clients_.emplace_back(host_, records_);
  }
  // Returns the client itself if it is one of this pool's, or null.
  Client* FindClient(const Client* wanted) {
    return FindIf([=](const Client& client) { return &client == wanted; });
  }
  void Unsubscribe(const std::string& key) {
    for (Client& client : clients_) client.Unsubscribe(key);
  }
  void Tick(float seconds) {
    for (Client& client : clients_) client.Tick(seconds);
  }
  void Clear() {
    clients_.clear();
    records_ = typename Client::Records();
  }

  size_t size() const { return clients_.size(); }
  Client::Records& records() { return records_; }

 private:
  Client* FindIf(auto test) {
    const auto found = std::ranges::find_if(clients_, test);
    return found == clients_.end() ? nullptr : &*found;
  }

  const FeedHost& host_;
  Client::Records records_;
  std::list<Client> clients_;
};

// Live quotes, order books, minute bars and indices.
//
// A subscriber keeps an id for each subscription and calls Subscribe... every frame while that is
// empty: the call connects if need be, and sets the id once the subscription is sent or in place.
// It returns true when the record can be read at once; otherwise an event follows with the first
// message. When a feed reports that it is lost, the subscriber empties its id.
class StockFeeds {
 public:
  explicit StockFeeds(FeedHost host) : host_(std::move(host)) {}

  bool SubscribeQuote(const std::string& code, std::string* id);
  bool SubscribeStock(const std::string& code, std::string* id);
  bool SubscribeOrderBook(const std::string& destination, std::string* id, bool renews = false);
  bool SubscribeMinuteKBars(int minutes, const std::string& code, std::string* id);
  bool SubscribeIndex(const std::string& destination, std::string* id) {
    return indices_.Subscribe(destination, id);
  }

  // Records last until DisconnectAll. The Find functions return null before the first message.
  CorvaneStock& GetQuote(const std::string& code) { return quotes_.records().GetOrCreate(code); }
  const SubscribedFivePrice* FindFivePrice(const std::string& code);
  const CorvaneKBars* FindCorvaneKBars(int minutes, const std::string& code);
  const SubscribedExponent* FindIndex(const std::string& destination) const {
    return indices_.FindIndex(destination);
  }

  // Whether several attempts in a row to hear of a stock or an index have failed.
  bool IsQuoteFailing(const std::string& code) { return quotes_.Choose(code).KeepsFailing(); }
  bool IsIndexFailing() const { return indices_.KeepsFailing(); }

  FeedPool<CorvaneStockStomp>& quotes() { return quotes_; }
  FeedPool<TarselStockStompClient>& order_books() { return order_books_; }
  FeedPool<CorvaneStockMinuteKBarStomp>& minute_bars() { return minute_bars_; }

  void Tick(float seconds);
  // Drops all connections and records, and reports each feed as lost.
  void DisconnectAll();

 private:
  const FeedHost host_;
  FeedPool<CorvaneStockStomp> quotes_{host_};
  FeedPool<CorvaneStockMinuteKBarStomp> minute_bars_{host_};
  TarselExponentStompClient indices_{host_};
  FeedPool<TarselStockStompClient> order_books_{host_};
};

}  // namespace quorli
