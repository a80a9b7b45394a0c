/*
 * Sends and receives datagrams on two sockets, one for IPv4 and one for IPv6, with the same port
 * number. The public methods choose a socket and leave the work to the free functions Send and
 * Receive, where a failure becomes 0 bytes. Poll waits for both sockets together and calls
 * OnReadable for each that is ready, but reads nothing itself.
 */
#include "messenger/udp_socket.h"

#include <netinet/in.h>
#include <poll.h>

#include <algorithm>

namespace quorli {
namespace {

bool AllowBroadcast(const Socket& socket) {
  const int yes = 1;
  return setsockopt(socket.handle(), SOL_SOCKET, SO_BROADCAST, &yes, sizeof yes) == 0;
}

size_t Send(const Socket& socket, SocketAddress address, uint16_t port, std::string_view bytes) {
  // The address came by value, so the caller's keeps its own port.
  address.set_port(port);
  return std::max<ssize_t>(
      sendto(socket.handle(), bytes.data(), bytes.size(), 0, address.get(), address.size), 0);
}

size_t Receive(const Socket& socket, SocketAddress* sender, std::string* bytes) {
  bytes->resize(UdpSocket::kMaxDatagramSize);
  // The call takes the room for the address from size and overwrites it with the length used, so
  // it is set anew each time.
  sender->size = sizeof sender->storage;
  const ssize_t count =
      recvfrom(socket.handle(), bytes->data(), bytes->size(), 0, sender->get(), &sender->size);
  bytes->resize(std::max<ssize_t>(count, 0));
  return bytes->size();
}

}  // namespace

// This relies on the order of the members: with port 0 the IPv4 socket gets a free port, port_
// reads it, and the IPv6 socket asks for the same.
UdpSocket::UdpSocket(uint16_t port)
    : socket4_(OpenDatagramSocket(port, IpFamily::kV4)),
      port_(port ? port : socket4_.GetLocalAddress().port()),
      socket6_(OpenDatagramSocket(port_, IpFamily::kV6)) {}

size_t UdpSocket::Broadcast(std::string_view bytes) {
  std::optional<SocketAddress> address = ResolveAddress(GetLocalHostAddress(), port_);
  if (!address || !AllowBroadcast(socket4_)) return 0;
  // A last byte of 17 becomes 255, and the other three stay.
  reinterpret_cast<sockaddr_in*>(address->get())->sin_addr.s_addr |= htonl(255);
  return SendTo(*address, bytes);
}

size_t UdpSocket::Broadcast6(const SocketAddress& address, std::string_view bytes) {
  return AllowBroadcast(socket6_) ? SendTo6(address, bytes) : 0;
}

size_t UdpSocket::SendTo(const SocketAddress& address, std::string_view bytes) {
  return Send(socket4_, address, port_, bytes);
}

size_t UdpSocket::SendTo6(const SocketAddress& address, std::string_view bytes) {
  return Send(socket6_, address, port_, bytes);
}

size_t UdpSocket::ReceiveFrom(SocketAddress* sender, std::string* bytes) {
  return Receive(socket4_, sender, bytes);
}

size_t UdpSocket::ReceiveFrom6(SocketAddress* sender, std::string* bytes) {
  return Receive(socket6_, sender, bytes);
}

bool UdpSocket::Poll(float seconds) {
  pollfd events[] = {{socket4_.handle(), POLLIN, 0}, {socket6_.handle(), POLLIN, 0}};
  if (poll(events, std::size(events), ToPollTimeout(seconds)) <= 0) return false;
  if (events[0].revents) OnReadable(IpFamily::kV4);
  if (events[1].revents) OnReadable(IpFamily::kV6);
  return true;
}

}  // namespace quorli
