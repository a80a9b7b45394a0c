#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace quorli {

// The framing of RFC 6455, without any socket.

enum class WebSocketOpcode : uint8_t {
  kContinuation = 0,
  kText = 1,
  kBinary = 2,
  kClose = 8,
  kPing = 9,
  kPong = 10,
};

inline constexpr size_t kMaxWebSocketMessage = 16 << 20;

// Appends one final frame. The mask has four bytes, or none for an unmasked frame.
void AppendWebSocketFrame(WebSocketOpcode opcode, std::string_view payload, std::string_view mask,
                          std::string* out);

struct WebSocketMessage {
  WebSocketOpcode opcode;  // kText for all data
  std::string payload;
};

// Turns received bytes into control frames and whole messages.
class WebSocketReader {
 public:
  void Append(std::string_view bytes);

  // Returns nothing while more bytes are needed. An unknown opcode and a message over the limit
  // read as kClose, and all input after a kClose is ignored.
  std::optional<WebSocketMessage> Next();

 private:
  WebSocketMessage End();

  std::string input_;
  size_t position_ = 0;
  std::string fragments_;
  bool has_ended_ = false;
};

}  // namespace quorli
