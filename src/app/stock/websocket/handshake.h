#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace quorli {

// The texts with which an HTTP connection becomes a WebSocket.

struct WebSocketUrl {
  bool is_secure = false;
  std::string host;
  uint16_t port = 0;
  std::string path;  // without the leading slash

  friend bool operator==(const WebSocketUrl&, const WebSocketUrl&) = default;
};

// Takes "ws://host[:port][/path]" and the same with "wss".
std::optional<WebSocketUrl> ParseWebSocketUrl(std::string_view url);

// The key is 16 random bytes in base64. An empty origin is left out.
std::string MakeUpgradeRequest(const WebSocketUrl& url, std::string_view origin,
                               std::string_view key);

// Returns why the status line and headers don't accept the request with that key, or "".
std::string CheckUpgradeResponse(std::string_view head, std::string_view key);

}  // namespace quorli
