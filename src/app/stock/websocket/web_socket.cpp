/*
 * Runs a WebSocket client over a TCP or TLS socket. Open parses the address, makes the fitting
 * socket and waits through the connect and the handshake; a client is handed out only when both
 * succeed. After that nothing waits: Poll moves received bytes into the reader and queued frames
 * out to the socket, and Dispatch takes the finished messages from the reader. Replies and texts
 * gather in one output buffer until the next Poll sends them.
 */
#include "app/stock/websocket/web_socket.h"

#include <poll.h>

#include "app/stock/websocket/frames.h"
#include "app/stock/websocket/handshake.h"
#include "kit/base/debug_log.h"
#include "kit/base/digest.h"
#include "messenger/base_socket.h"
#include "platform/web_address.h"

namespace quorli {
namespace {

constexpr size_t kMaxOrigin = 199;
constexpr size_t kMaxResponseHead = 64 << 10;
constexpr size_t kMaxBuffered = kMaxWebSocketMessage + 16;  // with the longest frame header
constexpr size_t kReadSize = 16 << 10;
// What one poll takes, so that a busy server never holds up a frame.
constexpr size_t kMaxPollSize = 256 << 10;

// The state moves from kConnecting to kOpen, then through kClosing to kClosed, or straight to
// kClosed when a transfer fails. It never goes back, so a new connection needs a new object.
class _RealWebSocket final : public WsClient::WebSocket {
 public:
  _RealWebSocket(std::unique_ptr<BaseSocket> socket, bool masks)
      : socket_(std::move(socket)), masks_(masks) {}

  // Returns why it failed, or "".
  std::string Connect(const WebSocketUrl& url, const WebSocketOptions& options) {
    // One deadline covers the connect, the sending of the request and the wait for the answer, so
    // the timeout holds for all of them together.
    const ConnectDeadline deadline(options.timeout, options.cancelled);
    if (!socket_->Connect(url.host, url.port, deadline)) return socket_->last_error();

    const std::string key = Base64Encode(RandomBytes(16));
    output_ = MakeUpgradeRequest(url, options.origin, key);
    int sent = Flush();
    // The socket may take just a part of the request. Flush keeps the rest in output_, and this
    // goes on whenever the socket can be written again.
    while (sent == BaseSocket::kWouldBlock && deadline.Wait(socket_->handle(), POLLOUT)) {
      sent = Flush();
    }
    // Anything left in output_ means that sending failed or ran out of time, and then there is no
    // answer to wait for.
    const std::optional<std::string> head = output_.empty() ? ReadHead(deadline) : std::nullopt;
    if (!head) return "no answer to the upgrade";
    // Set even when the check below finds a fault; Open then throws the object away.
    state_ = State::kOpen;
    return CheckUpgradeResponse(*head, key);
  }

  State GetState() const override { return state_; }

  void Poll(const ErrorHandler& on_error) override {
    if (state_ == State::kClosed) return;
    const std::optional<WebSocketError> error = Transfer();
    if (!error) return;
    // The socket is closed and the state set before the handler runs, so the handler already sees
    // kClosed. Later polls return at the top, which keeps the error from being reported twice.
    socket_->Close();
    state_ = State::kClosed;
    on_error(*error);
  }

  void Dispatch(const MessageHandler& on_message) override {
    std::optional<std::string> last_ping;  // a pong to it answers the others as well
    // The state is not asked here, so messages that arrived before the connection ended are still
    // handed over. The view given to the handler lasts only for that call.
    while (std::optional<WebSocketMessage> message = reader_.Next()) {
      if (message->opcode == WebSocketOpcode::kText) on_message(message->payload);
      if (message->opcode == WebSocketOpcode::kPong) on_message("PONG\n\n");
      if (message->opcode == WebSocketOpcode::kPing) last_ping = std::move(message->payload);
      // Answers with a kClose of our own, which the next Poll sends.
      if (message->opcode == WebSocketOpcode::kClose) Close();
    }
    // After pings "a" and "b" only "b" is answered. If a kClose came in the same batch, the state
    // is kClosing by now and Queue drops the pong.
    if (last_ping) Queue(WebSocketOpcode::kPong, *last_ping);
  }

  void SendText(std::string_view text) override {
    Queue(WebSocketOpcode::kText, std::string(text) + '\0');
  }
  void SendPing() override { Queue(WebSocketOpcode::kPing, std::string(1, '\0')); }

  void Close() override {
    if (state_ != State::kOpen) return;
    // Must come before the change of state, since Queue accepts frames only while the connection
    // is open.
    Queue(WebSocketOpcode::kClose, "");
    state_ = State::kClosing;
  }

 private:
  // Frames that arrive together with the head go to the reader.
  std::optional<std::string> ReadHead(const ConnectDeadline& deadline) {
    constexpr std::string_view kEnd = "\r\n\r\n";
    std::string head;
    while (head.find(kEnd) == std::string::npos) {
      char buffer[kReadSize];
      const int count = socket_->Receive(buffer);
      // When the deadline has passed, control falls through to the next line, which ends the
      // attempt. That counts on kWouldBlock not being positive.
      if (count == BaseSocket::kWouldBlock && deadline.Wait(socket_->handle(), POLLIN)) continue;
      // The size is tested before the new bytes are added, so the head can exceed 64 KiB by at
      // most one read of 16 KiB.
      if (count <= 0 || head.size() > kMaxResponseHead) return std::nullopt;
      head.append(buffer, count);
    }
    // The end mark belongs to the head, so FindHeader finds a line break behind the last header
    // too.
    const size_t size = head.find(kEnd) + kEnd.size();
    reader_.Append(std::string_view(head).substr(size));
    return head.substr(0, size);
  }

  void Queue(WebSocketOpcode opcode, std::string_view payload) {
    // Frames queued before the connection is open or after Close are dropped without a word.
    if (state_ != State::kOpen) return;
    // Each masked frame gets a fresh random mask; an empty one makes AppendWebSocketFrame leave
    // the mask out.
    AppendWebSocketFrame(opcode, payload, masks_ ? RandomBytes(4) : "", &output_);
  }

  // Returns the socket's last result, which is positive when everything was sent.
  int Flush() {
    // Starts positive so that an empty buffer counts as sent. A partial send removes just what was
    // taken, and the loop tries the remainder.
    int count = 1;
    while (!output_.empty() && (count = socket_->Send(output_)) > 0) output_.erase(0, count);
    return count;
  }

  std::optional<WebSocketError> Transfer() {
    const WebSocketError closed{WebSocketError::kClosed, "Connection closed"};
    // Nothing is read while closing; then only the remaining output is sent. What exceeds the
    // limit stays in the socket for the next poll.
    for (size_t size = 0; state_ == State::kOpen && size < kMaxPollSize;) {
      char buffer[kReadSize];
      const int count = socket_->Receive(buffer);
      if (count == BaseSocket::kWouldBlock) break;
      if (count <= 0) return WebSocketError{WebSocketError::kReceiveFailed, closed.message};
      reader_.Append({buffer, static_cast<size_t>(count)});
      size += count;
    }
    const int sent = Flush();
    // Output piles up only for a peer that pings without reading.
    if (sent == BaseSocket::kFailed || output_.size() > kMaxBuffered) {
      return WebSocketError{WebSocketError::kSendFailed, "send or SSL_write failed"};
    }
    // This is the regular end after Close: once the kClose frame has left the buffer, the
    // connection is reported as closed without waiting for the peer's answer. Until then further
    // polls go on sending.
    if (sent == 0 || (state_ == State::kClosing && output_.empty())) return closed;
    return std::nullopt;
  }

  const std::unique_ptr<BaseSocket> socket_;
  const bool masks_;
  State state_ = State::kConnecting;
  // Filled by ReadHead and Transfer, emptied by Dispatch.
  WebSocketReader reader_;
  // Holds the upgrade request first and frames afterwards; Flush removes what the socket has
  // taken.
  std::string output_;
};

std::unique_ptr<BaseSocket> MakeSocket(const WebSocketUrl& url, const std::string& ca_file) {
  if (url.is_secure) return std::make_unique<TLSSocket>(ca_file);
  return std::make_unique<TCPSocket>();
}

std::unique_ptr<WsClient::WebSocket> Open(std::string_view address, const WebSocketOptions& options,
                                          bool masks) {
  // Stands for a bad address and for an origin that is too long; Connect replaces it with its own
  // reason.
  std::string error = "the address or the origin can't be used";
  const std::optional<WebSocketUrl> url = ParseWebSocketUrl(address);
  if (url && options.origin.size() <= kMaxOrigin) {
    auto client = std::make_unique<_RealWebSocket>(MakeSocket(*url, options.ca_file), masks);
    error = client->Connect(*url, options);
    if (error.empty()) return client;
  }
  DebugLog("No WebSocket to %s: %s", AddressForLog(address).c_str(), error.c_str());
  return nullptr;
}

}  // namespace

std::unique_ptr<WsClient::WebSocket> CreateWebSocket(std::string_view url,
                                                     const WebSocketOptions& options) {
  return Open(url, options, /*masks=*/true);
}

std::unique_ptr<WsClient::WebSocket> CreateWebSocketUnmasked(std::string_view url,
                                                             const WebSocketOptions& options) {
  return Open(url, options, /*masks=*/false);
}

}  // namespace quorli
