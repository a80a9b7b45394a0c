#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/server/test_client.h"

namespace quorli {
namespace {

class Items : public testing::Test {
 protected:
  std::string CoinsOf(const TestClient& client) {
    return TextAt(client.Call("getUserData"), "user/coins");
  }
  DocNode Buy(const char* code, const char* quantity, const std::string& seen) {
    return guest.Call("buyItem", {{"type", "1"},
                                  {"sub_type", code},
                                  {"quantity", quantity},
                                  {"price", seen},
                                  {"ref_name", "範例"}});
  }
  DocNode Sell(const DocNode& bought, const char* quantity, const std::string& seen) {
    return guest.Call(
        "sellItem",
        {{"item_sn", TextAt(bought, "item/id")}, {"quantity", quantity}, {"ref_price", seen}});
  }

  ServerProcess server;
  TestClient guest = TestClient::Register(server, "guest@example.com");  // has 110 coins, 4 rods
};

TEST_F(Items, SharesAreBoughtAndSoldAtTheMarketsPrice) {
  EXPECT_EQ(StateOf(Buy("0000", "1", "999")), 11);
  EXPECT_EQ(StateOf(Buy("1006", "100", "999")), 5) << "too few coins";
  const DocNode bought = Buy("1006", "5", "999");
  const double cost = std::stod(TextAt(bought, "item/init_value"));
  EXPECT_GT(cost, 3);
  EXPECT_NEAR(std::stoi(TextAt(bought, "coins")), 110 - 5 * cost, 0.001) << "what was paid";
  EXPECT_EQ(StateOf(Sell(bought, "6", "0.01")), 11);
  EXPECT_EQ(TextAt(Sell(bought, "3", "0.01"), "item/quantity"), "2");
  const std::string coins = CoinsOf(guest);
  const DocNode rest = Sell(bought, "2", "0.01");
  EXPECT_EQ(TextAt(rest, "former_coins"), coins);
  EXPECT_EQ(TextAt(rest, "item/quantity"), "0");
  EXPECT_NEAR(std::stoi(TextAt(rest, "coins")), 110, 3 + cost) << "a new day may have begun";
  EXPECT_EQ(guest.Call("getItemList").Find("list"), nullptr);
}

TEST_F(Items, AnOrderIsFilledOnlyAtThePriceSeenOrABetterOne) {
  const DocNode bought = Buy("1006", "1", "999");
  for (const char* seen : {"0.01", "", "nan"})
    EXPECT_EQ(StateOf(Buy("1006", "1", seen)), 6) << seen;
  for (const char* seen : {"999", "nan"}) EXPECT_EQ(StateOf(Sell(bought, "1", seen)), 6) << seen;
  EXPECT_EQ(CoinsOf(guest), TextAt(bought, "coins"));

  // Wherever the price has gone since, it suits one of the two sides.
  const std::string price = TextAt(bought, "item/value");
  const auto trade = [&] {
    return StateOf(Buy("1006", "1", price)) == 1 || StateOf(Sell(bought, "1", price)) == 1;
  };
  EXPECT_TRUE(trade() || trade() || trade()) << "though it may move between the two orders";
}

TEST_F(Items, OnlyTheOwnerSendsForAnItem) {
  TestClient you(server);
  you.SignIn(1, server.Get("account"), server.Get("password"));
  const DocNode items = you.Call("getItemList");
  const std::vector<std::string> names = TextsOf(items, "list", "name");
  const std::string item =
      TextsOf(items, "list", "id").at(std::ranges::find(names, "手繪明信片") - names.begin());
  const Fields delivery{{"item_id", item}, {"recipient", "小雪"}, {"phone", "0912345678"}};
  EXPECT_EQ(StateOf(guest.Call("setItemDelivery", delivery)), 11);
  const auto expire = [&](const char* time) {
    server.Query("UPDATE item SET expired_time = " + std::string(time) + " WHERE id = " + item);
  };
  expire("unixepoch() - 1");
  EXPECT_EQ(StateOf(you.Call("setItemDelivery", delivery)), 10);
  expire("unixepoch() + 1000");
  EXPECT_EQ(StateOf(you.Call("setItemDelivery", delivery)), 1);
  expire("unixepoch() - 1");
  EXPECT_EQ(TextAt(you.Call("setItemDelivery", delivery), "info/recipient"), "小雪");
  EXPECT_THAT(TextsOf(you.Call("getItemDeliveryList"), "list", "item_id"), testing::Contains(item));
}

}  // namespace
}  // namespace quorli
