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
    owner.Call("setPayeeData", {{"accountType", "1"}});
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
    Press(server, TextAt(order, "url"), "pay=1");
    server.Query("UPDATE member SET bypass_pay = 1 WHERE uid = '" + member.uid + "'");
    EXPECT_NE(TextAt(member.Call("signupSchedule", {{"schedule_sn", lesson}}), "url"), "");
    manage("handleChannelMember", {"method", "4"});
    member.Call("pinChannel", {{"channel_sn", paid}, {"flag", "1"}});
    member.Call("setChannelPersonalInfo", {{"channel_sn", paid}, {"nickname", name + "老師"}});
    return member;
  }

  std::string DescribeRest(const TestClient& member) {
    const std::string of_member = " WHERE uid = '" + member.uid + "'";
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
    server.Query("UPDATE subscription SET status = 1, auto_renewal = 1");  // though it is needless
    EXPECT_EQ(StateOf(end(member)), 1) << name;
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
  EXPECT_EQ(TextAt(member.Call("joinChannel", join), "channel/grant_status"), "0");
}

TEST_F(Memberships, WhoManagesNoLongerRemovesNoPosts) {
  const TestClient manager = AddMember("manager");
  const std::string post =
      TextAt(manager.Call("sendPost", {{"channel_sn", paid}, {"text", "第一課"}}), "post_info/id");
  owner.Call("handleChannelMember",
             {{"channel_sn", paid}, {"target_uid", manager.uid}, {"method", "5"}});
  EXPECT_EQ(StateOf(manager.Call("removePost", {{"post_sn", post}})), 10);
  EXPECT_EQ(StateOf(owner.Call("removePost", {{"post_sn", post}})), 1);
}

TEST_F(Memberships, GiftsAreNotSoldToWhomNobodyHears) {
  const auto give = [&] {
    const Fields gift{{"emoji_id", "11"}, {"session_sn", room}};
    return StateOf(guest.Call("buyOneTimeUseEmoji", gift));
  };
  EXPECT_EQ(give(), 1);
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
  EXPECT_EQ(StateOf(stranger.Call("joinChannel", join)), 3);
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
    const Fields about{{"channel_sn", sold},
                       {"target_uid", stranger.uid},
                       {"join_answer", "想學"},
                       {"is_accept", "1"},
                       {"method", "3"}};
    stranger.Call("joinChannel", about);
    owner.Call("handleJoinRequest", about);
    EXPECT_EQ(StateOf(owner.Call("handleChannelMember", about)), 1);
    EXPECT_EQ(TextAt(stranger.Call("joinChannel", about), "channel/grant_status"), "0");
    Press(server, TextAt(stranger.Call("addSubscription", about), "url"), "pay=1");
    const DocNode joined = stranger.Call("joinChannel", about);  // as programs do then
    EXPECT_EQ(TextAt(joined, "channel/grant_status"), "1");
    EXPECT_EQ(StateOf(stranger.Call("getTopicList", about)), 1);
  }
}

TEST_F(Memberships, ACommunityWithoutMembersIsClosed) {
  const std::string closed = Create({{"is_public", "0"}, {"is_searchable", "1"}});
  EXPECT_EQ(StateOf(guest.Call("joinChannel", {{"channel_sn", closed}, {"join_answer", "想學"}})),
            1);
  owner.Call("deleteAccount");
  EXPECT_EQ(StateOf(stranger.Call("joinChannel", {{"channel_sn", closed}, {"join_answer", "x"}})),
            11);
}

}  // namespace
}  // namespace quorli
