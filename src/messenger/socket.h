#pragma once

#include <sys/socket.h>

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace quorli {

enum class IpFamily { kV4, kV6 };

// An IPv4 or IPv6 address with a port.
struct SocketAddress {
  sockaddr* get() { return reinterpret_cast<sockaddr*>(&storage); }
  const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&storage); }
  IpFamily family() const { return storage.ss_family == AF_INET6 ? IpFamily::kV6 : IpFamily::kV4; }
  uint16_t port() const;
  void set_port(uint16_t port);

  sockaddr_storage storage{};
  socklen_t size = 0;
};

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
  SocketAddress GetLocalAddress() const;
  SocketAddress GetRemoteAddress() const;

 private:
  static constexpr int kNone = -1;
  int handle_ = kNone;
};

struct HostAndPort {
  std::string host;
  uint16_t port;
};
// Takes "host", "host:port" and "[address]:port". Returns nothing when host or port make no sense.
std::optional<HostAndPort> ParseHostAndPort(std::string_view text, uint16_t default_port);

// The address of that kind that belongs to a name, or that the text gives in numbers. A name server
// may take its time.
std::optional<SocketAddress> ResolveAddress(const std::string& host, uint16_t port);
std::optional<SocketAddress> ResolveAddress6(const std::string& host, uint16_t port);
// The address in numbers, without its port; empty for an address of the other family.
std::string FormatAddress(const SocketAddress& address);
std::string FormatAddress6(const SocketAddress& address);

// This host's first IPv4 address, or its name if that doesn't resolve.
std::string GetLocalHostAddress();
// The further addresses that this thread's last GetLocalHostAddress found, one for each call.
std::optional<std::string> GetNextLocalHostAddress();

// Takes connections from everywhere. Port 0 stands for any free one.
Socket OpenListener(uint16_t port, IpFamily family = IpFamily::kV4);
Socket OpenDatagramSocket(uint16_t port, IpFamily family);

// Seconds as poll() takes them; negative is no limit.
inline int ToPollTimeout(float seconds) {
  return seconds < 0 ? -1 : static_cast<int>(seconds * 1000);
}

}  // namespace quorli
