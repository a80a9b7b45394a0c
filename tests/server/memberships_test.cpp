/*
 * Follows memberships from joining to their end, and checks what remains in the tables, what
 * people are told and to whom a community passes. The fixture prepares a private community for 199
 * with a class for 300, both of the owner. Tests act through the calls of owner, guest, stranger
 * and newly registered clients, pay by pressing the button of an order's page, and set or read
 * rows with SQL where an answer wouldn't do. Most of them depend on the order of their calls,
 * since each step changes what the next one may do.
 */
#include <gmock/gmock.h>

#include <functional>

#include "messenger/relay_type.h"
#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

// What is left of a membership in the data, whoever it was and whenever.
class Memberships : public ChannelTest {
 protected:
  Memberships() {
    // This has to come first: a community with a price is refused as long as its owner has no
    // payee data.
    owner.Call("setPayeeData", {{"accountType", "1"}});
    // With auth_bypass_pay, whoever the owner accepts needn't pay the 199.
    paid = Create({{"is_public", "0"}, {"price", "199"}, {"auth_bypass_pay", "1"}});
    lesson = TextAt(
        owner.Call(
            "submitSchedule",
            {{"channel_sn", paid}, {"name", "共讀"}, {"price", "300"}, {"start_time", "2090/1/1"}}),
        "schedule/id");
  }

  // Somebody who has all that a membership can bring.
  TestClient AddMember(const std::string& name) {
    const TestClient member = TestClient::Register(server, name + "@example.com");
    const Fields about{{"channel_sn", paid}, {"target_uid", member.uid}};
    const auto manage = [&](const char* call, Fields::value_type field) {
      Fields fields = about;
      fields.push_back(field);
      EXPECT_EQ(StateOf(owner.Call(call, fields)), 1) << call;
    };
    member.Call("joinChannel", {{"channel_sn", paid}, {"join_answer", "想學"}});
    const DocNode order = member.Call("addSubscription", about);
    // Paying makes the subscription active, so that there is something whose renewal can end
    // later.
    Press(server, TextAt(order, "url"), "pay=1");
    server.Query("UPDATE member SET bypass_pay = 1 WHERE uid = '" + member.uid + "'");
    // This order is left unpaid, so that DescribeRest can show whether its ticket or payment
    // outlives the membership.
    EXPECT_NE(TextAt(member.Call("signupSchedule", {{"schedule_sn", lesson}}), "url"), "");
    // Method 4 makes the member a manager, and 5 takes that back in the tests below. Only after
    // this has the member a manager's flag that leaving must clear.
    manage("handleChannelMember", {"method", "4"});
    member.Call("pinChannel", {{"channel_sn", paid}, {"flag", "1"}});
    member.Call("setChannelPersonalInfo", {{"channel_sn", paid}, {"nickname", name + "老師"}});
    return member;
  }

  std::string DescribeRest(const TestClient& member) {
    const std::string of_member = " WHERE uid = '" + member.uid + "'";
    // The quoted words label the values, and an empty nickname or answer shows as two blanks in a
    // row. Unpaid payments are not filtered by uid, so one of anybody would add a line. The
    // message appears only if it is both of type 9 and the newest that the member has got.
    return server.Query(
        "SELECT 'grant', grant_status, 'manager', is_proxy, 'free', bypass_pay, "
        "'pinned', pin_time, 'name', nickname, 'answer', join_answer, 'left', leave_time > 0 "
        "FROM member" +
        of_member + " AND channel_id = '" + paid +
        "'; SELECT 'subscription', status, auto_renewal "
        "FROM subscription" +
        of_member + "; SELECT 'ticket' FROM ticket" + of_member +
        "; SELECT 'payment' FROM payment WHERE NOT is_paid"
        "; SELECT 'told', text FROM notification" +
        of_member +
        " AND type = 9 AND id = "
        "(SELECT max(id) FROM notification" +
        of_member + ")");
  }

  std::string paid, lesson;
};

TEST_F(Memberships, EndTheSameWayHoweverSomebodyGoes) {
  const std::pair<const char*, std::function<DocNode(const TestClient&)>> ways[] = {
      {"leaves", [&](auto& member) { return member.Call("leaveChannel", {{"channel_sn", paid}}); }},
      {"removed",
       [&](auto& member) {
         return owner.Call("handleChannelMember",
                           {{"channel_sn", paid}, {"target_uid", member.uid}, {"method", "3"}});
       }},
      {"blocked",
       [&](auto& member) {
         return owner.Call("channelBlockUser", {{"channel_id", paid}, {"target_uid", member.uid}});
       }},
      {"deleted", [&](auto& member) { return member.Call("deleteAccount"); }},
  };
  for (const auto& [name, end] : ways) {
    const TestClient member = AddMember(name);
    // Becoming a manager ends the renewal already, so it is switched on again to prove that the
    // ending itself stops it. This touches the rows of earlier rounds as well, but only those of
    // the current member are read afterwards.
    server.Query("UPDATE subscription SET status = 1, auto_renewal = 1");  // though it is needless
    EXPECT_EQ(StateOf(end(member)), 1) << name;
    // All four ways must give the same text. There is no line for a ticket or a payment, so both
    // must be gone, and the subscription stays with status 4 and without renewal.
    EXPECT_EQ(DescribeRest(member),
              "grant 3 manager 0 free 0 pinned 0 name  answer  left 1\n"
              "subscription 4 0\n"
              "told 你不在這個社群裡了，訂閱到期後不會再續。\n")
        << name;
  }
}

// Their program would go on showing them as a member.
TEST_F(Memberships, WhoIsRemovedHearsItAtOnce) {
  const TestClient member = AddMember("reader");
  ChatConnection program(server);
  // The connection has to be there before the removal, since what is checked is the message sent
  // at that moment.
  ASSERT_TRUE(program.LogIn(member));
  owner.Call("handleChannelMember",
             {{"channel_sn", paid}, {"target_uid", member.uid}, {"method", "3"}});
  const auto heard = program.HearOf(static_cast<int>(RelayType::kMember));
  ASSERT_TRUE(heard);
  EXPECT_THAT(heard->body, testing::HasSubstr("你已經不在這個社群裡了"));
}

TEST_F(Memberships, WhoWasRemovedComesBackLikeAnybodyElse) {
  const TestClient member = TestClient::Register(server, "free@example.com");
  const Fields join{{"channel_sn", paid}, {"join_answer", "想學"}};
  member.Call("joinChannel", join);
  const Fields about{{"channel_sn", paid}, {"target_uid", member.uid}};
  Fields accept = about, remove = about;
  accept.push_back({"is_accept", "1"});
  remove.push_back({"method", "3"});
  owner.Call("handleJoinRequest", accept);
  owner.Call("handleChannelMember", remove);
  // The owner's earlier acceptance is used up: grant status 0 means that the request waits for a
  // decision again.
  EXPECT_EQ(TextAt(member.Call("joinChannel", join), "channel/grant_status"), "0");
}

TEST_F(Memberships, WhoManagesNoLongerRemovesNoPosts) {
  const TestClient manager = AddMember("manager");
  const std::string post =
      TextAt(manager.Call("sendPost", {{"channel_sn", paid}, {"text", "第一課"}}), "post_info/id");
  owner.Call("handleChannelMember",
             {{"channel_sn", paid}, {"target_uid", manager.uid}, {"method", "5"}});
  // The post is their own, but on the board the right to remove depends on being a manager now and
  // not on having written it.
  EXPECT_EQ(StateOf(manager.Call("removePost", {{"post_sn", post}})), 10);
  EXPECT_EQ(StateOf(owner.Call("removePost", {{"post_sn", post}})), 1);
}

TEST_F(Memberships, GiftsAreNotSoldToWhomNobodyHears) {
  const auto give = [&] {
    const Fields gift{{"emoji_id", "11"}, {"session_sn", room}};
    return StateOf(guest.Call("buyOneTimeUseEmoji", gift));
  };
  EXPECT_EQ(give(), 1);
  // After method 1 the guest is refused with 10 where they could buy before. The balance shows
  // that the refused gift took no coins.
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "1"}});
  EXPECT_EQ(give(), 10);
  EXPECT_EQ(TextAt(guest.Call("getUserData"), "user/coins"), "105") << "one was paid";
}

TEST_F(Memberships, WhoPaysIsInWithoutWaiting) {
  const Fields join{{"channel_sn", paid}, {"join_answer", "想學"}};
  EXPECT_EQ(TextAt(stranger.Call("joinChannel", join), "channel/grant_status"), "0");
  EXPECT_EQ(TextAt(owner.Call("getNotificationList"), "list/text"),
            "想加入「讀書小島」，通過後不用付 199 元");
  // A second request while the first one waits is answered with 3 and doesn't start another.
  EXPECT_EQ(StateOf(stranger.Call("joinChannel", join)), 3);
  // The table is read before joinChannel is called again, because that call could itself let the
  // member in. So the payment alone must have changed the grant status from 0 to 1.
  Press(server, TextAt(stranger.Call("addSubscription", join), "url"), "pay=1");
  // The program may have been closed meanwhile.
  EXPECT_EQ(server.Query("SELECT grant_status FROM member WHERE channel_id = '" + paid +
                         "' AND uid = '" + stranger.uid + "'"),
            "1\n");
  EXPECT_EQ(TextAt(stranger.Call("joinChannel", join), "channel/grant_status"), "1");
}

TEST_F(Memberships, WhoWasRemovedAndPaysIsInAtOnce) {
  for (const char* is_public : {"1", "0"}) {
    const std::string sold =
        Create({{"price", "199"}, {"auth_bypass_pay", "1"}, {"is_public", is_public}});
    // One set of fields serves all the calls of a round, and each call reads those it knows. Here
    // is_accept is for handleJoinRequest, and method 3 removes the member.
    const Fields about{{"channel_sn", sold},
                       {"target_uid", stranger.uid},
                       {"join_answer", "想學"},
                       {"is_accept", "1"},
                       {"method", "3"}};
    stranger.Call("joinChannel", about);
    owner.Call("handleJoinRequest", about);
    EXPECT_EQ(StateOf(owner.Call("handleChannelMember", about)), 1);
    // Even in the public community somebody who was removed has to wait, which is why the payment
    // afterwards has something to change.
    EXPECT_EQ(TextAt(stranger.Call("joinChannel", about), "channel/grant_status"), "0");
    Press(server, TextAt(stranger.Call("addSubscription", about), "url"), "pay=1");
    const DocNode joined = stranger.Call("joinChannel", about);  // as programs do then
    EXPECT_EQ(TextAt(joined, "channel/grant_status"), "1");
    EXPECT_EQ(StateOf(stranger.Call("getTopicList", about)), 1);
  }
}

TEST_F(Memberships, AnOwnerStaysForThoseWhoHaveAPlace) {
  const std::string open = Create({});
  const Fields free_class{{"channel_sn", open}, {"name", "共讀"}, {"start_time", "2090/1/1"}};
  // Both signupSchedule and setScheduleStatus get these fields. Status 3 matters to the latter,
  // where it calls the class off.
  const Fields signs_up{
      {"schedule_sn", TextAt(owner.Call("submitSchedule", free_class), "schedule/id")},
      {"status", "3"}};
  const auto leave = [&] { return StateOf(owner.Call("leaveChannel", {{"channel_sn", open}})); };
  guest.Call("joinChannel", {{"channel_sn", open}});
  stranger.Call("signupSchedule", signs_up);
  // The two reasons are met one after the other: 5 while there is another member, then 6 while
  // somebody has a place in a class still to come. Once the class is called off nothing holds the
  // owner, and the community closes.
  EXPECT_EQ(leave(), 5);
  guest.Call("leaveChannel", {{"channel_sn", open}});
  EXPECT_EQ(leave(), 6);
  owner.Call("setScheduleStatus", signs_up);
  EXPECT_EQ(leave(), 1) << "the class is called off";
  EXPECT_EQ(TextAt(stranger.Call("getNotificationList"), "list/text"), "課程取消了：共讀");
  EXPECT_EQ(StateOf(stranger.Call("joinChannel", {{"channel_sn", open}})), 11);
}

TEST_F(Memberships, NobodyStaysForDeletedAccounts) {
  const Fields open{{"channel_sn", Create({})}, {"name", "共讀"}, {"start_time", "2090/1/1"}};
  stranger.Call("signupSchedule",
                {{"schedule_sn", TextAt(owner.Call("submitSchedule", open), "schedule/id")}});
  EXPECT_EQ(StateOf(stranger.Call("deleteAccount")), 1);
  // The place of the deleted account must not count any more, or the owner would get 6 here.
  EXPECT_EQ(StateOf(owner.Call("leaveChannel", open)), 1);
}

TEST_F(Memberships, ACommunityPassesToWhoeverHasPaidAndIsAway) {
  // The owner's account is deleted in the last round, because nothing could be created by them
  // after that.
  for (const char* call : {"leaveChannel", "deleteAccount"}) {
    const Fields sold{{"channel_sn", Create({{"price", "199"}})}};
    Press(server, TextAt(stranger.Call("addSubscription", sold), "url"), "pay=1");
    // The subscriber is no member when the owner goes, so the owner isn't held back with 5. Their
    // paid subscription still makes them the one who gets the community.
    stranger.Call("leaveChannel", sold);
    EXPECT_EQ(StateOf(owner.Call(call, sold)), 1);
    EXPECT_THAT(
        TextAt(stranger.Call("getNotificationList"), "list/text"),
        testing::HasSubstr("把這個社群交給你主持了。這裡有收費，請到社群頁面填寫「收款資料」"));
    EXPECT_EQ(TextAt(stranger.Call("joinChannel", sold), "channel/owner/uid"), stranger.uid);
    EXPECT_EQ(StateOf(guest.Call("addSubscription", sold)), 1) << "it is open";
  }
}

TEST_F(Memberships, WhoeverGetsACommunityWithSoldClassesNeedsPayeeData) {
  // Method 6 hands the community to the target. The community itself costs nothing, so it is the
  // class for 300 that makes the payee data necessary.
  const Fields about{{"channel_sn", channel},    {"name", "共讀"},
                     {"price", "300"},           {"method", "6"},
                     {"start_time", "2090/1/1"}, {"target_uid", guest.uid}};
  EXPECT_EQ(StateOf(owner.Call("submitSchedule", about)), 1);
  EXPECT_EQ(StateOf(owner.Call("handleChannelMember", about)), 1);
  EXPECT_THAT(TextAt(guest.Call("getNotificationList"), "list/text"),
              testing::HasSubstr("收款資料"));
}

TEST_F(Memberships, MembersHearWhatTheyHaveToPayFor) {
  const Fields about{{"channel_sn", channel}, {"target_uid", guest.uid}};
  const auto decide = [&](const char* method) {
    Fields fields = about;
    fields.emplace_back("method", method);
    EXPECT_EQ(StateOf(owner.Call("handleChannelMember", fields)), 1);
  };
  const auto set_price = [&](const char* price) {
    EXPECT_EQ(StateOf(owner.Call("submitChannel", {{"channel_sn", channel},
                                                   {"name", "讀書小島"},
                                                   {"is_public", "1"},
                                                   {"price", price},
                                                   {"pay_type", "1"}})),
              1);
    return TextAt(guest.Call("getNotificationList"), "list/text");
  };
  // The guest has blocked the owner, yet the messages about money below must still arrive.
  guest.Call("blockUser", {{"target_uid", owner.uid}});
  EXPECT_EQ(set_price("199"),
            "這個社群開始收費了：每個月 199 元，付費以後可以繼續看所有貼文和聊天室訊息。");
  Press(server, TextAt(guest.Call("addSubscription", about), "url"), "pay=1");
  set_price("0");
  // The price of 0 has ended the renewal, although the month that was paid goes on. A new price
  // therefore concerns the guest again, and they must be told of it.
  EXPECT_THAT(set_price("250"), testing::HasSubstr("250")) << "their last month has begun";
  decide("4");
  // As a manager the guest paid nothing. Method 5 ends that, and the old subscription doesn't
  // begin to renew itself again.
  decide("5");
  EXPECT_THAT(
      TextsOf(guest.Call("getNotificationList"), "list", "text"),
      testing::Contains("你在這裡又要付費了。以前的訂閱不會自動恢復，到期後要再訂閱一次。"));
}

TEST_F(Memberships, WhoIsLetInAgainHasTheirPlaceInAFreeClass) {
  Fields lesson{{"channel_sn", channel},    {"name", "共讀"},          {"price", "0"},
                {"start_time", "2090/1/1"}, {"target_uid", guest.uid}, {"method", "3"}};
  lesson.emplace_back("schedule_sn", TextAt(owner.Call("submitSchedule", lesson), "schedule/id"));
  const auto has_place = [&] {
    const bool is_listed = guest.Call("getScheduleTicketList").Find("list") != nullptr;
    // The list of places and the access to the material must agree, whichever answer is right at
    // the time.
    EXPECT_EQ(StateOf(guest.Call("getMaterialList", lesson)) == 1, is_listed);
    return is_listed;
  };
  EXPECT_EQ(StateOf(guest.Call("signupSchedule", lesson)), 1);
  owner.Call("handleChannelMember", lesson);
  EXPECT_FALSE(has_place());
  owner.Call("submitSchedule", lesson);
  EXPECT_FALSE(has_place()) << "a change of the class lets nobody in";
  // The guest is let in while the class still costs nothing. That must have given back the place,
  // since the price of 300 set next would not give a free one to anybody new.
  guest.Call("joinChannel", lesson);
  // The price is the third of the fields above, so their order must not change.
  lesson[2].second = "300";
  owner.Call("submitSchedule", lesson);
  EXPECT_TRUE(has_place());
  EXPECT_EQ(TextAt(guest.Call("getNotificationList"), "list/text"),
            "課程開始收費了：共讀，300 元。報名過的人不用付。");
}

TEST_F(Memberships, AClassEndsWithItsCommunity) {
  const Fields lesson{{"channel_sn", Create({})}, {"name", "共讀"}, {"start_time", "2090/1/1"}};
  const DocNode planned = owner.Call("submitSchedule", lesson);
  const Fields place{{"schedule_sn", TextAt(planned, "schedule/id")}};
  guest.Call("signupSchedule", place);
  // The guest isn't a member but has a place in the class, and that is enough for the community to
  // pass to them. When they leave too, it closes, and the class gets status 3 as if it had been
  // called off.
  owner.Call("deleteAccount");
  EXPECT_EQ(StateOf(guest.Call("leaveChannel", lesson)), 1) << "it was theirs by now";
  EXPECT_EQ(TextAt(guest.Call("getSchedule", place), "schedule/status"), "3");
}

TEST_F(Memberships, ACommunityWithoutMembersIsClosed) {
  const std::string closed = Create({{"is_public", "0"}, {"is_searchable", "1"}});
  // This is a request that nobody has accepted yet. It doesn't make the guest an heir, so the
  // community closes when the owner's account goes.
  EXPECT_EQ(StateOf(guest.Call("joinChannel", {{"channel_sn", closed}, {"join_answer", "想學"}})),
            1);
  owner.Call("deleteAccount");
  EXPECT_EQ(StateOf(stranger.Call("joinChannel", {{"channel_sn", closed}, {"join_answer", "x"}})),
            11);
}

}  // namespace
}  // namespace quorli
