/*
 * Connects to a host by trying its addresses in turn on non-blocking sockets, each under a
 * deadline that can also be cancelled. The first attempt to succeed is moved into socket_, on
 * which Send and Receive then work. They return a byte count, kWouldBlock or kFailed. The deadline
 * governs the waiting for a connection, not the name lookup before it.
 */
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>
#include <vector>

#include "messenger/base_socket.h"

namespace quorli {
namespace {

// Returns 0 or an errno value.
int ConnectTo(const Socket& socket, const addrinfo& address, const ConnectDeadline& deadline) {
  if (connect(socket.handle(), address.ai_addr, address.ai_addrlen) == 0) return 0;
  // On a non-blocking socket EINPROGRESS means that the attempt goes on in the background. Other
  // errors end it here.
  if (errno != EINPROGRESS) return errno;
  if (!deadline.Wait(socket.handle(), POLLOUT)) return ETIMEDOUT;
  // A refused connection wakes the poll just as an accepted one does. SO_ERROR tells them apart,
  // and is 0 on success.
  int error = 0;
  socklen_t size = sizeof error;
  return getsockopt(socket.handle(), SOL_SOCKET, SO_ERROR, &error, &size) == 0 ? error : errno;
}

int ToResult(ssize_t count) {
  if (count >= 0) return static_cast<int>(count);
  return errno == EAGAIN || errno == EINTR ? BaseSocket::kWouldBlock : BaseSocket::kFailed;
}

}  // namespace

bool ConnectDeadline::Wait(int handle, short events) const {
  constexpr int kCancelCheckMilliseconds = 50;
  // Each poll sleeps for 50 ms at most, so a cancellation is noticed soon. A poll that a signal
  // interrupts returns -1 and simply goes round again.
  while (std::chrono::steady_clock::now() < end_ && !(cancelled_ && *cancelled_)) {
    pollfd wait{handle, events, 0};
    if (poll(&wait, 1, kCancelCheckMilliseconds) > 0) return true;
  }
  return false;
}

ConnectDeadline ConnectDeadline::Within(std::chrono::milliseconds timeout) const {
  ConnectDeadline nearer(timeout, cancelled_);
  // The earlier end wins: with 3 seconds left, a timeout of 5 still leaves 3.
  nearer.end_ = std::min(nearer.end_, end_);
  return nearer;
}

bool TCPSocket::Connect(const std::string& host, uint16_t port, const ConnectDeadline& deadline) {
  addrinfo hints{};
  hints.ai_socktype = SOCK_STREAM;
  addrinfo* found = nullptr;
  if (const int error = getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found)) {
    last_error_ = std::string("getaddrinfo: ") + gai_strerror(error);
    return false;
  }
  const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> addresses(found, freeaddrinfo);

  std::vector<const addrinfo*> in_turn;
  // IPv4 addresses go first, and those of other families are dropped.
  for (const int family : {AF_INET, AF_INET6}) {
    for (const addrinfo* address = found; address; address = address->ai_next) {
      if (address->ai_family == family) in_turn.push_back(address);
    }
  }
  for (const addrinfo* address : in_turn) {
    Socket attempt(::socket(address->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    // One address that says nothing leaves time for the next.
    const ConnectDeadline limit = deadline.Within(std::chrono::seconds(5));
    if (const int error = attempt ? ConnectTo(attempt, *address, limit) : errno) {
      last_error_ = std::strerror(error);
      continue;
    }
    const int on = 1;
    setsockopt(attempt.handle(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    socket_ = std::move(attempt);
    return true;
  }
  return false;
}

int TCPSocket::Send(std::string_view bytes) {
  // Without MSG_NOSIGNAL, writing to a connection that the peer has closed would raise SIGPIPE,
  // which ends the process by default.
  return ToResult(send(socket_.handle(), bytes.data(), bytes.size(), MSG_NOSIGNAL));
}

int TCPSocket::Receive(std::span<char> buffer) {
  return ToResult(recv(socket_.handle(), buffer.data(), buffer.size(), 0));
}

}  // namespace quorli
