/*
 * Routes each subscription to a connection from the pool of its kind and looks up the records that
 * the messages fill. Indices bypass the pools, as they have a single connection. Tick must be
 * called regularly to drive all connections, and DisconnectAll returns everything to the empty
 * state.
 */
#include "app/stock/feed/stock_feeds.h"

#include "platform/service.h"

namespace quorli {

bool StockFeeds::SubscribeQuote(const std::string& code, std::string* id) {
  // The test for an empty code comes first because Choose can open a connection.
  return !code.empty() && quotes_.Choose(code).Subscribe(code, id);
}

bool StockFeeds::SubscribeStock(const std::string& code, std::string* id) {
  return !code.empty() && order_books_.Choose(code).Subscribe(code, id);
}

bool StockFeeds::SubscribeOrderBook(const std::string& destination, std::string* id, bool renews) {
  return !destination.empty() &&
         order_books_.Choose(destination).SubscribeOrderBook(destination, id, renews);
}

bool StockFeeds::SubscribeMinuteKBars(int minutes, const std::string& code, std::string* id) {
  // Must be the key that the client registers, or Choose wouldn't find the connection that already
  // holds these bars.
  const std::string key = CorvaneStockMinuteKBarStomp::MakeId(minutes, code);
  return !code.empty() && minute_bars_.Choose(key).Subscribe(minutes, code, id);
}

const SubscribedFivePrice* StockFeeds::FindFivePrice(const std::string& code) {
  const auto found = order_books_.records().find(code);
  if (found == order_books_.records().end()) return nullptr;
  // Gives null also for a stock whose feed sends trades in place of an order book.
  return dynamic_cast<const SubscribedFivePrice*>(found->second.get());
}

const CorvaneKBars* StockFeeds::FindCorvaneKBars(int minutes, const std::string& code) {
  const auto found =
      minute_bars_.records().find(CorvaneStockMinuteKBarStomp::MakeId(minutes, code));
  return found == minute_bars_.records().end() ? nullptr : &found->second;
}

void StockFeeds::Tick(float seconds) {
  quotes_.Tick(seconds);
  minute_bars_.Tick(seconds);
  indices_.Tick(seconds);
  order_books_.Tick(seconds);
}

void StockFeeds::DisconnectAll() {
  quotes_.Clear();
  minute_bars_.Clear();
  order_books_.Clear();
  indices_.Disconnect();
  indices_.ClearRecords();
  using enum UIEventId;
  // Reported last, so that a subscriber that reacts by subscribing again finds no old connection
  // or record.
  for (const UIEventId lost :
       {kQuoteFeedLost, kMinuteKBarFeedLost, kOrderBookFeedLost, kIndexFeedLost}) {
    PostServiceEvent(lost);
  }
}

}  // namespace quorli
