#include <gmock/gmock.h>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class Purchases : public ChannelTest {
 protected:
  Purchases() {
    EXPECT_EQ(StateOf(owner.Call("submitChannel", {{"name", "x"}, {"price", "199"}})), 942)
        << "where should the money go?";
    EXPECT_EQ(StateOf(owner.Call("setPayeeData", {{"accountType", "1"}, {"recipient", "許庭瑜"}})),
              1);
    paid = Create({{"price", "199"}});
  }

  std::string paid;
};

TEST_F(Purchases, PhotosOfAPayeeStayUntilThereAreOthers) {
  const auto send = [&](const std::string& id_photo, const std::string& bank_photo) {
    const DocNode answer = owner.Call(
        "setPayeeData", {{"accountType", "1"}, {"idImage", id_photo}, {"bankImage", bank_photo}});
    return TextAt(answer, "payee/idImage") + " " + TextAt(answer, "payee/accountImage");
  };
  EXPECT_EQ(send("http://a/1", ""), "http://a/1 ");
  EXPECT_EQ(send("", "http://a/2"), "http://a/1 http://a/2");
  EXPECT_EQ(send("http://a/3", ""), "http://a/3 http://a/2");
}

TEST_F(Purchases, ASubscriptionIsPaidOnItsPage) {
  const Fields wanted{{"channel_sn", paid}};
  EXPECT_EQ(StateOf(guest.Call("joinChannel", wanted)), 10);
  const std::string page = TextAt(guest.Call("addSubscription", wanted), "url");
  EXPECT_THAT(Fetch(server, page), HasSubstr("199 元"));
  EXPECT_EQ(guest.Call("getSubscribeList").Find("list"), nullptr) << "not paid yet";

  EXPECT_THAT(Press(server, page, "pay=1"), HasSubstr("memberPurchase.do?status=1"));
  for (const char* button : {"pay=1", "pay=0"}) {
    EXPECT_THAT(Press(server, page, button), HasSubstr("status=1")) << "it has been paid";
  }
  EXPECT_THAT(Fetch(server, page), Not(HasSubstr("199 元"))) << "once is enough";
  EXPECT_EQ(StateOf(guest.Call("joinChannel", wanted)), 1);
  EXPECT_EQ(StateOf(guest.Call("addSubscription", wanted)), 4);
  const DocNode list = guest.Call("getSubscribeList");
  EXPECT_THAT(TextsOf(list, "list", "status"), ElementsAre("1"));

  const Fields cancel{{"subscriptionId", TextAt(list, "list/id")}};
  EXPECT_EQ(StateOf(stranger.Call("cancelSubscription", cancel)), 11);
  EXPECT_EQ(StateOf(guest.Call("cancelSubscription", cancel)), 1);
  EXPECT_EQ(StateOf(guest.Call("cancelSubscription", cancel)), 903);
  EXPECT_EQ(StateOf(guest.Call("recoverSubscription", wanted)), 1) << "it runs to its end";

  const DocNode summary = owner.Call("getSubscribeSummaryList", {{"channel_sn", paid},
                                                                 {"types", "15"},
                                                                 {"group_type", "2"},
                                                                 {"start_time", "2024/1/1 0:0:0"},
                                                                 {"end_time", "2037/1/1 0:0:0"}});
  EXPECT_EQ(TextAt(summary, "cur_subscribers"), "1");
  EXPECT_THAT(TextsOf(summary, "list", "type"), ElementsAre("0", "2"));
}

TEST_F(Purchases, AnOrderThatWasReplacedTakesNoMoney) {
  const std::string old = TextAt(guest.Call("addSubscription", {{"channel_sn", paid}}), "url");
  const std::string page = TextAt(guest.Call("addSubscription", {{"channel_sn", paid}}), "url");
  EXPECT_THAT(Press(server, old, "pay=1"), HasSubstr("status=0"));
  EXPECT_THAT(Press(server, page, "pay=1"), HasSubstr("status=1"));
}

// The example community sells this channel for 990, or for 30 % less with a code, and together with
// its class for 1190.
TEST_F(Purchases, ACombinationBringsOneTicket) {
  const std::string channel =
      TextAt(guest.Call("searchChannels", {{"filter", "K 線"}}), "channel_list/id");
  const Fields cheaper{{"channel_sn", channel}, {"discount_code", "HELLO"}};
  EXPECT_THAT(Fetch(server, TextAt(guest.Call("addSubscription", cheaper), "url")),
              HasSubstr("693 元"));
  const Fields both{{"channel_sn", channel}, {"use_combo", "1"}};
  guest.Call("addSubscription", both);
  const std::string page = TextAt(guest.Call("addSubscription", both), "url");
  EXPECT_THAT(Fetch(server, page), testing::AllOf(HasSubstr("1190 元"), HasSubstr("看懂一根")));
  EXPECT_THAT(Press(server, page, "pay=1"), HasSubstr("status=3"));
  EXPECT_THAT(TextsOf(guest.Call("getSubscribeList"), "list", "cost"), ElementsAre("990"));
  EXPECT_THAT(TextsOf(guest.Call("getScheduleTicketList"), "list", "cost"), ElementsAre("200"));
}

TEST_F(Purchases, WhoDoesntPayGetsNothing) {
  const std::string page = TextAt(guest.Call("addSubscription", {{"channel_sn", paid}}), "url");
  EXPECT_THAT(Press(server, page, "pay=0"), HasSubstr("status=0"));
  EXPECT_EQ(StateOf(guest.Call("joinChannel", {{"channel_sn", paid}})), 10);
  EXPECT_EQ(
      StateOf(guest.Call("addSubscription", {{"channel_sn", paid}, {"discount_code", "HELLO"}})),
      901)
      << "it is for another channel";
}

TEST_F(Purchases, ReceiptsMustBeKnown) {
  EXPECT_EQ(TextAt(guest.Call("getIAPList"), "list/product_type"), "1");
  EXPECT_EQ(StateOf(guest.Call("addIAPRecord", {{"product_id", "1"}, {"receipt", "mine"}})), 3);
}

}  // namespace
}  // namespace quorli
