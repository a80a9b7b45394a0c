/*
 * Checks with tables of examples how the configured server names become addresses for the calls
 * and for the chat line, and above all when the connection is encrypted.
 */
#include "app/main/server_address.h"

#include <gtest/gtest.h>

namespace quorli {
namespace {

TEST(ServerAddressTest, OnlyServersNearbyAreReachedWithoutEncryption) {
  constexpr const char* kCases[][2] = {
      {"localhost:8080", "http://localhost:8080/QuorleApi2.0/"},
      {"127.0.0.1", "http://127.0.0.1/QuorleApi2.0/"},
      {"10.1.2.3:80", "http://10.1.2.3:80/QuorleApi2.0/"},
      {"[::1]:8080", "http://[::1]:8080/QuorleApi2.0/"},
      {"172.16.0.9", "http://172.16.0.9/QuorleApi2.0/"},
      {"172.32.0.9", "https://172.32.0.9/QuorleApi/"},
      {"192.168.1.7", "http://192.168.1.7/QuorleApi2.0/"},
      {"192.0.2.7", "https://192.0.2.7/QuorleApi/"},
      {"10.0.0.1.example.com", "https://10.0.0.1.example.com/QuorleApi/"},
      {"community.example", "https://community.example/QuorleApi/"},
      {"http://community.example/api", "http://community.example/api/"},
  };
  for (const auto& [server, base] : kCases) EXPECT_EQ(GetServerBase(server), base);
  // The host comes without scheme, port and path, and an IPv6 address also without its brackets.
  // The root keeps scheme and port.
  EXPECT_EQ(GetHostName("https://community.example:8443/api"), "community.example");
  EXPECT_EQ(GetServerRoot("127.0.0.1:8080"), "http://127.0.0.1:8080");
  EXPECT_EQ(GetServerRoot("https://community.example/api"), "https://community.example");
  EXPECT_EQ(GetHostName("127.0.0.1:8080"), "127.0.0.1");
  EXPECT_EQ(GetHostName("https://[::1]:8443/api"), "::1");
}

TEST(ServerAddressTest, TheChatLineIsAsSafeAsTheCalls) {
  constexpr const char* kCases[][3] = {
      // api_server, chat_server, the line
      {"community.example", "", "tls://community.example"},
      {"HTTPS://community.example:8443/api", "", "tls://community.example"},
      {"https://[::1]/api", "", "tls://::1"},
      {"community.example", "chat.example:99", "tls://chat.example:99"},
      {"community.example", "tls://chat.example", "tls://chat.example"},
      {"community.example", "tcp://127.0.0.1:99", "127.0.0.1:99"},
      {"127.0.0.1:8080", "127.0.0.1:99", "127.0.0.1:99"},
      {"http://community.example/api", "", "community.example"},
      {"127.0.0.1:8080", "tls://chat.example", "tls://chat.example"},
      {"", "chat.example", "tls://chat.example"},
      {"", "", ""},
  };
  for (const auto& [api_server, chat_server, line] : kCases) {
    EXPECT_EQ(GetChatServer(chat_server, api_server), line);
  }
}

}  // namespace
}  // namespace quorli
