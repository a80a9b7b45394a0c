#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace quorli {

struct WebSocketError {
  enum Code { kReceiveFailed = 2, kClosed = 3, kSendFailed = 4 };

  Code code;
  std::string message;
};

namespace WsClient {

// An open WebSocket connection. It has no thread and never waits: its owner calls Poll and then
// Dispatch once a frame, until it is closed.
class WebSocket {
 public:
  enum class State { kClosing, kClosed, kConnecting, kOpen };
  using ErrorHandler = std::function<void(const WebSocketError& error)>;
  using MessageHandler = std::function<void(std::string_view message)>;

  virtual ~WebSocket() = default;

  virtual State GetState() const = 0;
  // Moves bytes between the socket and the buffers. The handler is called when the connection ends.
  virtual void Poll(const ErrorHandler& on_error) = 0;
  // Hands over the complete messages, and a pong as "PONG\n\n". Replies to pings.
  virtual void Dispatch(const MessageHandler& on_message) = 0;

  // These queue a frame for the next Poll. A text is sent with a NUL behind it, which ends the
  // STOMP frame that it carries.
  virtual void SendText(std::string_view text) = 0;
  virtual void SendPing() = 0;
  virtual void Close() = 0;
};

}  // namespace WsClient

struct WebSocketOptions {
  std::string origin = {};
  std::string ca_file = {};  // replaces the system's certificates
  std::chrono::milliseconds timeout = std::chrono::seconds(15);
  const std::atomic<bool>* cancelled = nullptr;  // lets another thread end the attempt
};

// Connects and waits for the handshake, so it belongs on a worker. Returns null on failure, with
// the reason in the log.
std::unique_ptr<WsClient::WebSocket> CreateWebSocket(std::string_view url,
                                                     const WebSocketOptions& options = {});
// For servers that take unmasked frames, which the standard forbids.
std::unique_ptr<WsClient::WebSocket> CreateWebSocketUnmasked(std::string_view url,
                                                             const WebSocketOptions& options = {});

}  // namespace quorli
