#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "kit/base/ref_countable.h"
#include "messenger/base_socket.h"

namespace quorli {

// One connection, over which both sides send whole messages.
//
// A message travels as a frame: the marker CD AB, its length in two bytes, the message. A long one
// is cut into pieces of 8188 bytes, which say 0 for their length, and a last part with its own.
class TcpPeer : public RefCountable {
 public:
  explicit TcpPeer(std::shared_ptr<BaseSocket> socket);

  // What the socket doesn't take at once goes out with the next polls.
  void SendFrame(std::string_view message);
  // Sends the bytes as they are, without a frame.
  void SendRaw(std::string_view bytes);
  // The next message that has arrived as a whole.
  std::optional<std::string> ExtractFrame();

  // False once the other side is gone, or when it doesn't keep to the form above. What it has sent
  // until then can still be extracted.
  bool IsOpen() const { return static_cast<bool>(socket_->socket()); }
  void Close() { socket_->Close(); }

  // The other side's.
  const SocketAddress& address() const { return address_; }
  int handle() const { return socket_->handle(); }

 private:
  friend class TCP;

  // Without waiting: takes what has arrived, and sends what it can.
  void Receive();
  void Flush();
  bool HasUnsent() const { return !unsent_.empty(); }
  std::nullopt_t Refuse(const char* reason);

  const std::shared_ptr<BaseSocket> socket_;
  SocketAddress address_;
  std::string received_;
  size_t taken_ = 0;  // bytes of it that were extracted
  std::string pieces_;
  std::string unsent_;
};

}  // namespace quorli
