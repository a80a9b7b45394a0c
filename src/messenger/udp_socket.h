#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "messenger/socket.h"

namespace quorli {

// Datagrams over IPv4 and IPv6. It receives on one port of every local address, and sends to the
// same port of others, whatever port an address names. Sends and reads return the number of bytes,
// and 0 on an error. Nothing here uses it on purpose: it is for programs that embed this one.
class UdpSocket {
 public:
  static constexpr size_t kMaxDatagramSize = 512;  // longer ones are cut when read

  // Port 0 picks a free one.
  explicit UdpSocket(uint16_t port);
  virtual ~UdpSocket() = default;

  uint16_t port() const { return port_; }

  // To the local network: this host's first IPv4 address with 255 as its last byte.
  size_t Broadcast(std::string_view bytes);
  size_t Broadcast6(const SocketAddress& address, std::string_view bytes);
  size_t SendTo(const SocketAddress& address, std::string_view bytes);
  size_t SendTo6(const SocketAddress& address, std::string_view bytes);

  size_t ReceiveFrom(SocketAddress* sender, std::string* bytes);
  size_t ReceiveFrom6(SocketAddress* sender, std::string* bytes);

  // Waits up to `seconds`, or without limit if negative. Returns false if nothing has arrived.
  bool Poll(float seconds = 0);

 protected:
  // A datagram waits on the socket of this family.
  virtual void OnReadable(IpFamily family) {}

 private:
  Socket socket4_;
  uint16_t port_;
  Socket socket6_;
};

}  // namespace quorli
