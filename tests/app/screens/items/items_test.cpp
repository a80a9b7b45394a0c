/*
 * Drives the item screen as a user would, through clicks and typed text, and checks both what is
 * on view and what the requests to the fake server carry. The fixture puts one item in the store,
 * enters frame_ from page_ and can answer the delivery list. The item's code and that list decide
 * whether a test meets an empty address form, a filled one, a read-only one or a code.
 */
#include "texts/items.h"

#include "app/screens/items/item_frame_ui.h"
#include "kit/base/presets/lookup_presets.h"
#include "tests/app/screens/page_fixture.h"
#include "texts/account.h"
#include "tools/viewer/sample_market.h"

namespace quorli {
namespace {

class ItemsTest : public PageTest {
 protected:
  // The address form picks its city and district by name, so the presets are loaded before a form
  // opens.
  ItemsTest() { LoadZipCodePresets(); }

  // The user has one unread item.
  void OpenGoods(const std::string& code, const std::string& deliveries = "") {
    EnterGoods(code);
    Answer("getItemDeliveryList", deliveries);
  }
  // Leaves getItemDeliveryList waiting, so that a test can click before the deliveries are known.
  void EnterGoods(const std::string& code) {
    const auto item = MakeRef<Item>();
    item->id = "5";
    item->name = "<b>Tea";
    item->redeem_code = code;
    store_.items.Add(item);
    Enter(frame_);
  }
  // The click gives the field the focus, and typing adds to what it holds: "1 Main St" and then
  // "5" make "1 Main St5".
  void Write(const std::string& field, const std::string& text) {
    Do("click=" + field);
    Do("type=" + text);
  }

  ItemFrameUI& frame_ = MakeChild<ItemFrameUI>(page_);
};

TEST_F(ItemsTest, AnAddressIsSentOnceItIsComplete) {
  OpenGoods("");
  Click(GetText(Text::ClaimItem));
  EXPECT_EQ(Sent("readItems", "item_sn"), "5");
  Write("RecipientEdit", "Ann");
  Write("PhoneEdit", "12");
  Click("SubmitButton");
  EXPECT_EQ(ReadMessage(), GetText(Text::InvalidPhoneNumber));
  Write("PhoneEdit", "0912-345");
  Click("CityDropButton");
  // Choosing the city leads straight on to its districts, without a click on another button.
  Click("台北市");
  Click("大安區");
  Click("SubmitButton");
  EXPECT_EQ(ReadMessage(), GetText(Text::EnterDeliveryAddress));
  Write("AddressEdit", "1 Main St");
  Click("SubmitButton");
  AnswerAll("getItemDeliveryList");
  EXPECT_EQ(Sent("setItemDelivery", "city"), "台北市");
  EXPECT_EQ(Sent("setItemDelivery", "district"), "大安區");
  // The answer carries the new delivery, tied to the item by item_id 5, and the item's button text
  // changes with it.
  Answer("setItemDelivery", R"("info":{"item_id":"5","recipient":"Ann"})");
  EXPECT_EQ(ReadMessage(), GetText(Text::DeliveryOrdered));
  stage_.Wait(1);
  EXPECT_TRUE(Sees(GetText(Text::DeliveryOpen)));
}

TEST_F(ItemsTest, WhoCorrectsAnAddressKeepsTheRestOfIt) {
  OpenGoods("", R"("list":[{"item_id":"5","recipient":"Ann","phone":"0912345678","city":"台北市",)"
                R"("district":"大安區","address":"1 Main St"}])");
  Click(GetText(Text::ShowItem));
  Write("AddressEdit", "5");
  Click("SubmitButton");
  AnswerAll("getItemDeliveryList");
  const std::pair<const char*, const char*> wanted[] = {{"recipient", "Ann"},
                                                        {"phone", "0912345678"},
                                                        {"city", "台北市"},
                                                        {"district", "大安區"},
                                                        {"address", "1 Main St5"}};
  for (const auto& [name, value] : wanted) EXPECT_EQ(Sent("setItemDelivery", name), value);
}

TEST_F(ItemsTest, AFormThatIsAskedForEarlyOpensWithTheKnownAddress) {
  EnterGoods("");
  Click(GetText(Text::ClaimItem));
  // The form was asked for before this answer, which still has to reach it.
  Answer("getItemDeliveryList", R"("list":[{"item_id":"5","recipient":"Ann"}])");
  stage_.Wait(1);
  EXPECT_TRUE(Sees("Ann"));
}

TEST_F(ItemsTest, WhatIsOnItsWayCanOnlyBeRead) {
  OpenGoods("", R"("list":[{"item_id":"5","recipient":"Ann","status":2}])");
  Click(GetText(Text::ShowItem));
  EXPECT_TRUE(Sees("Ann"));
  EXPECT_FALSE(Sees("SubmitButton"));
  EXPECT_FALSE(Sees("CityDropButton"));
}

TEST_F(ItemsTest, ACodeIsShownWithoutAFormAndCanBeRemoved) {
  OpenGoods("<i>42");
  Click(GetText(Text::ShowItem));
  EXPECT_TRUE(Sees("<i>42"));
  EXPECT_FALSE(Sees("RecipientEdit"));
  Press(OptionButton::kAction);
  // Reading the question also confirms it, so removeItem is waiting right afterwards.
  EXPECT_EQ(ReadMessage(), GetText(Text::AskRemoveItem));
  Answer("removeItem");
  stage_.Wait(1);
  Answer("getItemDeliveryList");
  EXPECT_TRUE(Sees(GetText(Text::NoItems)));
}

TEST_F(ItemsTest, APoolShowsItsPrizesInsteadOfTheUsersOwn) {
  const SampleMarket market;
  const auto pool = MakeRef<Pool>();
  const auto prize = MakeRef<PoolPrize>();
  prize->name = "Cake";
  pool->prizes.Add(prize);
  frame_.SetTarget(pool);
  // The user owns an item too; without it, the missing ClaimItem text would prove nothing about
  // the pool.
  store_.items.Add(MakeRef<Item>());
  Enter(frame_);
  Click("PageButton2");
  EXPECT_TRUE(Sees("Cake"));
  EXPECT_FALSE(Sees(GetText(Text::ClaimItem)));
  EXPECT_FALSE(Sees("PageButton4"));
}

TEST_F(ItemsTest, WithoutAStockServiceThereAreOnlyGoods) {
  Enter(frame_);
  EXPECT_FALSE(Sees("股票"));
  ASSERT_TRUE(server_.Find("getItemDeliveryList"));
  Answer("getItemDeliveryList");
  EXPECT_TRUE(Sees(GetText(Text::NoItems)));
}

}  // namespace
}  // namespace quorli
