#pragma once

#include <wslay/wslay.h>

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "server/market/market_tokens.h"
#include "server/market/quotes.h"

namespace quorli {

// One client of the quote feed: an HTTP upgrade, then STOMP frames in WebSocket messages.
class FeedConnection {
 public:
  // Takes over a socket that doesn't block.
  FeedConnection(int socket, const MarketTokens& tokens);
  ~FeedConnection();
  FeedConnection(const FeedConnection&) = delete;

  int socket() const { return socket_; }
  bool WantsToWrite() const { return framing_ && wslay_event_want_write(framing_); }
  // Reads and writes what the socket allows. Returns false when the connection is over.
  bool Serve(MarketMoment now);

  struct Update {
    std::string body;
    std::optional<std::string> totals;
  };
  // By destination, so that each is written once for all clients.
  using Updates = std::map<std::string, Update>;
  void Push(MarketMoment now, Updates* updates);

 private:
  bool ReadUpgrade();
  void StartFraming();
  void OnFrame(std::string_view frame);
  void Subscribe(const std::string& id, const std::string& destination);
  void SendMessage(const std::string& id, const std::string& destination, const std::string& body);
  void Send(std::string frame);

  const int socket_;
  const MarketTokens& tokens_;
  std::string upgrade_;
  wslay_event_context_ptr framing_ = nullptr;
  MarketMoment now_;
  bool is_signed_in_ = false;
  std::map<std::string, std::string> destinations_;  // by subscription id
};

}  // namespace quorli
