/*
 * Builds and checks the texts of the WebSocket handshake, without sending anything itself. An
 * address is first split into its parts, from which the upgrade request is made. The key in that
 * request must be passed again when the answer is checked, because the server proves that it
 * understood by sending back a value derived from it.
 */
#include "app/stock/websocket/handshake.h"

#include <mbedtls/sha1.h>

#include <algorithm>

#include "kit/base/digest.h"
#include "kit/base/text_convert.h"
#include "messenger/socket.h"

namespace quorli {
namespace {

constexpr size_t kMaxUrl = 255;
constexpr uint16_t kPlainPort = 80, kSecurePort = 443;

// Hashes the key, followed by the fixed text of the WebSocket standard, with SHA-1. The 20 bytes
// become 28 characters of base64.
std::string GetAcceptKey(std::string_view key) {
  const std::string text = std::string(key) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  unsigned char digest[20];
  mbedtls_sha1_ret(reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest);
  return Base64Encode({reinterpret_cast<const char*>(digest), sizeof digest});
}

// The name is given in lower case.
std::string_view FindHeader(std::string_view head, const std::string& name) {
  // The line break in front lets the name match only at the start of a line, not inside another
  // header's name or value.
  const std::string start = "\r\n" + name + ":";
  const size_t position = LowerAscii(head).find(start);
  if (position == std::string::npos) return {};
  // The position was found in the lowered copy but is used in the original, so the value keeps its
  // case, which matters in base64. This needs LowerAscii to keep the length.
  std::string_view value = head.substr(position + start.size());
  // A value of nothing but blanks gives npos here, and the minimum then removes all of it.
  value.remove_prefix(std::min(value.find_first_not_of(" \t"), value.size()));
  return value.substr(0, value.find_first_of(" \t\r"));
}

}  // namespace

std::optional<WebSocketUrl> ParseWebSocketUrl(std::string_view text) {
  WebSocketUrl url;
  url.is_secure = text.starts_with("wss://");
  if (text.size() > kMaxUrl || (!url.is_secure && !text.starts_with("ws://"))) return std::nullopt;
  text.remove_prefix(text.find("//") + 2);
  // Whatever follows the first blank or line break is dropped and does not get into the request
  // line.
  text = text.substr(0, text.find_first_of(" \t\r\n"));

  const std::string_view server = text.substr(0, text.find('/'));
  // Skips the slash behind the server. For "host:81/ws" the server has 7 characters and the path
  // starts at 8, "ws"; for "host:81" the minimum stops at the end and the path is empty.
  url.path = text.substr(std::min(server.size() + 1, text.size()));
  const auto target = ParseHostAndPort(server, url.is_secure ? kSecurePort : kPlainPort);
  if (!target) return std::nullopt;
  url.host = target->host;
  url.port = target->port;
  return url;
}

std::string MakeUpgradeRequest(const WebSocketUrl& url, std::string_view origin,
                               std::string_view key) {
  // Only an IPv6 address has a colon in the host, as the port is kept apart. It needs brackets in
  // the Host header, or its last group would read as a port.
  const bool is_ipv6 = url.host.find(':') != url.host.npos;
  std::string request = "GET /" + url.path + " HTTP/1.1\r\nHost: ";
  request += is_ipv6 ? "[" + url.host + "]" : url.host;
  if (url.port != kPlainPort) request += ":" + std::to_string(url.port);
  request += "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n";
  if (!origin.empty()) request.append("Origin: ").append(origin) += "\r\n";
  request.append("Sec-WebSocket-Key: ").append(key) += "\r\nSec-WebSocket-Version: 13\r\n\r\n";
  return request;
}

std::string CheckUpgradeResponse(std::string_view head, std::string_view key) {
  // Without a line break find gives npos, so the minimum also covers that case. The limit of 100
  // keeps the reason that is returned short.
  const std::string status(head.substr(0, std::min<size_t>(head.find('\r'), 100)));
  // The added space accepts a status line that ends right behind 101, while "HTTP/1.1 1010" still
  // fails.
  if (!(status + " ").starts_with("HTTP/1.1 101 ")) return "bad status " + status;
  // A missing header reads as empty, which never equals the computed key.
  return FindHeader(head, "sec-websocket-accept") == GetAcceptKey(key) ? "" : "wrong accept key";
}

}  // namespace quorli
