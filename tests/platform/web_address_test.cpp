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

TEST(WebAddressTest, HasAHostAPathAndAQuery) {
  struct Case {
    const char* address;
    const char* host;
    const char* path;
    const char* query;
  };
  const Case cases[] = {
      {"https://Server:8080/a/b.do?c=/d?e#f?g", "server:8080", "/a/b.do", "c=/d?e"},
      {"http://server", "server", "/", ""},
      {"http://server?a", "server", "/", "a"},
      {"http://server:80@elsewhere/@server", "elsewhere", "/@server", ""},
      {"http://elsewhere\\@server/", "elsewhere", "\\@server/", ""},
      {"file://server/a", "", "", ""}};
  for (const Case& c : cases) {
    const WebAddressParts parts = SplitWebAddress(c.address);
    EXPECT_EQ(parts.host, c.host) << c.address;
    EXPECT_EQ(parts.path, c.path) << c.address;
    EXPECT_EQ(parts.query, c.query) << c.address;
  }
}

TEST(WebAddressTest, TheEndingIsThatOfTheSavedFile) {
  for (const auto& [address, ending] :
       {std::pair("http://a/b.PDF?c.txt", "pdf"), std::pair("http://a/b.pdf/c", ""),
        std::pair("http://a/b%2Eex%65", "exe"), std::pair("http://a/b.exe%20", "exe"),
        std::pair("http://a/100%", ""), std::pair("http://a/", ""), std::pair("a.pdf", "")}) {
    EXPECT_EQ(GetExtension(address), ending) << address;
  }
}

TEST(WebAddressTest, TheLogSeesNothingPrivate) {
  EXPECT_EQ(AddressForLog("https://name:word@server/a/b.mp3?token=1#c"), "https://server/a/b.mp3");
  EXPECT_EQ(AddressForLog("https://server/@name"), "https://server/@name");
}

}  // namespace
}  // namespace quorli
