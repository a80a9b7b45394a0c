/*
 * Checks which addresses a request from others may connect to. The decision takes both the server
 * named in the address and the number it was found to lead to, so a public name with a private
 * number is refused. Services opened through LetOthersUse stay open for the rest of the process.
 */
#include "platform/linux/http/private_network.h"

#include <gtest/gtest.h>
#include <netdb.h>

namespace quorli {
namespace {

// As if the server's name had been found to lead to that number.
bool MayReach(const char* server, const char* number, const char* port = "80") {
  addrinfo hints{};
  // Takes numbers only, so no name is looked up.
  hints.ai_flags = AI_NUMERICHOST;
  addrinfo* place = nullptr;
  if (getaddrinfo(number, port, &hints, &place) != 0) ADD_FAILURE() << number;
  const bool may_reach = MayOthersReach(GetWebServer(server), *place->ai_addr);
  freeaddrinfo(place);
  return may_reach;
}

TEST(PrivateNetworkTest, IsClosedToOthersWhateverItsName) {
  for (const char* number :
       {"0.0.0.0", "10.255.0.1", "100.64.0.1", "127.0.0.53", "169.254.169.254", "172.16.0.1",
        "172.31.255.255", "192.168.1.1", "224.0.0.251", "255.255.255.255", "::", "::1", "fc00::1",
        "fdff::1", "fe80::1", "ff02::fb", "::ffff:10.0.0.1"}) {
    EXPECT_FALSE(MayReach("http://example.org/", number)) << number;
  }
  for (const char* number :
       {"1.1.1.1", "9.255.255.255", "11.0.0.0", "100.128.0.1", "128.0.0.1", "172.15.0.1",
        "172.32.0.1", "192.169.0.1", "223.255.255.255", "2001:db8::1", "::ffff:1.1.1.1"}) {
    EXPECT_TRUE(MayReach("http://example.org/", number)) << number;
  }
}

TEST(PrivateNetworkTest, AProxyMayLieThere) {
  // Port 3128 isn't the 80 of the address, so the number is taken for a proxy's. A private number
  // as the server itself is still refused.
  EXPECT_TRUE(MayReach("http://example.org/", "10.0.0.1", "3128"));
  EXPECT_FALSE(MayReach("http://10.0.0.2/", "10.0.0.1", "3128"));
  EXPECT_FALSE(MayReach("http://[fd00::1]/", "10.0.0.1", "3128"));
}

TEST(PrivateNetworkTest, OpensTheServicesOfTheSettings) {
  LetOthersUse("https://files.example.org/QuorleApi/");
  // The host matches in capitals too and the path doesn't count, but the port must be that of the
  // opened service.
  EXPECT_TRUE(MayReach("https://FILES.example.org/a.png", "10.0.0.1", "443"));
  EXPECT_FALSE(MayReach("http://files.example.org/a.png", "10.0.0.1", "80"));
  LetOthersUse("http://localhost:47000/");
  EXPECT_TRUE(MayReach("http://127.0.0.1:47000/a.png", "127.0.0.1", "47000"));
  EXPECT_FALSE(MayReach("http://127.0.0.1:47001/a.png", "127.0.0.1", "47001"));
}

}  // namespace
}  // namespace quorli
