#include <gtest/gtest.h>

#include "tests/server/test_client.h"

namespace quorli {
namespace {

TEST(Gifts, ACodeIsGoodOnceForEach) {
  const ServerProcess server;
  const TestClient guest = TestClient::Register(server, "guest@example.com");
  const auto count_coins = [&] { return TextAt(guest.Call("getUserData"), "user/coins"); };
  const auto redeem = [&](const char* code, const char* flag) {
    return guest.Call("redeemCode", {{"code", code}, {"redeem", flag}});
  };
  EXPECT_EQ(StateOf(redeem("NOTHING", "0")), 11);
  EXPECT_EQ(TextAt(redeem("welcome", "0"), "event/coins"), "100");
  EXPECT_EQ(count_coins(), "110") << "only asked";
  EXPECT_EQ(StateOf(redeem("welcome", "1")), 1);
  EXPECT_EQ(StateOf(redeem("welcome", "1")), 3);
  EXPECT_EQ(count_coins(), "210");
  const DocNode gift = redeem("ISLAND88", "1");
  EXPECT_EQ(TextAt(gift, "event/item_list/name"), "島民貼紙");
  EXPECT_EQ(TextAt(guest.Call("getItemList"), "list/name"), "島民貼紙");
}

TEST(Gifts, HaveTheirPrice) {
  const ServerProcess server;
  const TestClient guest = TestClient::Register(server, "guest@example.com");
  const auto count_coins = [&] { return TextAt(guest.Call("getUserData"), "user/coins"); };
  EXPECT_EQ(TextAt(guest.Call("buyOneTimeUseEmoji", {{"emoji_id", "11"}, {"test", "1"}}), "price"),
            "5");
  EXPECT_EQ(count_coins(), "110");
  EXPECT_EQ(TextAt(guest.Call("buyOneTimeUseEmoji", {{"emoji_id", "11"}}), "emoji_id"), "11");
  EXPECT_EQ(count_coins(), "105");
}

}  // namespace
}  // namespace quorli
