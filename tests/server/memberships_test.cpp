#include <gmock/gmock.h>

#include <functional>

#include "kit/base/string_list.h"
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
    EXPECT_EQ(StateOf(member.Call("generateJoinSerials", {{"channel_sn", paid}, {"amount", "2"}})),
              1);
    return member;
  }

  std::string DescribeRest(const TestClient& member) {
    const std::string of_member = " WHERE uid = '" + member.uid + "'";
    return server.Query(
        "SELECT 'grant', min(grant_status, 3), 'manager', is_proxy, 'free', bypass_pay, "
        "'pinned', pin_time, 'name', nickname, 'answer', join_answer, 'left', leave_time > 0 "
        "FROM member" +
        of_member + " AND channel_id = '" + paid +
        "'; SELECT 'subscription', status, auto_renewal "
        "FROM subscription" +
        of_member + "; SELECT 'ticket' FROM ticket" + of_member +
        "; SELECT 'payment' FROM payment WHERE NOT is_paid"
        "; SELECT 'code' FROM join_serial WHERE channel_id = '" +
        paid +
        "'"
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

TEST_F(Memberships, WhoHasPaidReadsUntilThatIsOverHoweverTheyGo) {
  const struct {
    const char *name, *calls, *grant;  // what their program hears of them when it is over
  } kWays[] = {{"left", "leaveChannel joinChannel", "1"},
               {"removed", "handleChannelMember", "3"},
               {"refused", "handleChannelMember joinChannel handleJoinRequest", "3"},
               {"blocked", "channelBlockUser", "3"}};
  for (const auto& [name, calls, grant] : kWays) {
    SCOPED_TRACE(name);
    const TestClient member = AddMember(name);
    const Fields about{{"channel_sn", paid},
                       {"channel_id", paid},
                       {"target_uid", member.uid},
                       {"method", "3"},
                       {"is_accept", "0"}};
    for (const std::string& call : SplitText(calls, ' ')) {
      const bool returns = call == "joinChannel";
      if (!returns) server.Query("UPDATE subscription SET status = 1, auto_renewal = 1");
      const TestClient& asker = returns || call == "leaveChannel" ? member : owner;
      EXPECT_EQ(StateOf(asker.Call(call, about)), 1) << call;
    }
    const auto find_grant = [&] {
      return TextAt(member.Call("searchChannels", {{"filter", paid}, {"is_serial", "1"}}),
                    "channel_list/grant_status");
    };
    EXPECT_EQ(StateOf(member.Call("getTopicList", about)), 1);
    EXPECT_EQ(find_grant(), "1");
    server.Query("UPDATE subscription SET end_time = 1");
    EXPECT_EQ(StateOf(member.Call("getTopicList", about)), 10);
    EXPECT_EQ(find_grant(), grant);
  }
}

// Their program would go on showing them as a member.
TEST_F(Memberships, WhoIsRemovedHearsItAtOnceThoughTheyReadOn) {
  const TestClient member = AddMember("reader");
  ChatConnection program(server);
  ASSERT_TRUE(program.LogIn(member));
  owner.Call("handleChannelMember",
             {{"channel_sn", paid}, {"target_uid", member.uid}, {"method", "3"}});
  const auto heard = program.HearOf(static_cast<int>(RelayType::kMember));
  ASSERT_TRUE(heard);
  EXPECT_THAT(heard->body, testing::HasSubstr("你已經不在這個社群裡了"));
}

TEST_F(Memberships, WhoWasPutOutDoesNotReturnUnasked) {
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

TEST_F(Memberships, WhoWasPutOutNeedsAYesWhateverTheyHave) {
  const std::string secret =
      Create({{"is_public", "0"}, {"auth_type", "1"}, {"join_passwd", "弦"}});
  server.Query("UPDATE schedule SET start_time = unixepoch() WHERE id = '" + lesson + "'");
  const DocNode begun = owner.Call("setScheduleStatus", {{"schedule_sn", lesson}, {"status", "1"}});
  const struct {
    std::string channel;
    const char* order;
    int reads_class, reads_topics;
  } kWays[] = {
      {secret, "", 10, 10}, {paid, "signupSchedule", 1, 10}, {paid, "addSubscription", 10, 1}};
  for (const auto& way : kWays) {
    const std::string name = "member" + std::string(way.order);
    const TestClient member = TestClient::Register(server, name + "@example.com");
    const Fields about{{"channel_sn", way.channel},
                       {"target_uid", member.uid},
                       {"schedule_sn", lesson},
                       {"session_sn", TextAt(begun, "session/id")},
                       {"join_answer", "弦"},
                       {"is_accept", "1"},
                       {"method", "3"},
                       {"text", "嗨"}};
    server.Query("UPDATE channel SET is_public = 1");
    if (*way.order) Press(server, TextAt(member.Call(way.order, about), "url"), "pay=1");
    server.Query("UPDATE channel SET is_public = 0");
    const auto join_and_speak = [&] {
      EXPECT_EQ(StateOf(member.Call("joinChannel", about)), 1) << name;
      return StateOf(member.Call("sendTopic", about));
    };
    const int speaks = join_and_speak();
    member.Call("leaveChannel", about);
    EXPECT_EQ(join_and_speak(), speaks) << "who has left may return";
    EXPECT_EQ(StateOf(owner.Call("handleChannelMember", about)), 1);
    EXPECT_EQ(join_and_speak(), 10) << name;
    const DocNode seen =
        member.Call("searchChannels", {{"filter", way.channel}, {"is_serial", "1"}});
    for (const char* field : {"channel_list/grant_status", "channel_list/is_muted"})
      EXPECT_EQ(TextAt(seen, field), *way.order ? "1" : "0") << "may only read";
    EXPECT_EQ(StateOf(member.Call("getChatList", about)), way.reads_class) << name;
    EXPECT_EQ(StateOf(member.Call("getTopicList", about)), way.reads_topics) << name;
    EXPECT_EQ(StateOf(member.Call("joinChannel", about)), *way.order ? 1 : 3)
        << "the request waits";
    EXPECT_EQ(StateOf(owner.Call("handleJoinRequest", about)), 1) << name;
    EXPECT_EQ(StateOf(member.Call("sendTopic", about)), 1) << name;
  }
}

// Under what somebody has said stands the name of then, until they may speak again.
TEST_F(Memberships, NobodyWhoIsOutSpeaksThroughTheirName) {
  const std::string closed = Create({{"is_public", "0"}});
  const std::string hall =
      TextAt(owner.Call("getChatSessionList", {{"channel_sn", closed}}), "session_list/id");
  const auto join = [&] {
    return StateOf(guest.Call("joinChannel", {{"channel_sn", closed}, {"join_answer", "想學"}}));
  };
  const auto manage = [&](const char* call, const char* name, const char* value) {
    const Fields fields{
        {"channel_sn", closed}, {"channel_id", closed}, {"target_uid", guest.uid}, {name, value}};
    EXPECT_EQ(StateOf(owner.Call(call, fields)), 1) << call;
  };
  const auto rename = [&](const std::string& name) {
    guest.Call("modifyUserData", {{"name", name}});
    return TextAt(owner.Call("getChatList", {{"session_sn", hall}}), "chat_list/sender/name");
  };
  join();
  manage("handleJoinRequest", "is_accept", "1");
  guest.Call("sendChat", {{"session_sn", hall}, {"text", "早安"}});
  manage("handleChannelMember", "method", "3");
  EXPECT_EQ(join(), 1);
  EXPECT_EQ(rename("社長騙錢"), "guest") << "while the request waits";
  manage("handleJoinRequest", "is_accept", "0");
  EXPECT_EQ(join(), 1);
  EXPECT_EQ(rename("快退出"), "guest");
  manage("handleJoinRequest", "is_accept", "1");
  EXPECT_EQ(rename("阿吉"), "阿吉");

  server.Query(
      "INSERT INTO subscription (id, uid, channel_id, start_time, type, status) VALUES "
      "('once', '" +
      guest.uid + "', '" + closed + "', 0, 3, 1)");
  manage("channelBlockUser", "method", "");
  EXPECT_EQ(rename("穩賺"), "阿吉");
  guest.Call("leaveChannel", {{"channel_sn", closed}});
  EXPECT_EQ(join(), 1) << "to read";
  EXPECT_EQ(rename("穩賺不賠"), "阿吉");
  manage("channelUnblockUser", "method", "");
  EXPECT_EQ(rename("小吉"), "小吉");
}

TEST_F(Memberships, OnlyTheOwnerRemovesSubscribers) {
  const TestClient manager = AddMember("manager"), subscriber = AddMember("subscriber");
  const Fields about{{"channel_sn", paid}, {"channel_id", paid}, {"target_uid", subscriber.uid}};
  Fields remove = about, demote = about;
  remove.push_back({"method", "3"});
  demote.push_back({"method", "5"});
  EXPECT_EQ(StateOf(owner.Call("handleChannelMember", demote)), 1);
  EXPECT_EQ(StateOf(manager.Call("handleChannelMember", remove)), 10);
  EXPECT_EQ(StateOf(manager.Call("channelBlockUser", about)), 10);
  EXPECT_EQ(StateOf(owner.Call("handleChannelMember", remove)), 1);
}

TEST_F(Memberships, WhoManagesNoLongerRemovesNoPostsAndStreamsNoClass) {
  const TestClient manager = AddMember("manager");
  const std::string lesson =
      TextAt(owner.Call("submitSchedule",
                        {{"channel_sn", paid}, {"name", "課"}, {"start_time", "2090/1/1"}}),
             "schedule/id");
  const auto get_key = [&](const TestClient& client) {
    return TextAt(client.Call("setLiveStreamStatus", {{"schedule_sn", lesson}, {"status", "0"}}),
                  "upload_key");
  };
  const std::string key = get_key(manager);
  EXPECT_EQ(get_key(owner), key);
  const std::string post =
      TextAt(manager.Call("sendPost", {{"channel_sn", paid}, {"text", "第一課"}}), "post_info/id");
  owner.Call("handleChannelMember",
             {{"channel_sn", paid}, {"target_uid", manager.uid}, {"method", "5"}});
  EXPECT_NE(get_key(owner), key);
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

TEST_F(Memberships, WhoWasPutOutAndPaysIsInOrReadsUntilSomebodySaysYes) {
  for (const bool is_open : {true, false}) {
    const std::string sold = Create(
        {{"price", "199"}, {"auth_bypass_pay", "1"}, {"is_public", std::to_string(is_open)}});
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
    EXPECT_EQ(server.Query("SELECT grant_status FROM member WHERE channel_id = '" + sold +
                           "' AND uid = '" + stranger.uid + "'"),
              is_open ? "1\n" : "0\n");
    const DocNode joined = stranger.Call("joinChannel", about);  // as programs do then
    EXPECT_EQ(TextAt(joined, "channel/grant_status"), "1");
    EXPECT_EQ(TextAt(joined, "channel/is_muted"), is_open ? "0" : "1");
    owner.Call("handleJoinRequest", about);
    EXPECT_EQ(
        server.Query("SELECT auto_renewal FROM subscription WHERE channel_id = '" + sold + "'"),
        "1\n")
        << "whoever pays isn't let in for nothing";
  }
}

TEST_F(Memberships, WhoGetsACommunityGoesByTheirPresentName) {
  const std::string sold = Create({{"price", "199"}});
  Press(server, TextAt(guest.Call("addSubscription", {{"channel_sn", sold}}), "url"), "pay=1");
  guest.Call("leaveChannel", {{"channel_sn", sold}});
  guest.Call("modifyUserData", {{"name", "阿吉"}});
  owner.Call("deleteAccount");
  const DocNode seen = guest.Call("searchChannels", {{"filter", sold}, {"is_serial", "1"}});
  EXPECT_EQ(TextAt(seen, "channel_list/owner/name"), "阿吉");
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
