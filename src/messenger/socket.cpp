/*
 * Wraps the system's calls for names, addresses and sockets. Failures come back as an empty
 * optional, an empty text or a Socket without a handle, so callers test the result. Both kinds of
 * bound socket come from OpenBoundSocket, where a Socket owns the handle from the start and closes
 * it if a later step fails. GetLocalHostAddress fills a list of this thread that
 * GetNextLocalHostAddress then uses up.
 */
#include "messenger/socket.h"

#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <cstddef>
#include <cstring>
#include <vector>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

thread_local std::vector<SocketAddress> t_further_local_addresses;

// Blocks while the name is looked up. Asking for SOCK_STREAM keeps an address from being listed
// once for each socket type. The addresses are copied out, as the list that getaddrinfo made is
// freed here.
std::vector<SocketAddress> ResolveAll(const std::string& host, uint16_t port, int family) {
  addrinfo hints{};
  hints.ai_family = family;
  hints.ai_socktype = SOCK_STREAM;
  addrinfo* found = nullptr;
  if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found) != 0) return {};
  std::vector<SocketAddress> addresses;
  for (const addrinfo* entry = found; entry; entry = entry->ai_next) {
    SocketAddress& address = addresses.emplace_back();
    std::memcpy(&address.storage, entry->ai_addr, entry->ai_addrlen);
    address.size = entry->ai_addrlen;
  }
  freeaddrinfo(found);
  return addresses;
}

std::optional<SocketAddress> Resolve(const std::string& host, uint16_t port, int family) {
  const std::vector<SocketAddress> addresses = ResolveAll(host, port, family);
  return addresses.empty() ? std::nullopt : std::optional(addresses.front());
}

// NI_NUMERICHOST keeps this from asking a name server. An address of the other family gives an
// empty text, which FormatAddress and FormatAddress6 pass on.
std::string Format(const SocketAddress& address, IpFamily family) {
  char text[NI_MAXHOST];
  const bool is_known =
      address.family() == family &&
      getnameinfo(address.get(), address.size, text, sizeof text, nullptr, 0, NI_NUMERICHOST) == 0;
  return is_known ? text : "";
}

// Both flags are set as the socket is created: calls on it return at once, and programs started
// from this one don't inherit it.
Socket OpenSocket(int family, int type = SOCK_STREAM) {
  return Socket(socket(family, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

// Binds to every local address of the family.
Socket OpenBoundSocket(uint16_t port, IpFamily family, int type) {
  const bool is_v6 = family == IpFamily::kV6;
  // The storage starts zeroed, and an address of zeros is the wildcard in both families.
  SocketAddress address;
  address.storage.ss_family = is_v6 ? AF_INET6 : AF_INET;
  address.size = is_v6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in);
  address.set_port(port);
  Socket socket = OpenSocket(address.storage.ss_family, type);
  const int yes = 1;
  // Lets a restarted listener bind while old connections still linger on its port. Datagram
  // sockets go without it, since there it could let two sockets share a port.
  if (type == SOCK_STREAM) setsockopt(socket.handle(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  // Leaves the same port of IPv4 to another socket.
  if (is_v6) setsockopt(socket.handle(), IPPROTO_IPV6, IPV6_V6ONLY, &yes, sizeof yes);
  // If no socket could be opened, the handle is -1, and bind fails too.
  return bind(socket.handle(), address.get(), address.size) == 0 ? std::move(socket) : Socket();
}

}  // namespace

// Both families keep the port at the same place.
static_assert(offsetof(sockaddr_in, sin_port) == offsetof(sockaddr_in6, sin6_port));

uint16_t SocketAddress::port() const {
  return ntohs(reinterpret_cast<const sockaddr_in*>(&storage)->sin_port);
}

void SocketAddress::set_port(uint16_t port) {
  reinterpret_cast<sockaddr_in*>(&storage)->sin_port = htons(port);
}

SocketAddress Socket::GetLocalAddress() const {
  // The size goes in as the room available and comes back as the address's length.
  SocketAddress address{.size = sizeof address.storage};
  return getsockname(handle_, address.get(), &address.size) == 0 ? address : SocketAddress();
}

SocketAddress Socket::GetRemoteAddress() const {
  SocketAddress address{.size = sizeof address.storage};
  return getpeername(handle_, address.get(), &address.size) == 0 ? address : SocketAddress();
}

Socket::~Socket() {
  // A Socket that was moved from holds kNone, so a handle is closed once. Move assignment swaps,
  // which leaves the old handle to the other object's destructor.
  if (*this) close(handle_);
}

// "host:80" gives host and 80. "[::1]:80" is searched from the bracket on, so the colon before 80
// is found, and the brackets come off at the end. "::1" has different first and last colons, so it
// is a host as a whole and gets the default port.
std::optional<HostAndPort> ParseHostAndPort(std::string_view text, uint16_t default_port) {
  // More than one colon outside of brackets is an address of the newer kind, without a port.
  const size_t bracket = text.find(']');
  const size_t colon = text.find(':', bracket == text.npos ? 0 : bracket);
  if (colon != text.npos && (bracket != text.npos || text.rfind(':') == colon)) {
    const char* const end = text.data() + text.size();
    // Writes the port over the default. "host:" has no digits, "host:70000" doesn't fit 16 bits
    // and "host:80x" stops before the end: all three are refused.
    const auto [stop, error] = std::from_chars(text.data() + colon + 1, end, default_port);
    if (error != std::errc() || stop != end) return std::nullopt;
    text = text.substr(0, colon);
  }
  if (text.starts_with('[') && text.ends_with(']')) text = text.substr(1, text.size() - 2);
  if (text.empty()) return std::nullopt;
  return HostAndPort{std::string(text), default_port};
}

std::optional<SocketAddress> ResolveAddress(const std::string& host, uint16_t port) {
  return Resolve(host, port, AF_INET);
}

std::optional<SocketAddress> ResolveAddress6(const std::string& host, uint16_t port) {
  return Resolve(host, port, AF_INET6);
}

std::string FormatAddress(const SocketAddress& address) { return Format(address, IpFamily::kV4); }

std::string FormatAddress6(const SocketAddress& address) { return Format(address, IpFamily::kV6); }

std::string GetLocalHostAddress() {
  char name[NI_MAXHOST] = "";
  // One byte less than the buffer, which starts zeroed, so the name ends in a NUL even if it was
  // cut.
  gethostname(name, sizeof name - 1);
  // Replaces what an earlier call left over. The first address is taken from the list at once, so
  // only the further ones remain.
  t_further_local_addresses = ResolveAll(name, 0, AF_INET);
  return GetNextLocalHostAddress().value_or(name);
}

// With three addresses found, GetLocalHostAddress returns the first, two calls here the others,
// and the next one nothing.
std::optional<std::string> GetNextLocalHostAddress() {
  std::vector<SocketAddress>& addresses = t_further_local_addresses;
  if (addresses.empty()) return std::nullopt;
  std::string text = FormatAddress(addresses.front());
  addresses.erase(addresses.begin());
  return text;
}

Socket OpenListener(uint16_t port, IpFamily family) {
  constexpr int kBacklog = 5;
  Socket socket = OpenBoundSocket(port, family, SOCK_STREAM);
  // After a failed bind the handle is -1, so listen fails as well and the caller gets an empty
  // Socket.
  return listen(socket.handle(), kBacklog) == 0 ? std::move(socket) : Socket();
}

Socket OpenDatagramSocket(uint16_t port, IpFamily family) {
  return OpenBoundSocket(port, family, SOCK_DGRAM);
}

}  // namespace quorli
