#include "platform/web_address.h"

#include <gtest/gtest.h>

namespace quorli {
namespace {

TEST(WebAddressTest, OnlyPagesOfAHostMayBeOpened) {
  for (const char* address :
       {"http://a", "HTTPS://server.example:8080/a b?c=中#d", "http://u:p@a/"}) {
    EXPECT_TRUE(IsWebAddress(address)) << address;
  }
  for (const char* address : {"", "a", "http://", "http:///etc/passwd", "https://:80/",
                              "http://u@/a", "http://?a", "//a", " http://a", "file:///etc/passwd",
                              "javascript:alert(1)//http://a", "http://a/\nb", "http://a/\x7F"}) {
    EXPECT_FALSE(IsWebAddress(address)) << address;
  }
}

TEST(WebAddressTest, TheLogSeesNothingPrivate) {
  EXPECT_EQ(AddressForLog("https://name:word@server/a/b.mp3?token=1#c"), "https://server/a/b.mp3");
  EXPECT_EQ(AddressForLog("https://server/@name"), "https://server/@name");
}

}  // namespace
}  // namespace quorli
