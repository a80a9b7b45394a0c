#pragma once

#include <httplib.h>

#include <atomic>
#include <string>
#include <thread>

#include "server/market/market_tokens.h"

namespace quorli {

inline constexpr char kMarketPath[] = "/tarsel2-api/";
inline constexpr char kFeedPath[] = "/tarsel2-realtime/portfolio/websocket";
inline constexpr char kMarketAppId[] = "quorli";

// The stock service: reports on the web server, and the quote feed on a port and a thread of its
// own.
class MarketServer {
 public:
  // Listens on that port of this machine, or on another one when it isn't free. The web server
  // must not have started yet, and must stop before this object ends.
  MarketServer(httplib::Server& web, int feed_port, std::string secret);
  ~MarketServer();

  int feed_port() const { return feed_port_; }

 private:
  void AddReports(httplib::Server& web);
  void Listen(int port);
  void RunFeed();

  const std::string secret_;
  const MarketTokens tokens_;
  int listener_ = -1;
  int feed_port_ = 0;
  std::atomic<bool> is_ending_ = false;
  std::thread thread_;
};

}  // namespace quorli
