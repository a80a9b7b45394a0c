#include "messenger/socket.h"

#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

constexpr int kConnectTimeout = 5000;  // milliseconds

std::optional<SocketAddress> Resolve(const std::string& host, uint16_t port, int family) {
  addrinfo hints{};
  hints.ai_family = family;
  hints.ai_socktype = SOCK_STREAM;
  addrinfo* found = nullptr;
  if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found) != 0) {
    return std::nullopt;
  }
  SocketAddress address;
  std::memcpy(&address.storage, found->ai_addr, found->ai_addrlen);
  address.size = found->ai_addrlen;
  freeaddrinfo(found);
  return address;
}

Socket OpenSocket(int family) {
  return Socket(socket(family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

// 0, or why the connection was not made.
int WaitForConnection(const Socket& socket) {
  pollfd event{socket.handle(), POLLOUT, 0};
  int ready = 0;
  do {
    ready = poll(&event, 1, kConnectTimeout);
  } while (ready < 0 && errno == EINTR);
  if (ready == 0) return ETIMEDOUT;
  int error = errno;
  socklen_t size = sizeof error;
  if (ready > 0) getsockopt(socket.handle(), SOL_SOCKET, SO_ERROR, &error, &size);
  return error;
}

}  // namespace

Socket::~Socket() {
  if (*this) close(handle_);
}

std::optional<SocketAddress> ResolveAddress(const std::string& host, uint16_t port) {
  return Resolve(host, port, AF_INET);
}

std::optional<SocketAddress> ResolveAddress6(const std::string& host, uint16_t port) {
  return Resolve(host, port, AF_INET6);
}

Socket OpenConnection(const SocketAddress& address) {
  Socket socket = OpenSocket(address.storage.ss_family);
  if (!socket) return {};
  const auto* target = reinterpret_cast<const sockaddr*>(&address.storage);
  int error = connect(socket.handle(), target, address.size) == 0 ? 0 : errno;
  if (error == EINPROGRESS) error = WaitForConnection(socket);
  if (error == 0) return socket;
  DebugLog("No connection to the chat server: %s", std::strerror(error));
  return {};
}

Socket OpenListener(uint16_t port) {
  Socket socket = OpenSocket(AF_INET);
  if (!socket) return {};
  const int yes = 1;
  setsockopt(socket.handle(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  constexpr int kWaiting = 5;
  const bool is_open =
      bind(socket.handle(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
      listen(socket.handle(), kWaiting) == 0;
  return is_open ? std::move(socket) : Socket();
}

}  // namespace quorli
