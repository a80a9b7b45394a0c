#pragma once

#include <sys/socket.h>

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

namespace quorli {

// An open socket, closed with its owner. It never blocks.
class Socket {
 public:
  Socket() = default;
  explicit Socket(int handle) : handle_(handle) {}
  Socket(Socket&& other) noexcept : handle_(std::exchange(other.handle_, kNone)) {}
  Socket& operator=(Socket&& other) noexcept {
    std::swap(handle_, other.handle_);
    return *this;
  }
  ~Socket();

  explicit operator bool() const { return handle_ != kNone; }
  int handle() const { return handle_; }

 private:
  static constexpr int kNone = -1;
  int handle_ = kNone;
};

struct SocketAddress {
  sockaddr_storage storage{};
  socklen_t size = 0;
};

// The address of that kind that belongs to a name, or that the text gives in numbers. A name server
// may take its time.
std::optional<SocketAddress> ResolveAddress(const std::string& host, uint16_t port);
std::optional<SocketAddress> ResolveAddress6(const std::string& host, uint16_t port);

// Waits for the other side, up to five seconds.
Socket OpenConnection(const SocketAddress& address);
// Takes connections from everywhere. Port 0 stands for any free one.
Socket OpenListener(uint16_t port);

}  // namespace quorli
