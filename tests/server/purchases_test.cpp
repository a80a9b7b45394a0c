/*
 * Follows purchases from the order to the end of what was bought: subscriptions, classes and both
 * together. An order gives the address of a payment page, Fetch shows that page, and Press sends
 * its button and gives the page or address that follows. Between these steps the tests change
 * prices, dates or rights, or move times in the tables with SQL, and then check that nobody pays
 * for something they can't use or didn't see. What was paid is looked up in the lists of
 * subscriptions and tickets. The owner's payee data come first, as nothing can be sold without
 * them.
 */
#include <gmock/gmock.h>

#include <functional>

#include "kit/base/date_time.h"
#include "kit/base/value_text.h"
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

  // A class of the owner, with its id at the end.
  Fields Plan(const std::string& place, const char* price, const std::string& time = "2090/1/1",
              const char* days = "0") {
    // Tests change these fields by their place: 2 is the price, 3 the start, 4 the days and 5, the
    // last, the id. A new field has to go after them, and then back() isn't the id any more.
    Fields lesson{{"channel_sn", place}, {"name", "課"}, {"price", price}, {"start_time", time}};
    lesson.emplace_back("valid_days", days);
    // The id is added after the class was made. So the first call creates it, and sending the
    // returned fields again changes the same class.
    lesson.emplace_back("schedule_sn", TextAt(owner.Call("submitSchedule", lesson), "schedule/id"));
    return lesson;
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
  // An empty photo leaves the one sent before as it was. The answer calls the second photo
  // accountImage, though it is sent as bankImage.
  EXPECT_EQ(send("", "http://a/2"), "http://a/1 http://a/2");
  EXPECT_EQ(send("http://a/3", ""), "http://a/3 http://a/2");
}

TEST_F(Purchases, ASubscriptionIsPaidOnItsPage) {
  const Fields wanted{{"channel_sn", paid}};
  EXPECT_EQ(StateOf(guest.Call("joinChannel", wanted)), 10);
  const std::string page = TextAt(guest.Call("addSubscription", wanted), "url");
  // Dropping the first seven digits leaves the last three, which is all of the number that the
  // page may show.
  const std::string digits = guest.phone().substr(7);
  EXPECT_THAT(Fetch(server, page),
              testing::AllOf(HasSubstr("付款 199 元"),
                             HasSubstr("<b>guest@example.com，手機末三碼 " + digits + "</b>")));
  // Without a confirmed phone the page must name the buyer by the mailbox alone. This changes
  // every user, which does no harm here.
  server.Query("UPDATE user SET confirmed_phone = '', confirmed_mailbox = 'guest@example.com'");
  EXPECT_THAT(Fetch(server, page), HasSubstr("<b>guest@example.com</b>"));
  EXPECT_EQ(guest.Call("getSubscribeList").Find("list"), nullptr) << "not paid yet";

  EXPECT_THAT(Press(server, page, "pay=1"), HasSubstr("memberPurchase.do?status=1"));
  // Once it is paid, neither button changes anything, and both lead to the same address as the
  // payment did.
  for (const char* button : {"pay=1", "pay=0"}) {
    EXPECT_THAT(Press(server, page, button), HasSubstr("status=1")) << "it has been paid";
  }
  EXPECT_THAT(Fetch(server, page), HasSubstr("這筆付款完成了")) << "once is enough";
  EXPECT_EQ(StateOf(guest.Call("joinChannel", wanted)), 1);
  EXPECT_EQ(StateOf(guest.Call("addSubscription", wanted)), 4);
  const DocNode list = guest.Call("getSubscribeList");
  EXPECT_THAT(TextsOf(list, "list", "status"), ElementsAre("1"));

  const Fields cancel{{"subscriptionId", TextAt(list, "list/id")}};
  EXPECT_EQ(StateOf(stranger.Call("cancelSubscription", cancel)), 11);
  // The subscription ended three days ago but renews itself, so cancelling now must first count
  // the month that began then. That leaves the 28 to 31 days of a month less three. Whole days are
  // counted, so a month of 28 gives 24 as soon as a second has passed, and one of 31 gives 27.
  server.Query("UPDATE subscription SET end_time = unixepoch() - 3 * 86400");
  EXPECT_EQ(StateOf(guest.Call("cancelSubscription", cancel)), 1);
  // What was cancelled can't be cancelled a second time, and that has a state of its own.
  EXPECT_EQ(StateOf(guest.Call("cancelSubscription", cancel)), 903);
  EXPECT_EQ(StateOf(guest.Call("recoverSubscription", wanted)), 1)
      << "it runs to the end of the month that has begun";
  EXPECT_EQ(server.Query("SELECT (end_time - unixepoch()) / 86400 BETWEEN 24 AND 28 "
                         "FROM subscription WHERE status = 4"),
            "1\n");

  const DocNode summary = owner.Call("getSubscribeSummaryList", {{"channel_sn", paid},
                                                                 {"types", "15"},
                                                                 {"group_type", "2"},
                                                                 {"start_time", "2024/1/1 0:0:0"},
                                                                 {"end_time", "2037/1/1 0:0:0"}});
  EXPECT_EQ(TextAt(summary, "cur_subscribers"), "1");
  EXPECT_THAT(TextsOf(summary, "list", "type"), ElementsAre("0", "2"));
}

// Whoever opens the page may be somebody else than the buyer, and has seen neither's words before.
TEST_F(Purchases, NobodySpeaksAsThePaymentPage) {
  guest.Call("modifyUserData", {{"name", "小雪（xue@example.com）"}});
  owner.Call("submitChannel", {{"channel_sn", paid},
                               {"is_public", "1"},
                               {"price", "199"},
                               {"name", "免費」不會扣款。「是"}});
  const std::string page = TextAt(guest.Call("addSubscription", {{"channel_sn", paid}}), "url");
  // The brackets inside the name are changed from 「」 to 『』, so the name can't seem to end where
  // the page quotes it. The bdi element keeps its writing direction from spreading to the words
  // around it. The buyer's own name, which holds a foreign address, is left out.
  EXPECT_THAT(Fetch(server, page), testing::AllOf(HasSubstr("「<bdi>免費』不會扣款。『是</bdi>」"),
                                                  Not(HasSubstr("xue@example.com"))));
}

TEST_F(Purchases, AnOrderThatWasReplacedTakesNoMoney) {
  // A second order for the same thing takes the place of the first, whose page then leads to
  // status 0.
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
  // 30 % less than 990 is 693.
  EXPECT_THAT(Fetch(server, TextAt(guest.Call("addSubscription", cheaper), "url")),
              HasSubstr("693 元"));
  const Fields both{{"channel_sn", channel}, {"use_combo", "1"}};
  // The combination is ordered twice, so the order that was replaced would show up as a second
  // ticket if it were left behind.
  guest.Call("addSubscription", both);
  const std::string page = TextAt(guest.Call("addSubscription", both), "url");
  EXPECT_THAT(Fetch(server, page), testing::AllOf(HasSubstr("1190 元"), HasSubstr("看懂一根")));
  EXPECT_THAT(Press(server, page, "pay=1"), HasSubstr("status=3"));
  // The total of 1190 is split: 990 is noted for the subscription, and the remaining 200 for the
  // ticket.
  EXPECT_THAT(TextsOf(guest.Call("getSubscribeList"), "list", "cost"), ElementsAre("990"));
  EXPECT_THAT(TextsOf(guest.Call("getScheduleTicketList"), "list", "cost"), ElementsAre("200"));

  // With 100 % off there is no page to press. The order itself must then give the ticket, which
  // has status 1 at once.
  server.Query("INSERT INTO discount VALUES ('" + channel + "', 'GIFT', 100)");
  Fields given = both;
  given.emplace_back("discount_code", "GIFT");
  EXPECT_EQ(TextAt(stranger.Call("addSubscription", given), "url"), "") << "nothing is to be paid";
  EXPECT_THAT(TextsOf(stranger.Call("getScheduleTicketList"), "list", "status"), ElementsAre("1"));
}

TEST_F(Purchases, TheClassOfACombinationCostsTheSameWhateverTheCommunityDoes) {
  const std::string lesson = Plan(paid, "200").back().second;
  const Fields both{{"channel_sn", paid}, {"use_combo", "1"}};
  EXPECT_EQ(StateOf(guest.Call("addSubscription", both)), 11) << "there is none";
  // The channel costs 199, so the class has a share of 349 - 199 = 150 in the combination.
  server.Query("UPDATE channel SET combo_schedule_price = 349, discount_schedule_id = '" + lesson +
               "' WHERE id = '" + paid + "'");
  // The share of 150 stays when the price of the community changes: 400 + 150 = 550 and 50 + 150 =
  // 200.
  for (const auto& [price, total] : {std::pair("400", "550"), std::pair("50", "200")}) {
    const DocNode changed =
        owner.Call("submitChannel",
                   {{"channel_sn", paid}, {"name", "x"}, {"is_public", "1"}, {"price", price}});
    EXPECT_EQ(TextAt(changed, "channel/combo_schedule_price"), total);
    EXPECT_THAT(Fetch(server, TextAt(guest.Call("addSubscription", both), "url")),
                HasSubstr(total + std::string(" 元")));
  }
}

TEST_F(Purchases, WhoDoesntPayGetsNothing) {
  const std::string page = TextAt(guest.Call("addSubscription", {{"channel_sn", paid}}), "url");
  EXPECT_THAT(Press(server, page, "pay=0"), HasSubstr("status=0"));
  const std::string old = TextAt(guest.Call("addSubscription", {{"channel_sn", paid}}), "url");
  // 90000 seconds are 25 hours. An order as old as that takes no money any more.
  server.Query("UPDATE payment SET create_time = create_time - 90000");
  EXPECT_THAT(Press(server, old, "pay=1"), HasSubstr("status=0")) << "the price may be another";
  EXPECT_EQ(StateOf(guest.Call("joinChannel", {{"channel_sn", paid}})), 10);
  EXPECT_EQ(
      StateOf(guest.Call("addSubscription", {{"channel_sn", paid}, {"discount_code", "HELLO"}})),
      901)
      << "it is for another channel";
}

// Whatever would keep somebody from using what they buy.
struct Obstacle {
  const char* what;
  bool is_class;
  const char* call;  // of the owner
  Fields fields;
  const char* change;  // for what no call does
  int state;           // of the next order
};

// The community is found by its price of 199, so this works only for those with that price.
// REPLACE is used because the guest may have a row there already.
constexpr char kMakeManager[] =
    "REPLACE INTO member (channel_id, uid, is_proxy) SELECT channel.id, login.uid, 1 "
    "FROM channel, login WHERE price = 199 AND aid = 'guest@example.com'";
// A submitChannel without is_public makes the community private, and one without a price makes it
// free. A class takes an hour, so a start 4000 seconds ago is 400 seconds past its end. Paying
// once and for all is the one case where a new order succeeds, though the old one must still fail.
const Obstacle kObstacles[] = {
    {"blocked", false, "channelBlockUser", {}, "", 10},
    {"blocked from its class", true, "channelBlockUser", {}, "", 10},
    {"closed", false, "leaveChannel", {}, "", 11},
    {"private now", false, "submitChannel", {{"name", "x"}, {"price", "199"}}, "", 10},
    {"free now", false, "submitChannel", {{"name", "x"}, {"is_public", "1"}}, "", 12},
    {"free now, and sold by another app",
     false,
     "submitChannel",
     {{"name", "x"}, {"is_public", "1"}},
     "INSERT INTO ex_product SELECT id, 1, '', '' FROM channel",
     12},
    {"paid once and for all now",
     false,
     "submitChannel",
     {{"name", "x"}, {"is_public", "1"}, {"price", "199"}, {"pay_type", "2"}},
     "",
     1},
    {"closed with its classes", true, "leaveChannel", {}, "", 11},
    {"private with its classes", true, "submitChannel", {{"name", "x"}, {"price", "199"}}, "", 10},
    {"called off", true, "setScheduleStatus", {{"status", "3"}}, "", 11},
    {"over", true, "setScheduleStatus", {{"status", "2"}}, "", 11},
    {"past its end",
     true,
     "",
     {},
     "UPDATE schedule SET start_time = unixepoch() - 4000 WHERE price = 199",
     11},
    {"too late", true, "", {}, "UPDATE schedule SET book_time = unixepoch() - 1", 10},
    {"free for managers", false, "", {}, kMakeManager, 4},
    {"free for its managers", true, "", {}, kMakeManager, 4},
};

TEST_F(Purchases, WhatCannotBeUsedIsNeitherOrderedNorPaid) {
  for (const Obstacle& obstacle : kObstacles) {
    SCOPED_TRACE(obstacle.what);
    // Every round has its own community and class. The block or closing of an earlier round would
    // otherwise stop the next order too.
    const std::string place = Create({{"price", "199"}});
    const std::string lesson = Plan(place, "199").back().second;
    const auto order = [&] {
      return guest.Call(obstacle.is_class ? "signupSchedule" : "addSubscription",
                        {{"channel_sn", place}, {"schedule_sn", lesson}});
    };
    // The order is made while nothing is in the way, so that the obstacle comes between the order
    // and the payment.
    const std::string page = TextAt(order(), "url");
    EXPECT_THAT(Fetch(server, page),
                testing::AllOf(HasSubstr("199 元"), HasSubstr("付給社群「<bdi>讀書小島</bdi>」")));
    Fields fields = obstacle.fields;
    // The calls know the community by different names, so its id is given under both.
    fields.insert(fields.end(), {{"channel_sn", place},
                                 {"channel_id", place},
                                 {"schedule_sn", lesson},
                                 {"target_uid", guest.uid}});
    // An empty call means that the obstacle is made by SQL alone.
    if (*obstacle.call) EXPECT_EQ(StateOf(owner.Call(obstacle.call, fields)), 1);
    server.Query(obstacle.change);
    EXPECT_THAT(Fetch(server, page), Not(HasSubstr("199 元")));
    EXPECT_THAT(Press(server, page, "pay=1"), HasSubstr("status=0"));
    EXPECT_EQ(StateOf(order()), obstacle.state);
    EXPECT_EQ(guest.Call("getSubscribeList").Find("list"), nullptr);
    // Tickets of unpaid orders may still be listed, but with status 0. No ticket at all is right
    // as well.
    EXPECT_THAT(TextsOf(guest.Call("getScheduleTicketList"), "list", "status"), testing::Each("0"));
  }
}

// Whoever has once looked at its payment page, or is looking at it now.
TEST_F(Purchases, OrdersOfAClassBecomePlacesWhenItBecomesFree) {
  Fields lesson = Plan(paid, "220");
  const auto set_price = [&](const char* price) {
    // The id at the end makes this a change of the same class.
    lesson[2].second = price;
    EXPECT_EQ(StateOf(owner.Call("submitSchedule", lesson)), 1);
  };
  const std::string page = TextAt(guest.Call("signupSchedule", lesson), "url");
  Fields both = lesson;
  both.emplace_back("use_combo", "1");
  server.Query("UPDATE channel SET combo_schedule_price = 400, discount_schedule_id = '" +
               lesson.back().second + "' WHERE id = '" + paid + "'");
  // The stranger orders the class together with the subscription. When the class becomes free,
  // they get its place too, although their order of 400 no longer holds and takes nothing.
  const std::string page_of_both = TextAt(stranger.Call("addSubscription", both), "url");
  set_price("0");
  EXPECT_THAT(Fetch(server, page), testing::AllOf(HasSubstr("免費"), Not(HasSubstr("220"))));
  for (const char* button : {"pay=1", "pay=0"}) {
    EXPECT_THAT(Press(server, page, button), HasSubstr("status=2")) << "the place is there";
  }
  EXPECT_THAT(Press(server, page_of_both, "pay=1"), HasSubstr("status=0")) << "it costs less now";
  const TestClient late = TestClient::Register(server, "late@example.com");
  // For a combination with a free class just the 199 of the subscription are left. The place in
  // the class is there before that page is pressed.
  EXPECT_THAT(Fetch(server, TextAt(late.Call("addSubscription", both), "url")),
              HasSubstr("199 元"));
  EXPECT_EQ(TextAt(late.Call("getScheduleTicketList"), "list/status"), "1") << "it costs nothing";
  // A price that comes later doesn't touch those who have a place: their cost stays 0 with status
  // 1, which the next lines read as 01.
  set_price("300");
  for (const TestClient& client : {guest, stranger}) {
    const DocNode tickets = client.Call("getScheduleTicketList");
    EXPECT_EQ(TextAt(tickets, "list/cost") + TextAt(tickets, "list/status"), "01");
    EXPECT_EQ(StateOf(client.Call("getMaterialList", lesson)), 1);
  }
  const TestClient last = TestClient::Register(server, "last@example.com");
  const std::string page_of_last = TextAt(last.Call("signupSchedule", lesson), "url");
  // The class now belongs to another app's offer. Its price of 0 here then doesn't mean that it is
  // free, so the waiting order becomes no place.
  server.Query("UPDATE schedule SET ex_schedule_id = 'x'");
  set_price("0");
  EXPECT_THAT(Press(server, page_of_last, "pay=1"), HasSubstr("status=0")) << "not sold here now";
}

TEST_F(Purchases, NobodyPaysForAnOrderOfWhichAPartWasReplaced) {
  const Fields lesson = Plan(paid, "220");
  server.Query("UPDATE channel SET combo_schedule_price = 400, discount_schedule_id = '" +
               lesson.back().second + "'; INSERT INTO discount VALUES ('" + paid +
               "', 'ALL', 100)");
  Fields order{{"channel_sn", paid}, {"use_combo", "1"}};
  const std::string page = TextAt(guest.Call("addSubscription", order), "url");
  // The discount replaces the use of the combination, so this orders the subscription alone. It
  // costs nothing and is fulfilled at once. The older order contained the same subscription, and
  // its page must not sell the rest of it.
  order.back() = {"discount_code", "ALL"};
  EXPECT_EQ(StateOf(guest.Call("addSubscription", order)), 1);
  EXPECT_THAT(Press(server, page, "pay=1"), HasSubstr("status=0"));
}

TEST_F(Purchases, WhatIsPaidStaysOpenWhenTheChannelCloses) {
  // Just the id of the class is kept here, as the last of the planned fields.
  const Fields wanted{Plan(paid, "199").back()};
  Press(server, TextAt(guest.Call("signupSchedule", wanted), "url"), "pay=1");
  const std::string late = TextAt(stranger.Call("signupSchedule", wanted), "url");
  EXPECT_EQ(StateOf(stranger.Call("deleteAccount")), 1);
  // The account was deleted after the order was made, so the page is still known but has no buyer.
  EXPECT_THAT(Press(server, late, "pay=1"), HasSubstr("status=0")) << "nobody would have it";
  // Leaving out is_public makes the community private. The guest has paid and still finds the
  // class.
  owner.Call("submitChannel", {{"channel_sn", paid}, {"name", "x"}, {"price", "199"}});
  EXPECT_EQ(TextAt(guest.Call("getSchedule", wanted), "schedule/id"), wanted[0].second);
}

TEST_F(Purchases, NobodyPaysForWhatThePageDidNotShow) {
  Fields lesson = Plan(paid, "199");
  const std::string address = TextAt(guest.Call("signupSchedule", {lesson.back()}), "url");
  const auto press = [&](const std::string& page) {
    // The page carries a value of 64 characters that stands for what it showed, and the browser
    // sends it back with the button. Here it is cut out of the page by hand, so that an old page
    // can be pressed after a change.
    constexpr std::string_view kSeen = "name=\"seen\" value=\"";
    const std::string seen = page.substr(page.find(kSeen) + kSeen.size(), 64);
    return Press(server, address, "pay=1&seen=" + seen);
  };
  std::string page = Fetch(server, address);
  EXPECT_THAT(page, HasSubstr("台灣時間 2090/01/01 00:00 開始，1 小時，有錄影的話不限天數"));
  lesson[3].second = "2091/1/1";
  for (const char* days : {"0", "7"}) {
    lesson[4].second = days;
    EXPECT_EQ(StateOf(owner.Call("submitSchedule", lesson)), 1);
    // What is pressed is the page from before the change. It takes no money but comes back with
    // the new date or days, and the next round presses that one.
    page = press(page);
    EXPECT_THAT(page, HasSubstr("台灣時間 2091/01/01 00:00 開始，1 小時，" +
                                std::string(*days == '0' ? "有錄影的話不限天數"
                                                         : "有錄影的話可以看 7 天")));
  }
  server.Query("UPDATE schedule SET status = 2, vod_url = 'film'");
  EXPECT_THAT(Fetch(server, address), HasSubstr("1 小時，錄影可以看 7 天"));
  // The speaker counts as something the buyer has seen too. After this the id is no longer the
  // last field of the lesson.
  lesson.push_back({"speaker", "某個路人"});
  EXPECT_EQ(StateOf(owner.Call("submitSchedule", lesson)), 1);
  page = press(page);
  EXPECT_THAT(page, HasSubstr("剛剛改過了"));
  // The page is up to date now, so the same button pays.
  EXPECT_THAT(press(page), HasSubstr("status=2"));
}

TEST_F(Purchases, ThePageNamesAClassHoweverFarAwayItIs) {
  const Fields lesson = Plan(paid, "199", "12000/1/1");
  // A year with five digits is cut to the last minute of 9999, and the page still names the class.
  EXPECT_THAT(Fetch(server, TextAt(guest.Call("signupSchedule", {lesson.back()}), "url")),
              HasSubstr("9999/12/31 23:59"));
}

TEST_F(Purchases, WhoBuysPaysWhatThePageShowed) {
  Fields lesson = Plan(paid, "199");
  for (const char* call : {"addSubscription", "signupSchedule"}) {
    SCOPED_TRACE(call);
    const std::string page = TextAt(guest.Call(call, lesson), "url");
    const std::string shown = Fetch(server, page);
    // The text searched for has 19 characters, and the value after it 64.
    const std::string seen = shown.substr(shown.find("name=\"seen\" value=\"") + 19, 64);
    // Both a lower and a higher price are tried. The order keeps the 199 it was made with, and a
    // changed price alone doesn't make the page ask again.
    for (const char* price : {"99", "500"}) {
      lesson[2].second = price;
      EXPECT_EQ(StateOf(owner.Call("submitSchedule", lesson)), 1);
      owner.Call(
          "submitChannel",
          {{"channel_sn", paid}, {"name", "讀書小島"}, {"is_public", "1"}, {"price", price}});
      EXPECT_THAT(Fetch(server, page), HasSubstr("付款 199 元")) << price;
    }
    EXPECT_THAT(Press(server, page, "pay=1&seen=" + seen), HasSubstr("memberPurchase.do?status="));
    // The second round orders the class and needs the old prices again.
    lesson[2].second = "199";
    owner.Call("submitSchedule", lesson);
    owner.Call("submitChannel",
               {{"channel_sn", paid}, {"name", "讀書小島"}, {"is_public", "1"}, {"price", "199"}});
  }
  EXPECT_EQ(TextAt(guest.Call("getSubscribeList"), "list/cost"), "199");
  EXPECT_EQ(TextAt(guest.Call("getSubscribeList"), "list/auto_renewal"), "1");
  EXPECT_EQ(TextAt(guest.Call("getScheduleTicketList"), "list/cost"), "199");
}

TEST_F(Purchases, WhoHasPaidForAClassKeepsIt) {
  std::string lesson;
  const auto plan = [&](const char* price, const char* days) {
    const DocNode answer =
        owner.Call("submitSchedule", {{"channel_sn", paid},
                                      {"schedule_sn", lesson},
                                      {"name", "課"},
                                      {"start_time", "2090/1/1"},
                                      {"price", price},
                                      {"subscriber_only", lesson.empty() ? "0" : "1"},
                                      {"valid_days", days}});
    // The first call has no id and creates the class. The later one sends it and changes the same
    // class, which is then for subscribers.
    lesson = TextAt(answer, "schedule/id");
  };
  plan("500", "30");
  Press(server, TextAt(stranger.Call("signupSchedule", {{"schedule_sn", lesson}}), "url"), "pay=1");
  plan("0", "1");
  // 500000 seconds are not quite six days. That is more than the single day the class offers now
  // and less than the 30 that were paid for, so the ticket must go by its own number.
  server.Query(
      "UPDATE schedule SET status = 2, start_time = unixepoch() - 500000;"
      "UPDATE ticket SET create_time = unixepoch() - 500000");
  EXPECT_EQ(StateOf(stranger.Call("getMaterialList", {{"schedule_sn", lesson}})), 1);
}

TEST_F(Purchases, ThePaidDaysOfAClassBeginWhenItIsHeld) {
  Fields lesson = Plan(paid, "500", "2090/1/1", "7");
  Press(server, TextAt(guest.Call("signupSchedule", lesson), "url"), "pay=1");
  const std::string days_ago = ValueText(AddSeconds(LocalTimeNow(), -9 * 86400));
  // Each round makes the purchase another ten days older than the seven that were paid for, and
  // gives the class a start nine days ago. The place must stay open however often the class is
  // reopened and ended, so its days count neither from the purchase nor from the date in the plan.
  for (const char* status : {"0", "2", "0", "2"}) {
    server.Query("UPDATE ticket SET create_time = create_time - 10 * 86400");
    lesson[3].second = days_ago;
    EXPECT_EQ(StateOf(owner.Call("submitSchedule", lesson)), 1);
    owner.Call("setScheduleStatus", {lesson.back(), {"status", status}});
    EXPECT_EQ(StateOf(guest.Call("getMaterialList", lesson)), 1) << status;
  }
}

TEST_F(Purchases, TheDaysOfARecordingBeginWhenItIsThere) {
  const Fields lesson = Plan(paid, "500", ValueText(AddSeconds(LocalTimeNow(), 1800)), "1");
  Press(server, TextAt(guest.Call("signupSchedule", lesson), "url"), "pay=1");
  const auto set = [&](const char* call, const char* status) {
    EXPECT_EQ(StateOf(owner.Call(call, {lesson.back(), {"status", status}})), 1);
  };
  const auto wait = [&] {
    // 200000 seconds are more than two days and the class is valid for one. Any wait would
    // therefore end the ticket if its days had begun before.
    server.Query(
        "UPDATE schedule SET start_time = start_time - 200000;"
        "UPDATE ticket SET create_time = create_time - 200000");
  };
  const auto expect_valid = [&](const char* when) {
    EXPECT_EQ(StateOf(guest.Call("getMaterialList", lesson)), 1) << when;
    std::tm begin{};  // of its days, as the program counts them
    ReadDateTime(TextAt(guest.Call("getScheduleTicketList"), "list/create_time"), &begin);
    // A valid ticket isn't enough: its days must also have begun within the last hour, and not
    // when it was bought.
    EXPECT_TRUE(IsEarlier(LocalTimeNow(), AddSeconds(begin, 3600))) << when;
  };
  set("setScheduleStatus", "1");
  // The class goes on for longer than its valid day, which must not use up that day.
  wait();
  set("setScheduleStatus", "2");
  // The class has ended without a recording, so the days still wait.
  wait();
  expect_valid("there is no recording yet");
  // The call is made twice, because a repeated one must do no harm.
  for (int i = 0; i < 2; ++i) set("setLiveStreamStatus", "1");
  set("setScheduleStatus", "2");
  expect_valid("it is there");
  set("setScheduleStatus", "2");
  wait();
  // With the recording there, the one day has begun and passes during the wait.
  EXPECT_EQ(StateOf(guest.Call("getMaterialList", lesson)), 10);
}

TEST_F(Purchases, ManagersRunClassesAndWhoeverHasSignedUpHearsOfIt) {
  // The community costs 199, so the guest becomes a manager of it. The later calls for the class
  // are made as the guest and not as the owner.
  server.Query(kMakeManager);  // the guest
  Fields lesson = Plan(paid, "500");
  Press(server, TextAt(stranger.Call("signupSchedule", lesson), "url"), "pay=1");
  stranger.Call("joinChannel", lesson);
  // News about a class somebody has a place in must reach them even with the notices of the
  // community switched off.
  stranger.Call("setChannelNotifStatus", {{"channel_sn", paid}, {"is_on", "0"}});
  const auto expect_told = [&](const char* text) {
    EXPECT_THAT(TextAt(stranger.Call("getNotificationList"), "list/text"), HasSubstr(text));
  };
  lesson[2].second = "100";
  lesson[3].second = "2091/1/1";
  EXPECT_EQ(StateOf(guest.Call("submitSchedule", lesson)), 1);
  expect_told("課程改時間了：課");
  // After being called off the class is taken up again, begun and ended, and the order matters
  // because each text tells a change from the status before.
  const std::pair<const char*, const char*> kSteps[] = {{"3", "課程取消了：課"},
                                                        {"0", "課程恢復了：課"},
                                                        {"1", "開始上課了：課"},
                                                        {"2", "課程提早結束了：課"}};
  for (const auto& [status, text] : kSteps) {
    EXPECT_EQ(StateOf(guest.Call("setScheduleStatus", {lesson.back(), {"status", status}})), 1);
    expect_told(text);
  }
  lesson[3].second = "2092/1/1";
  // An ended class can't get a new date: 946 refuses it, and those who had signed up wouldn't come
  // for it.
  EXPECT_EQ(StateOf(guest.Call("submitSchedule", lesson)), 946) << "nobody would come again";
}

TEST_F(Purchases, ATicketLeadsIntoTheRoomOfItsClassAndNoFurther) {
  const Fields join{{"channel_sn", paid}};
  const auto attend = [&](const TestClient& visitor, const char* price) {
    // Without a ticket the visitor is outside. The same call succeeds below once the class has
    // begun, so it is the ticket that lets them in.
    EXPECT_EQ(StateOf(visitor.Call("joinChannel", join)), 10);
    const Fields lesson = Plan(paid, price, ValueText(AddSeconds(LocalTimeNow(), 1800)));
    const std::string page = TextAt(visitor.Call("signupSchedule", lesson), "url");
    // A free class gives its place at once and has no page to press.
    if (!page.empty()) Press(server, page, "pay=1");
    const DocNode begun = owner.Call("setScheduleStatus", {lesson.back(), {"status", "1"}});
    EXPECT_EQ(StateOf(visitor.Call("joinChannel", join)), 1);
    const Fields words{
        {"channel_sn", paid}, {"session_sn", TextAt(begun, "session/id")}, {"text", "老師好"}};
    EXPECT_EQ(StateOf(visitor.Call("sendChat", words)), 1);
    // The ticket opens the room of the class for talking, while the topics of the paid community
    // stay closed.
    EXPECT_EQ(StateOf(visitor.Call("getTopicList", words)), 10);
  };
  attend(guest, "0");
  attend(stranger, "500");
  stranger.Call("leaveChannel", join);
  // Even in a community that is now private and that they have left, the ticket lets them in
  // again.
  server.Query("UPDATE channel SET is_public = 0");
  EXPECT_EQ(StateOf(stranger.Call("joinChannel", join)), 1) << "whenever they come";
}

TEST_F(Purchases, WhatCostsNothingHereForADayIsNotOpenedByThat) {
  const Fields wanted = Plan(paid, "500");
  EXPECT_NE(TextAt(guest.Call("signupSchedule", wanted), "url"), "");
  // The class costs 0 here, but it is marked as sold by another app. The guest's unpaid order must
  // not become a place, and the subscription can't be ordered here either.
  server.Query("UPDATE channel SET price = 0; INSERT INTO ex_product VALUES ('" + paid +
               "', 1, '', ''); UPDATE schedule SET price = 0, ex_app_id = 1, ex_schedule_id = 'x'");
  EXPECT_EQ(StateOf(guest.Call("addSubscription", wanted)), 12) << "another app sells it";
  EXPECT_EQ(StateOf(guest.Call("getMaterialList", wanted)), 10);
}

TEST_F(Purchases, WhoHasPaidGetsInAgainUnlessTheyAreBlocked) {
  const Fields join{{"channel_sn", paid}}, block{{"channel_id", paid}, {"target_uid", guest.uid}};
  Press(server, TextAt(guest.Call("addSubscription", join), "url"), "pay=1");
  guest.Call("leaveChannel", join);
  // A password is now asked for, and the guest gives none. Having paid is enough to come back.
  server.Query("UPDATE channel SET is_public = 0, auth_type = 1, password = 'x'");
  const auto expect_states = [&](int joins, int reads) {
    EXPECT_EQ(StateOf(guest.Call("joinChannel", join)), joins);
    EXPECT_EQ(StateOf(guest.Call("getTopicList", join)), reads);
  };
  expect_states(1, 1);
  const auto expect_status = [&](const char* status) {
    EXPECT_EQ(TextAt(guest.Call("getSubscribeList"), "list/status"), status);
  };
  owner.Call("channelBlockUser", block);
  // The block is stronger than the payment: joining gives 7, and reading gives 10. The
  // subscription shows 9 as long as it lasts.
  expect_states(7, 10);
  expect_status("9");
  owner.Call("channelUnblockUser", block);
  expect_states(1, 1);
  // The month that was paid is there again after the block, but it ends with status 4 instead of
  // being renewed.
  expect_status("4");
}

TEST_F(Purchases, TimeBeginsWithThePayment) {
  const std::string page = TextAt(guest.Call("addSubscription", {{"channel_sn", paid}}), "url");
  // The times of the unpaid order are put into 1970. They must be replaced when it is paid, or the
  // subscription would be over at once.
  server.Query("UPDATE subscription SET start_time = 0, end_time = 1 WHERE status = 0");
  Press(server, page, "pay=1");
  const DocNode list = guest.Call("getSubscribeList");
  EXPECT_THAT(TextAt(list, "list/start_time"), Not(StartsWith("1970")));
  EXPECT_EQ(TextAt(list, "list/auto_renewal"), "1");
  // This time the subscription is active, and its end in 1970 must be moved on by the renewal as
  // soon as the list is asked for.
  server.Query("UPDATE subscription SET end_time = 1");
  EXPECT_THAT(TextAt(guest.Call("getSubscribeList"), "list/end_time"), Not(StartsWith("1970")));
  EXPECT_EQ(StateOf(guest.Call("joinChannel", {{"channel_sn", paid}})), 1);
}

TEST_F(Purchases, ASubscriptionRenewsItselfUntilItsSubscriberHearsOfItsEnd) {
  const Fields wanted{{"channel_sn", paid}};
  const auto change = [&](const char* price, const char* pay_type) {
    owner.Call("submitChannel", {{"channel_sn", paid},
                                 {"name", "x"},
                                 {"is_public", "1"},
                                 {"price", price},
                                 {"pay_type", pay_type}});
  };
  const auto manage = [&](const char* method) {
    owner.Call("handleChannelMember",
               {{"channel_sn", paid}, {"target_uid", guest.uid}, {"method", method}});
  };
  // Each entry names what the subscriber is told, how the renewal ends, and how to take that back.
  // The undo makes sure that the guest has to pay again, since a free place would let them read
  // whatever the subscription says.
  const struct {
    const char* told;
    std::function<void()> end, undo;
  } kEnds[] = {
      {"這個社群現在免費，訂閱到期後不會再續。", [&] { change("0", "1"); }, [] {}},
      {"這個社群改成一次付清了，訂閱到期後不會再續。", [&] { change("199", "2"); }, [] {}},
      {"你在這裡不用付費，訂閱到期後不會再續。", [&] { manage("4"); }, [&] { manage("5"); }},
      {"你不在這個社群裡了，訂閱到期後不會再續。",
       [&] {
         guest.Call("leaveChannel", wanted);
         guest.Call("joinChannel", wanted);
       },
       [] {}}};
  for (const auto& [told, end, undo] : kEnds) {
    SCOPED_TRACE(told);
    const auto reads = [&] { return StateOf(guest.Call("getTopicList", wanted)) == 1; };
    Press(server, TextAt(guest.Call("addSubscription", wanted), "url"), "pay=1");
    guest.Call("joinChannel", wanted);
    // The end lies in the past, but renewal is still on. Reading the topics must renew the
    // subscription by itself, without the list of subscriptions being opened first.
    server.Query("UPDATE subscription SET end_time = 1");
    EXPECT_TRUE(reads()) << "also before the program asks";
    end();
    // Ending the renewal must not shorten the month that has just begun.
    EXPECT_TRUE(reads()) << "until the month is over";
    EXPECT_THAT(TextsOf(guest.Call("getNotificationList"), "list", "text"),
                testing::Contains(told));
    undo();
    // The price comes back, so reading depends on the subscription again. Otherwise the check that
    // it is refused would fail in a free community.
    change("199", "1");
    server.Query("UPDATE subscription SET end_time = 1");
    // The end stays in 1970 this time, because nothing renews it.
    EXPECT_THAT(TextAt(guest.Call("getSubscribeList"), "list/end_time"), StartsWith("1970"));
    EXPECT_FALSE(reads());
    // Without this the next round would find the old subscription instead of ordering its own.
    server.Query("DELETE FROM subscription");
  }
}

TEST_F(Purchases, EachMonthCostsTheLowerOfTheOldPriceAndTheNewOne) {
  Press(server, TextAt(guest.Call("addSubscription", {{"channel_sn", paid}}), "url"), "pay=1");
  const auto expect_next_month = [&](const char* price, const char* cost) {
    const Fields change{{"channel_sn", paid}, {"name", "x"}, {"price", price}, {"pay_type", "1"}};
    EXPECT_EQ(StateOf(owner.Call("submitChannel", change)), 1);
    // The list shows the cost of the coming month before it begins, and the same number has to
    // hold after the end has passed and it was renewed.
    EXPECT_EQ(TextAt(guest.Call("getSubscribeList"), "list/cost"), cost) << "known before";
    server.Query("UPDATE subscription SET end_time = unixepoch() - 1");
    EXPECT_EQ(TextAt(guest.Call("getSubscribeList"), "list/cost"), cost) << price;
  };
  // The subscription was bought for 199. A price of 300 leaves it at 199, 80 lowers it to 80, 50
  // to 50, and going back to 199 leaves it at 50.
  expect_next_month("300", "199");
  expect_next_month("80", "80");
  // The month that has begun before the change costs what it did.
  server.Query("UPDATE subscription SET end_time = unixepoch() - 1");
  expect_next_month("50", "50");
  expect_next_month("199", "50");
}

TEST_F(Purchases, ASubscriptionThatRenewsItselfHasNotEnded) {
  Press(server, TextAt(guest.Call("addSubscription", {{"channel_sn", paid}}), "url"), "pay=1");
  server.Query("UPDATE subscription SET end_time = 1");
  const auto count_ended = [&] {
    const DocNode summary = owner.Call("getSubscribeSummaryList", {{"channel_sn", paid},
                                                                   {"types", "8"},
                                                                   {"group_type", "2"},
                                                                   {"start_time", "1970/1/1 0:0:0"},
                                                                   {"end_time", "2037/1/1 0:0:0"}});
    return TextsOf(summary, "list", "type").size();
  };
  EXPECT_EQ(count_ended(), 0u) << "it renews itself";
  // Leaving ends the renewal. With its end put into the past again, the subscription is now really
  // over and counts.
  guest.Call("leaveChannel", {{"channel_sn", paid}});
  server.Query("UPDATE subscription SET end_time = 1");
  EXPECT_EQ(count_ended(), 1u);
}

// The example community's account has bought both in another app.
TEST_F(Purchases, WhatWasBoughtInAnotherAppOpensForOnePerson) {
  const auto find = [&](const char* name) {
    return TextAt(guest.Call("searchChannels", {{"filter", name}}), "channel_list/id");
  };
  const std::string lesson =
      TextAt(guest.Call("getScheduleList", {{"channel_sn", find("廚房")}}), "list/id");
  const char* const calls[] = {"add3rdPartySubscription", "signup3rdPartySchedule"};
  const auto use = [&](const TestClient& client, const char* call) {
    return StateOf(client.Call(call, {{"channel_sn", find("K 線")},
                                      {"schedule_sn", lesson},
                                      {"account", server.Get("account")},
                                      {"passwd", server.Get("password")}}));
  };
  for (const char* call : calls) {
    SCOPED_TRACE(call);
    // The first use opens the purchase for the guest. A second one by the same person gives 4, and
    // by somebody else 5, because the purchase now belongs to the first.
    EXPECT_EQ(use(guest, call), 1);
    EXPECT_EQ(use(guest, call), 4);
    EXPECT_EQ(use(stranger, call), 5);
  }
  // Both are now over: the class's ticket had seven days and began in 1970, and the subscription
  // ended then. Using the same account again must not start their time anew.
  server.Query(
      "UPDATE schedule SET status = 2, vod_url = 'film', book_time = 0, valid_days = 7, "
      "start_time = 1, repeats = 0 WHERE id = '" +
      lesson + "'; UPDATE ticket SET valid_days = 7, create_time = 1; " +
      "UPDATE subscription SET type = 1, end_time = 1");
  for (const char* call : calls) EXPECT_EQ(use(guest, call), 11) << "its days are over";
  // The server must have stopped before its table is altered. Dropping the column and setting the
  // number back gives it data as an older server left them, which it has to bring up to date when
  // it starts.
  ASSERT_EQ(server.Stop(), 0);
  server.Query("ALTER TABLE ex_purchase DROP COLUMN opened; PRAGMA user_version = 4");
  server.Start();
  for (const char* call : calls) EXPECT_EQ(use(guest, call), 11) << "also those of older servers";
}

// Gift codes, codes for phones, discounts, join codes and passwords: the right one is no better
// than any other after too many wrong ones.
TEST_F(Purchases, WordsCannotBeGuessed) {
  // The right word is WORD everywhere. Every user gets a phone code of their own, so guest and
  // stranger can both be tried.
  server.Query(
      "INSERT INTO gift_code VALUES ('WORD', 1, 0, '', 0, unixepoch() + 100, 9);"
      "REPLACE INTO phone_code (uid, phone, code, create_time, receiver) "
      "SELECT uid, '', 'WORD', unixepoch(), uid FROM user;"
      "INSERT INTO discount VALUES ('" +
      paid + "', 'WORD', 10);");
  const std::string by_password =
      Create({{"is_public", "0"}, {"auth_type", "1"}, {"join_passwd", "WORD"}});
  const std::string by_code = Create({{"is_public", "0"}, {"auth_type", "2"}});
  // This community asks for a code from a list, where the one above has a single password. Both
  // get the word as join_answer.
  server.Query("INSERT INTO join_serial (id, channel_id, code, create_time) VALUES ('1', '" +
               by_code + "', 'WORD', 0)");
  const struct {
    const char* call;
    const char* field;
    std::string channel;
  } kCalls[] = {{"redeemCode", "code", ""},
                {"verifyPhone", "verify_code", ""},
                {"addSubscription", "discount_code", paid},
                {"joinChannel", "join_answer", by_password},
                {"joinChannel", "join_answer", by_code}};
  for (const auto& [call, field, place] : kCalls) {
    const auto say = [&](const TestClient& client, const char* word) {
      return StateOf(client.Call(call, {{"channel_sn", place}, {field, word}}));
    };
    EXPECT_EQ(say(guest, "WORD"), 1) << call;
    // The first wrong word shows what a refusal looks like for this call. With the 39 that follow,
    // 40 are answered the same way, and from the 41st on the state is 429 even for the right word.
    const int refusal = say(stranger, "X");
    for (int i = 1; i < 40; ++i) EXPECT_EQ(say(stranger, "X"), refusal) << call;
    for (const char* word : {"X", "WORD"}) EXPECT_EQ(say(stranger, word), 429) << call;
    // The count is cleared after each call, so that the next one begins with none.
    server.Query("DELETE FROM guess");
  }
}

TEST_F(Purchases, ReceiptsMustBeKnown) {
  EXPECT_EQ(TextAt(guest.Call("getIAPList"), "list/product_type"), "1");
  // The product is one of the list, so it is the made-up receipt that is refused with 3.
  EXPECT_EQ(StateOf(guest.Call("addIAPRecord", {{"product_id", "1"}, {"receipt", "mine"}})), 3);
}

}  // namespace
}  // namespace quorli
