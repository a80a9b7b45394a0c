#include <gtest/gtest.h>

#include "tests/server/test_client.h"

namespace quorli {
namespace {

TEST(Fishing, ACatchCostsOneRodAndStaysUntilItIsBoughtOrPutBack) {
  const ServerProcess server;
  // Has 110 coins and 4 rods.
  const TestClient guest = TestClient::Register(server, "guest@example.com");
  const std::string pool = TextAt(guest.Post("getPoolList", {}), "list/id");
  const auto cast = [&] { return guest.Call("drawPrize", {{"pool_sn", pool}}); };
  for (const char* rods : {"3", "2", "1", "0"}) {
    const DocNode drawn = cast();
    EXPECT_EQ(TextAt(drawn, "rods"), rods);
    if (!drawn.Find("item")) continue;
    const DocNode again = cast();
    EXPECT_EQ(TextAt(again, "rods"), rods);
    const std::string id = TextAt(drawn, "item/id");
    EXPECT_EQ(TextAt(again, "item/id"), id);

    // The client's price is not asked for.
    const Fields cheap{{"type", "0"}, {"quantity", "1"}, {"price", "0.01"}, {"ref_name", "x"}};
    const DocNode bought = guest.Call("buyItem", cheap);
    if (StateOf(bought) == 1) {
      EXPECT_LT(std::stoi(TextAt(bought, "coins")), 110);
    } else {
      EXPECT_EQ(StateOf(guest.Call("removeItem", {{"item_sn", id}})), 1);
    }
    EXPECT_EQ(StateOf(guest.Call("buyItem", cheap)), 11) << "one catch, one purchase";
  }
  EXPECT_EQ(StateOf(cast()), 3);
}

}  // namespace
}  // namespace quorli
