/*
 * Plays the part of a shop and checks what the program makes of its notices. Each notice changes
 * the product's state and reaches the screens as an event, and a completed purchase is also
 * recorded and sent to the server. Further tests look up products by the ids of the two shops and
 * try the shop of a computer, where nothing can be bought.
 */
#include "app/backend/iap_manager.h"

#include "tests/app/backend/store_fixture.h"

namespace quorli {
namespace {

using enum UIEventId;
using testing::ElementsAre;

// Making one registers it as the shop that GetIAPManager returns. The using declarations make the
// notices public, so a test can call them as a real shop would.
class TestShop final : public IAP_Manager {
 public:
  bool RequestProducts() override { return true; }
  bool Buy(const std::string&) override { return true; }

  using IAP_Manager::OnProductReady;
  using IAP_Manager::OnPurchaseCancelled;
  using IAP_Manager::OnPurchased;
  using IAP_Manager::OnPurchaseFailed;
  using IAP_Manager::OnPurchaseRestored;
  using IAP_Manager::OnPurchaseStarted;
};

TEST_F(StoreTest, ScreensAndServerHearWhatTheShopSays) {
  SignIn();
  TakeEvents();
  TestShop shop;
  EXPECT_EQ(GetIAPManager(), &shop);
  IAP_Product product;
  product.id = "12";
  struct Case {
    // Points into the base class, because a name brought in by using still belongs to IAP_Manager.
    void (IAP_Manager::*notice)(IAP_Product&);
    UIEventId event;
    bool purchasing;
    bool owned;
  };
  const Case cases[] = {
      {&TestShop::OnProductReady, kProductReady, false, false},
      {&TestShop::OnPurchaseStarted, kPurchaseStarted, true, false},
      {&TestShop::OnPurchaseCancelled, kPurchaseCancelled, false, false},
      {&TestShop::OnPurchaseRestored, kPurchaseRestored, false, true},
      {&TestShop::OnPurchaseFailed, kPurchaseFailed, false, false},
  };
  // The same product goes through all cases, so their order matters: cancelling has to end the
  // purchase begun before it, and the failure has to take back what the restoring granted.
  for (const Case& c : cases) {
    (shop.*c.notice)(product);
    const std::vector<UIEvent> events = TakeEvents();
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0].id, c.event);
    EXPECT_EQ(events[0].value, 12);
    EXPECT_EQ(product.purchasing, c.purchasing);
    EXPECT_EQ(product.owned, c.owned);
  }
  EXPECT_TRUE(product.ready);

  product.receipt = "paid";
  shop.OnPurchased(product);
  EXPECT_TRUE(product.owned);
  EXPECT_THAT(TakeEventIds(), ElementsAre(kPurchaseCompleted));
  // The request is still unanswered, but the store has its record already.
  EXPECT_THAT(server_.waiting(), ElementsAre("addIAPRecord"));
  EXPECT_EQ(store_->iap_records.back().product_id, 12);
}

TEST_F(StoreTest, EachShopKnowsAProductByItsOwnId) {
  const auto product = MakeRef<IAP_Product>();
  product->apple_pid = "a.coins";
  product->google_pid = "g.coins";
  store_->iap_products.Add(product);
  EXPECT_EQ(FindIAPProductByApplePid("a.coins"), product);
  EXPECT_EQ(FindIAPProductByGooglePid("g.coins"), product);
  EXPECT_FALSE(FindIAPProductByApplePid("g.coins"));
}

TEST_F(StoreTest, ThisComputerSellsNothing) {
  IAP_ManagerImp shop;
  EXPECT_FALSE(shop.RequestProducts());
  EXPECT_FALSE(shop.Buy("12"));
  EXPECT_THAT(TakeEventIds(), ElementsAre(kNoticeRequested));
}

}  // namespace
}  // namespace quorli
