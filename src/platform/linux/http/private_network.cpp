/*
 * Decides whether an address written by others may be connected to. GetWebServer reduces an
 * address to host and port, and MayOthersReach checks both that host and the socket address found
 * for it against a table of private ranges. Services named through LetOthersUse are exempt; they
 * are kept in one set for the process, under a mutex. Registering and looking up bring the host
 * into the same form, so that they match.
 */
#include "platform/linux/http/private_network.h"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <netdb.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>
#include <set>

#include "kit/base/text_convert.h"

namespace quorli {
namespace {

struct Range {
  const char* start;
  int prefix_length;
};
// Those of IPv4 are written as IPv4-mapped addresses of IPv6.
constexpr Range kPrivateRanges[] = {
    {"::", 96},                   // unspecified, loopback
    {"fc00::", 7},                // unique local
    {"fe80::", 9},                // link-local, site-local
    {"ff00::", 8},                // multicast
    {"::ffff:0.0.0.0", 104},      // this network
    {"::ffff:10.0.0.0", 104},     // private
    {"::ffff:100.64.0.0", 106},   // carrier-grade NAT
    {"::ffff:127.0.0.0", 104},    // loopback
    {"::ffff:169.254.0.0", 112},  // link-local
    {"::ffff:172.16.0.0", 108},   // private
    {"::ffff:192.168.0.0", 112},  // private
    {"::ffff:224.0.0.0", 99},     // multicast, reserved, broadcast
};

// Puts the four bytes of an IPv4 address behind ::ffff:, so that one table serves both kinds. Any
// family but AF_INET6 is read as IPv4.
in6_addr ToIPv6(const sockaddr& place) {
  if (place.sa_family == AF_INET6) return reinterpret_cast<const sockaddr_in6&>(place).sin6_addr;
  in6_addr address{};
  address.s6_addr[10] = address.s6_addr[11] = 0xFF;
  std::memcpy(address.s6_addr + 12, &reinterpret_cast<const sockaddr_in&>(place).sin_addr, 4);
  return address;
}

bool IsPrivate(const sockaddr& place) {
  const in6_addr address = ToIPv6(place);
  return std::ranges::any_of(kPrivateRanges, [&](const Range& range) {
    in6_addr start{};
    inet_pton(AF_INET6, range.start, &start);
    const int whole = range.prefix_length / 8;
    const int difference = address.s6_addr[whole] ^ start.s6_addr[whole];
    return std::equal(start.s6_addr, start.s6_addr + whole, address.s6_addr) &&
           difference >> (8 - range.prefix_length % 8) == 0;
  });
}

// A host that is no name, but an address itself.
bool IsPrivateNumber(const std::string& host) {
  addrinfo hints{};
  // No name server is asked; a name simply fails here.
  hints.ai_flags = AI_NUMERICHOST;
  addrinfo* found = nullptr;
  if (getaddrinfo(host.c_str(), nullptr, &hints, &found) != 0) return false;
  const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owned(found, freeaddrinfo);
  return IsPrivate(*found->ai_addr);
}

int GetPort(const sockaddr& place) {
  // Both kinds have it at the same place.
  return ntohs(reinterpret_cast<const sockaddr_in&>(place).sin_port);
}

// What is called by the same name on every computer.
WebServer WithNumber(WebServer server) {
  if (server.host == "localhost") server.host = "127.0.0.1";
  return server;
}

std::mutex mutex;
// The caller must hold the mutex.
std::set<WebServer>& OpenServices() {
  static std::set<WebServer> services;
  return services;
}

}  // namespace

WebServer GetWebServer(const char* address) {
  const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), curl_url_cleanup);
  curl_url_set(url.get(), CURLUPART_URL, address, CURLU_GUESS_SCHEME);
  const auto get = [&](CURLUPart part) {
    char* text = nullptr;
    // A port that the address leaves out comes from its scheme, such as 443 for https.
    curl_url_get(url.get(), part, &text, CURLU_DEFAULT_PORT);
    const std::unique_ptr<char, decltype(&curl_free)> owned(text, curl_free);
    return LowerAscii(text ? text : "");
  };
  std::string host = get(CURLUPART_HOST);
  // An IPv6 host comes in brackets, which getaddrinfo doesn't accept: "[::1]" becomes "::1".
  if (host.starts_with('[')) host = host.substr(1, host.size() - 2);
  return {host, std::atoi(get(CURLUPART_PORT).c_str())};
}

void LetOthersUse(const std::string& service_address) {
  const std::lock_guard lock(mutex);
  OpenServices().insert(WithNumber(GetWebServer(service_address.c_str())));
}

bool IsOpenService(const WebServer& server) {
  const std::lock_guard lock(mutex);
  return OpenServices().contains(WithNumber(server));
}

bool MayOthersReach(const WebServer& server, const sockaddr& place) {
  // A place with port 3128 for a server with port 443 is taken for a proxy's, so only a host
  // written as a number can be judged.
  const bool is_proxy = GetPort(place) != server.port;
  if (server.host.empty()) return false;
  const bool is_public = !IsPrivateNumber(server.host) && (is_proxy || !IsPrivate(place));
  return is_public || IsOpenService(server);
}

}  // namespace quorli
