/*
 * Works out full addresses from the short or whole ones it is given. GetServerBase decides between
 * http and https by asking IsLocal about the host, and the other functions build on its answer, so
 * the chat line and the server root follow the same choice.
 */
#include "app/main/server_address.h"

#include <array>
#include <cstdio>

#include "kit/base/text_convert.h"
#include "messenger/socket.h"

namespace quorli {
namespace {

// Only a whole address of numbers counts: "10.example.com" is somewhere else.
bool IsLocal(const std::string& host) {
  if (host == "localhost" || host == "::1") return true;
  std::array<unsigned, 4> part{};
  int length = 0;
  // %n stores how many characters were read without adding to the 4, so any text left after the
  // fourth number is noticed.
  if (std::sscanf(host.c_str(), "%3u.%3u.%3u.%3u%n", &part[0], &part[1], &part[2], &part[3],
                  &length) != 4 ||
      static_cast<size_t>(length) != host.size()) {
    return false;
  }
  return part[0] == 127 || part[0] == 10 || (part[0] == 172 && part[1] >= 16 && part[1] < 32) ||
         (part[0] == 192 && part[1] == 168);
}

}  // namespace

std::string GetHostName(std::string_view address) {
  const size_t scheme = address.find("://");
  if (scheme != address.npos) address.remove_prefix(scheme + 3);
  const auto server = ParseHostAndPort(address.substr(0, address.find('/')), 0);
  return server ? server->host : "";
}

std::string GetServerBase(std::string_view server) {
  const std::string text(server);
  if (text.find("://") != text.npos) return text.ends_with('/') ? text : text + "/";
  return IsLocal(GetHostName(text)) ? "http://" + text + "/QuorleApi2.0/"
                                    : "https://" + text + "/QuorleApi/";
}

std::string GetChatServer(std::string_view chat_server, std::string_view api_server) {
  constexpr std::string_view kPlain = "tcp://", kSecure = "tls://";
  std::string server = chat_server.empty() ? GetHostName(api_server) : std::string(chat_server);
  if (server.starts_with(kPlain)) return server.substr(kPlain.size());
  const bool is_plain = LowerAscii(GetServerBase(api_server)).starts_with("http:");
  if (server.empty() || server.starts_with(kSecure) || is_plain) return server;
  return std::string(kSecure) + server;
}

std::string GetServerRoot(std::string_view server) {
  const std::string base = GetServerBase(server);
  return base.substr(0, base.find('/', base.find("://") + 3));
}

}  // namespace quorli
