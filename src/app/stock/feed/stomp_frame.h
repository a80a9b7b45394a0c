#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace quorli {

// One STOMP frame as the quote feed uses it. Header texts are not escaped.
struct StompFrame {
  // Cuts a header value at its first colon, and drops line feeds and NULs from the body.
  static StompFrame Parse(std::string_view text);
  // Without the closing NUL, which the WebSocket adds.
  std::string Serialize() const;

  // Returns the value of the last header of that name, or "".
  std::string_view GetHeader(std::string_view name) const;

  std::string command = {};
  std::vector<std::pair<std::string, std::string>> headers = {};
  std::string body = {};
};

}  // namespace quorli
