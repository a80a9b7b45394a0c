/*
 * Plays purchases of channels and classes, and the list of subscriptions, against a test server
 * and a sample browser. An order is answered with a page to pay on. The dialog then waits for the
 * page's report, which EndPayment posts as an event, and for the server's list, without which the
 * payment doesn't count. Tests therefore order first, then end the payment or close the browser,
 * and then answer the list. The result stays empty while the dialog is open.
 */
#include "app/screens/shop/purchase_ui.h"

#include "app/backend/product_preset.h"
#include "app/screens/shop/subscribe_list_ui.h"
#include "tests/app/screens/page_fixture.h"
#include "texts/classes.h"
#include "texts/shop.h"
#include "tools/viewer/sample_services.h"

namespace quorli {
namespace {

using testing::HasSubstr;

// Status 0 is an order that waits for its payment. kPaid lists the same subscription with status
// 1.
constexpr char kOrder[] = R"("url":"http://pay.example/1",
    "subscription":{"id":"s","channel_id":"7","type":3,"cost":199,"status":0})";
constexpr char kPaid[] = R"("list":[{"id":"s","channel_id":"7","type":3,"cost":199,"status":1}])";

class PurchaseTest : public PageTest {
 protected:
  PurchaseTest() {
    channel_->id = "7";
    channel_->price = 199;
    channel_->discount_schedule_id = "9";
    store_.channels.Add(channel_);
  }
  ~PurchaseTest() override { RemoveServices(); }

  void Show() {
    result_.reset();
    page_.ShowDialog(purchase_, [this](DialogResult result) { result_ = result; });
    stage_.Wait(0.5f);
  }
  void Order() {
    purchase_.SetChannel(channel_);
    Show();
    Do("click=BuyButton");
    Answer("addSubscription", kOrder);
  }
  // The wait lets the stage handle the posted event before a test checks its effects.
  void EndPayment(int status) {
    stage_.manager().PostEvent(UIEventId::kPaymentFinished, status, false);
    stage_.Wait(0.1f);
  }

  SampleBrowser& browser_ = InstallSample<SampleBrowser>();
  RefPtr<Channel> channel_ = MakeRef<Channel>();
  PurchaseUI& purchase_ = MakeChild<PurchaseUI>(page_);
};

TEST_F(PurchaseTest, APaymentCountsOnceTheServerConfirmsIt) {
  Order();
  EXPECT_EQ(browser_.page, "http://pay.example/1");
  EndPayment(1);
  EXPECT_EQ(ReadMessage(), "");
  Answer("getSubscribeList", kPaid);
  EXPECT_EQ(ReadMessage(), GetText(Text::SubscriptionPaid));
  EXPECT_EQ(result_, DialogResult::kOk);
  EXPECT_FALSE(channel_->NeedsPayment());
}

TEST_F(PurchaseTest, APaymentThatNoPageReportsCountsToo) {
  Order();
  browser_.Close();
  const auto& pending = *purchase_.Require<KW_Label>("PendingLabel");
  EXPECT_EQ(pending.caption(), GetText(Text::PaymentNotConfirmed));
  // Without a report from a page the dialog asks for the list by itself, and asks again after an
  // answer without the subscription or a failure. Each round comes within the 4 seconds waited
  // here.
  stage_.Wait(4);
  Answer("getSubscribeList");
  EXPECT_EQ(result_, std::nullopt);
  EXPECT_EQ(pending.caption(), GetText(Text::PaymentPending));
  stage_.Wait(4);
  server_.Fail("getSubscribeList");
  stage_.Wait(0.1f);
  EXPECT_EQ(pending.caption(), GetText(Text::PaymentNotConfirmed));
  stage_.Wait(4);
  Answer("getSubscribeList", kPaid);
  EXPECT_EQ(result_, DialogResult::kOk) << "also if nobody reads the message";
  EXPECT_EQ(ReadMessage(), GetText(Text::SubscriptionPaid));
}

TEST_F(PurchaseTest, APaymentCountsThoughTheLineWasGoneWhenItEnded) {
  Order();
  stage_.Wait(4);
  // This list is answered before the payment ends, so it says nothing about how it ended.
  Answer("getSubscribeList");
  EndPayment(1);
  EXPECT_TRUE(Sees(GetText(Text::PaymentNotConfirmed))) << "nobody should pay again";
  // A new order would have the same name, so the request itself is compared: once while the list
  // is awaited and once after it has failed. In both cases the button mustn't order again, or the
  // user could pay twice.
  const HTTPRequest* const order = server_.Find("addSubscription");
  for (const bool has_failed : {false, true}) {
    if (has_failed) server_.Fail("getSubscribeList");
    stage_.Wait(has_failed ? 4 : 1);
    Do("click=BuyButton");
    EXPECT_EQ(server_.Find("addSubscription"), order);
  }
  EXPECT_EQ(result_, std::nullopt);
  Answer("getSubscribeList", kPaid);
  EXPECT_EQ(result_, DialogResult::kOk);
  EXPECT_EQ(ReadMessage(), GetText(Text::SubscriptionPaid));
}

TEST_F(PurchaseTest, NobodyReadsThatTheyHavePaidForAClassThatBecameFree) {
  const auto schedule = MakeRef<Schedule>();
  schedule->id = "9";
  schedule->price = 300;
  purchase_.SetSchedule(schedule);
  Show();
  Do("click=BuyButton");
  Answer("signupSchedule", R"("url":"http://pay.example/1",
         "ticket":{"id":"t","schedule_id":"9","cost":300,"status":0})");
  // The class was ordered for 300 and becomes free before the payment ends. The ticket then costs
  // 0, so the message speaks of signing up and not of paying.
  schedule->price = 0;
  EndPayment(2);
  Answer("getScheduleTicketList", R"("list":[{"id":"t","schedule_id":"9","cost":0,"status":1}])");
  EXPECT_EQ(ReadMessage(), GetText(Text::SignedUpForClass));
}

TEST_F(PurchaseTest, APageThatOnlyPretendsBuysNothing) {
  Order();
  EndPayment(1);
  // Here the list is answered after the page's report and lacks the subscription, which closes the
  // dialog unpaid. Without a report the same answer leaves it waiting.
  Answer("getSubscribeList");
  EXPECT_EQ(ReadMessage(), GetText(Text::PaymentNotConfirmed));
  EXPECT_EQ(result_, DialogResult::kClose);
  EXPECT_TRUE(channel_->NeedsPayment());
}

TEST_F(PurchaseTest, ADoubleClickOrdersOnceAndAClosedPageCanBeOpenedAgain) {
  Order();
  const HTTPRequest* const first = server_.Find("addSubscription");
  Do("click=BuyButton");
  EXPECT_EQ(server_.Find("addSubscription"), first);

  browser_.Close();
  stage_.Wait(2);
  EXPECT_TRUE(Sees("PendingLabel"));
  // With the browser closed the button may order again, though the first order is still shown as
  // pending.
  Do("click=BuyButton");
  const HTTPRequest* const second = server_.Find("addSubscription");
  Do("click=BuyButton");
  EXPECT_EQ(server_.Find("addSubscription"), second);
  Answer("addSubscription", kOrder);
  EndPayment(0);
  EXPECT_EQ(ReadMessage(), GetText(Text::NotPaid));
  EXPECT_EQ(result_, DialogResult::kClose);
}

TEST_F(PurchaseTest, AWrongCodeCanBeFollowedByOneThatPaysEverything) {
  const auto schedule = MakeRef<Schedule>();
  schedule->id = schedule->discount_schedule_id = "9";
  schedule->price = 300;
  purchase_.SetSchedule(schedule);
  Show();
  const auto enter_code = [&](const std::string& code) {
    // Clicking the label starts with an empty field, as FREE is later sent alone and not behind
    // WRONGER.
    Click("DiscountLabel");
    Do("type=" + code);
    Do("key=enter");
    stage_.Wait(0.1f);
    EXPECT_EQ(Sent("signupSchedule", "discount_code"), code);
  };
  enter_code("WRONG");
  Answer("signupSchedule", R"("state":901)");
  EXPECT_EQ(ReadMessage(), GetText(Text::NoSuchDiscountCode));
  Do("type=ER");  // the code is still there
  Do("key=enter");
  EXPECT_EQ(Sent("signupSchedule", "discount_code"), "WRONGER");
  Answer("signupSchedule", R"("state":0)");
  ReadMessage();
  schedule->ex_schedule_name = "Stew";
  // This time the server refuses the class itself, and the message needs the name of the other
  // one.
  Click("BuyButton");
  Answer("signupSchedule", R"("state":6)");
  EXPECT_EQ(ReadMessage(), GetText(Text::ClassSoldElsewhere, "Stew"));
  enter_code("FREE");
  // A ticket that comes with status 1 and without a url needs no payment, so the browser gets no
  // page.
  Answer("signupSchedule", R"("ticket":{"id":"t","schedule_id":"9","cost":0,"status":1})");
  EXPECT_EQ(ReadMessage(), GetText(Text::SignedUpForClass));
  EXPECT_EQ(result_, DialogResult::kOk);
  EXPECT_EQ(browser_.page, "");
}

TEST_F(PurchaseTest, ACodeAlsoCountsForAChannel) {
  purchase_.SetChannel(channel_);
  Show();
  Click("DiscountLabel");
  Do("type=HALF");
  Do("key=enter");
  stage_.Wait(0.1f);
  EXPECT_EQ(Sent("addSubscription", "discount_code"), "HALF");
}

TEST_F(PurchaseTest, AnAccountOfAnotherAppStandsInForPaying) {
  const auto product = MakeRef<ExAppProduct>();
  product->app_id = 2;
  channel_->exapp_products.Add(product);
  purchase_.SetChannel(channel_);
  Show();
  Click("ExAppButton");
  Do("type=ann");
  Click("LoginButton");
  EXPECT_EQ(server_.Find("add3rdPartySubscription"), nullptr);
  Do("click=PassEdit");
  Do("type=secret");
  Click("LoginButton");
  Answer("add3rdPartySubscription", R"("state":6)");
  EXPECT_EQ(ReadMessage(), GetText(Text::WrongOtherLogin));
  // The account is still in its field after the refusal, so a click alone sends it again.
  Click("LoginButton");
  EXPECT_EQ(Sent("add3rdPartySubscription", "account"), "ann");
  Answer("add3rdPartySubscription",
         R"("subscription":{"id":"s","channel_id":"7","type":3,"status":8})");
  EXPECT_EQ(ReadMessage(), GetText(Text::Subscribed));
  EXPECT_EQ(result_, DialogResult::kOk);
}

TEST_F(PurchaseTest, AProductOnlyShowsItsPrice) {
  ProductPreset product;
  product.pay_amount = 590;
  purchase_.SetProduct(product, channel_);
  Show();
  EXPECT_FALSE(Sees("DiscountLabel"));
  Click(FormatPrice(590, /*is_paid_once=*/false));
  EXPECT_EQ(server_.Find("addSubscription"), nullptr);
}

TEST_F(PurchaseTest, ASubscriptionIsOverWhileItsOwnerIsBlocked) {
  Enter(MakeChild<SubscribeListUI>(page_));
  // Everything but status 9 speaks for a running subscription: it renews and ends in 2098. The
  // status wins, so neither the date nor the button to cancel is shown.
  Answer("getSubscribeList", R"("list":[{"id":"s","channel_id":"7","channel_name":"Books","type":1,
      "status":9,"auto_renewal":1,"end_time":"2098/12/31 10:0:0"}])");
  EXPECT_TRUE(Sees(GetText(Text::SubscriptionClosed)));
  EXPECT_FALSE(Sees("2098") || Sees("取消訂閱"));
  EXPECT_TRUE(channel_->NeedsPayment());
}

TEST_F(PurchaseTest, OnlyARenewingSubscriptionCanBeCancelled) {
  Enter(MakeChild<SubscribeListUI>(page_));
  Answer("getSubscribeList", R"("list":[{"id":"s","channel_name":"Books","type":1,"cost":199,
      "status":1,"auto_renewal":1,"end_time":"2098/12/31 10:0:0"}])");
  const Subscription renewing = *store_.subscriptions.At(0);
  // Each change takes away one condition for the button, and is made to a fresh copy so that they
  // don't add up. Years in std::tm count from 1900, so 100 is the year 2000, which is past.
  const std::function<void(Subscription&)> changes[] = {
      [](Subscription& s) { s.auto_renewal = false; },
      [](Subscription& s) { s.status = SubscriptionStatus::kGranted; },
      [](Subscription& s) { s.type = SubscriptionType::kEndless; },
      [](Subscription& s) { s.end_time.tm_year = 100; }};
  for (const auto& change : changes) {
    const auto other = MakeRef<Subscription>(renewing);
    change(*other);
    EXPECT_EQ(SubscriptionItem(other).button, ItemButton::kNone);
  }

  Click("取消訂閱");
  Click("OkButton");
  EXPECT_EQ(Sent("cancelSubscription", "subscriptionId"), "s");
  Answer("cancelSubscription");
  // The subscription ends on 2098/12/31, so the day named is the one after, 2099/1/1.
  EXPECT_THAT(ReadMessage(), AllOf(HasSubstr("2099/1/1"), HasSubstr("之後可以再訂閱")));
}

}  // namespace
}  // namespace quorli
