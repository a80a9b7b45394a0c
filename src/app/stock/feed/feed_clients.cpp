/*
 * Names the subscriptions of each kind of feed connection and files the messages that arrive for
 * them. Each Subscribe hands the base client a key, an id and a destination. OnMessage later finds
 * the record by that id or destination, updates it and posts an event that tells subscribers what
 * to read. Order books, quotes and minute bars go to records that the client only refers to, while
 * indices are stored in the client itself.
 */
#include "app/stock/feed/feed_clients.h"

#include "app/stock/figures.h"
#include "kit/base/string_list.h"
#include "platform/service.h"

namespace quorli {
namespace {

std::string MakeSubscriptionId(const std::string& code) {
  return std::string(kSubscriptionPrefix) + code;
}

}  // namespace

bool TarselExponentStompClient::Subscribe(const std::string& destination, std::string* id) {
  if (destination.empty()) return false;
  // The number follows the first dot, so a destination ending in ".7" gets the id "sub-7". Without
  // a dot, find returns npos, and adding 1 wraps to 0, so the whole text is read.
  const int number = ReadFigure<int>(destination.substr(destination.find('.') + 1));
  const Request request{destination, MakeSubscriptionId(std::to_string(number)), destination};
  const SubscribedExponent* const record = FindIndex(destination);
  // The base call stands first so that the subscription is made even while there is no record to
  // read.
  return TarselStompClient::Subscribe(request, id) && record && !record->IsEmpty();
}

const SubscribedExponent* TarselExponentStompClient::FindIndex(
    const std::string& destination) const {
  const auto found = records_.find(destination);
  return found == records_.end() ? nullptr : &found->second;
}

void TarselExponentStompClient::OnMessage(std::string_view, std::string_view destination,
                                          std::string_view body) {
  // Records go by destination here, since FindIndex and the event use that and not the numbered
  // id.
  records_[std::string(destination)].OnMessage(body);
  PostServiceEvent(UIEventId::kIndexUpdated, 0, std::string(destination));
}

bool TarselStockStompClient::Subscribe(const std::string& code, std::string* id) {
  const Request request{code, MakeSubscriptionId(code), "/topic/book." + code};
  return TarselStompClient::Subscribe(request, id) && records_.contains(code);
}

bool TarselStockStompClient::SubscribeOrderBook(const std::string& destination, std::string* id,
                                                bool renews) {
  // Shared by all connections, because their records share one map and the number is the key in
  // it.
  static int next_number = 0;
  const std::string new_id = MakeSubscriptionId(std::to_string(next_number));
  std::string held_id;
  const bool was_in_place =
      TarselStompClient::Subscribe({destination, new_id, destination, renews}, &held_id);
  // Nothing has been sent yet. The number stays unused, and the caller tries again.
  if (held_id.empty()) return false;
  *id = held_id;
  const std::string code = held_id.substr(kSubscriptionPrefix.size());
  // An existing subscription keeps its earlier id. A new one uses up the number, and a record left
  // under its code is dropped so that old figures aren't taken for new ones.
  if (!was_in_place) {
    ++next_number;
    records_.erase(code);
  }
  if (!records_.contains(code)) return false;
  // The caller knows only the destination, so the event gives it the code under which the record
  // is found.
  PostServiceEvent(UIEventId::kOrderBookUpdated, 0, code);
  return true;
}

void TarselStockStompClient::OnMessage(std::string_view id, std::string_view,
                                       std::string_view body) {
  if (!id.starts_with(kSubscriptionPrefix)) return;
  const std::string code(id.substr(kSubscriptionPrefix.size()));
  std::unique_ptr<FeedSubscription>& record = records_[code];
  // The first message decides the record's type, which then stays until the record is erased.
  // FindFivePrice returns only records of the first type.
  if (!record && body.find("depthBuy") != body.npos) {
    record = std::make_unique<SubscribedFivePrice>();
  }
  if (!record) record = std::make_unique<SubscribedStock>();
  record->OnMessage(body);
  PostServiceEvent(UIEventId::kOrderBookUpdated, 0, code);
}

bool CorvaneStockStomp::Subscribe(const std::string& code, std::string* id) {
  return TarselStompClient::Subscribe({code, MakeSubscriptionId(code), "/topic/quote." + code}, id);
}

// Five-minute bars of code 1234 get "sub-mk.5.1234". OnMessage splits this at the dots to get the
// minutes and the code back, so both must change together.
std::string CorvaneStockMinuteKBarStomp::MakeId(int minutes, const std::string& code) {
  return MakeSubscriptionId("mk." + std::to_string(minutes) + "." + code);
}

bool CorvaneStockMinuteKBarStomp::Subscribe(int minutes, const std::string& code, std::string* id) {
  // The id is also the key, because one code can have bars of several lengths at once.
  const std::string key = MakeId(minutes, code);
  return TarselStompClient::Subscribe(
      {key, key, "/topic/mk" + std::to_string(minutes) + "." + code}, id);
}

void CorvaneStockMinuteKBarStomp::OnMessage(std::string_view id, std::string_view,
                                            std::string_view body) {
  records_[std::string(id)].OnMessage(body);
  std::vector<std::string> pieces = SplitText(id, '.');
  // Makes the two reads below valid for an id with fewer parts.
  pieces.resize(3);
  PostServiceEvent(UIEventId::kMinuteKBarsUpdated, ReadFigure<int>(pieces[1]), pieces[2]);
}

}  // namespace quorli
