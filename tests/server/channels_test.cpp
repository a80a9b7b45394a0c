/*
 * Sends calls to a running server as owner, guest and stranger and checks the rules of
 * communities: who gets in, who may change what, who is told of it and what a search finds. A
 * typical test makes a call, compares the numeric state of the reply, and then reads the effect
 * back through another call or as another client. Join and GrantOf work as a pair for admission,
 * the first giving the outcome of the attempt and the second the standing it has led to. Tests
 * about live news log a ChatConnection in before the change, since they check what arrives on it.
 * Steps within a test build on each other, so their order matters.
 */
#include <gmock/gmock.h>

#include <functional>
#include <thread>

#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Channels : public ChannelTest {
 protected:
  // The one field join_answer carries whatever the channel asks for, be it an answer, a password
  // or a code. State 1 may mean that a request was filed or that the client is in, so use GrantOf
  // where the difference counts.
  int Join(const TestClient& client, const std::string& id, const std::string& answer = "") {
    return StateOf(client.Call("joinChannel", {{"channel_sn", id}, {"join_answer", answer}}));
  }
  // Has to be asked as the client in question, because grant_status is the asker's own standing:
  // "0" while a request waits, "1" for a member.
  std::string GrantOf(const TestClient& client, const std::string& id) {
    return TextAt(client.Call("searchChannels", {{"filter", id}, {"is_serial", "1"}}),
                  "channel_list/grant_status");
  }
};

TEST_F(Channels, AnswersAreReviewed) {
  const std::string id = Create({{"is_public", "0"}, {"join_quiz", "為什麼想來？"}});
  // The three attempts differ only in what came before: an empty answer is refused with 12, the
  // first real one files a request, and a second one meets the waiting request and gets 3.
  EXPECT_EQ(Join(guest, id), 12) << "without an answer";
  EXPECT_EQ(Join(guest, id, "想學"), 1);
  EXPECT_EQ(Join(guest, id, "想學"), 3) << "still waiting";
  EXPECT_EQ(GrantOf(guest, id), "0");
  const DocNode notices = owner.Call("getNotificationList");
  EXPECT_EQ(TextAt(notices, "list/type"), "2");
  EXPECT_EQ(TextAt(notices, "list/sender_id"), guest.uid);
  // The question is replaced while the request is pending. The notices above were fetched before
  // that, so it is the searchUsers call below that proves a request keeps the question it was an
  // answer to.
  owner.Call("submitChannel", {{"channel_sn", id}, {"name", "x"}, {"join_quiz", "每月捐 500？"}});
  const std::string answer = "「為什麼想來？」\n想學";
  EXPECT_EQ(TextAt(notices, "list/redeem_code"), answer);
  EXPECT_EQ(TextAt(owner.Call("searchUsers", {{"channel_sn", id}, {"max_users", "9"}}),
                   "user_list/join_answer"),
            answer);

  // Sent unchanged by two clients, so that only the sender makes the difference: applicants can't
  // accept themselves.
  const Fields accept{{"channel_sn", id}, {"target_uid", guest.uid}, {"is_accept", "1"}};
  EXPECT_EQ(StateOf(guest.Call("handleJoinRequest", accept)), 10);
  EXPECT_EQ(TextAt(owner.Call("handleJoinRequest", accept), "grant_status"), "1");
  EXPECT_EQ(GrantOf(guest, id), "1");
}

TEST_F(Channels, ApplicantsTakeAWayInThatHasOpenedSince) {
  // Takes the rules by value and puts the id and the name in front of that copy, so a caller gives
  // only what is to change.
  const auto change = [&](const std::string& id, Fields rules) {
    rules.insert(rules.begin(), {{"channel_sn", id}, {"name", "讀書小島"}});
    EXPECT_EQ(StateOf(owner.Call("submitChannel", rules)), 1);
  };
  // Both requests must be pending before the rules change. The guest then gets in by the new
  // password, and the stranger by the channel turning public.
  const std::string id = Create({{"is_public", "0"}});
  EXPECT_EQ(Join(guest, id, "想學"), 1);
  EXPECT_EQ(Join(stranger, id, "想學"), 1);
  change(id, {{"auth_type", "1"}, {"join_passwd", "芝麻"}});
  EXPECT_EQ(Join(guest, id, "綠豆"), 4);
  // Filing the request also gave 1, so the state alone wouldn't show that the password has turned
  // an applicant into a member. GrantOf settles it.
  EXPECT_EQ(Join(guest, id, "芝麻"), 1);
  EXPECT_EQ(GrantOf(guest, id), "1");
  change(id, {{"is_public", "1"}});
  // No answer is given, and the request that still waits is no obstacle: the reply is 1, not the 3
  // for applying twice.
  EXPECT_EQ(Join(stranger, id), 1);
  EXPECT_EQ(GrantOf(stranger, id), "1");
  // Two requests had been filed, and nobody ever decided on them. Getting in another way has to
  // clear them from the owner's list all the same.
  EXPECT_THAT(TextsOf(owner.Call("getNotificationList"), "list", "type"), IsEmpty());
}

TEST_F(Channels, WhoIsNoMemberIsNotForManagersToRead) {
  const std::string id = Create({{"is_public", "0"}, {"join_quiz", "為什麼想來？"}});
  const auto decide = [&](const char* is_accept) {
    owner.Call("handleJoinRequest",
               {{"channel_sn", id}, {"target_uid", guest.uid}, {"is_accept", is_accept}});
  };
  const auto leave = [&] { guest.Call("leaveChannel", {{"channel_sn", id}}); };
  // Looks the guest up by name (type 0), by uid (1) and by email address (2). The address has to
  // show in all three or in none. A search without a hit makes TextAt give an empty string, which
  // is what the false case compares with.
  const auto expect_found = [&](bool is_found) {
    for (const auto& [type, filter] :
         Fields{{"0", "guest"}, {"1", guest.uid}, {"2", "guest@example.com"}}) {
      const DocNode found =
          owner.Call("searchUsers",
                     {{"channel_sn", id}, {"type", type}, {"filter", filter}, {"max_users", "9"}});
      EXPECT_EQ(TextAt(found, "user_list/email"), is_found ? "guest@example.com" : "") << type;
    }
  };
  // Three ways for the tie to end: the owner refuses, the applicant withdraws, or the guest is
  // accepted and leaves later. The last one also checks in between that a member can be found.
  const std::function<void()> ends[] = {[&] { decide("0"); }, leave,
                                        [&] { decide("1"), expect_found(true), leave(); }};
  for (const auto& end : ends) {
    // Each round starts with a new request, so the ending before it must have removed the old one.
    // Otherwise this would give 3.
    EXPECT_EQ(Join(guest, id, "想學"), 1);
    expect_found(true);
    end();
    expect_found(false);
  }
}

TEST_F(Channels, PasswordsAndCodesOpen) {
  // With auth_type 1 the password decides at once and no manager is asked: 4 for a wrong one, 1
  // for the right one.
  const std::string secret =
      Create({{"is_public", "0"}, {"auth_type", "1"}, {"join_passwd", "六條弦"}});
  EXPECT_EQ(Join(guest, secret, "四條弦"), 4);
  EXPECT_EQ(Join(guest, secret, "六條弦"), 1);
  const DocNode seen = guest.Call("searchChannels", {{"filter", secret}, {"is_serial", "1"}});
  // The guest is a member by now and still must not get the password back. Find gives null only
  // for a field that is absent, whereas TextAt would give the same empty string for a field that
  // is there but empty.
  EXPECT_EQ(seen.Find("channel_list")->Find("join_passwd"), nullptr);

  // With auth_type 2 each code lets one person in. State 5 is a code that doesn't exist and 6 one
  // that is used up, so the stranger needs the second code after the guest has taken the first.
  const std::string coded = Create({{"is_public", "0"}, {"auth_type", "2"}});
  const DocNode made = owner.Call("generateJoinSerials", {{"channel_sn", coded}, {"amount", "2"}});
  const std::vector<std::string> codes = TextsOf(made, "list", "code");
  // Has to stop the test here, since codes[0] and codes[1] are read below.
  ASSERT_EQ(codes.size(), 2u);
  EXPECT_EQ(Join(guest, coded, "WRONG"), 5);
  EXPECT_EQ(Join(guest, coded, codes[0]), 1);
  EXPECT_EQ(Join(stranger, coded, codes[0]), 6);
  EXPECT_EQ(Join(stranger, coded, codes[1]), 1);
  // Counts the codes redeemed, not the attempts: of the four above, two succeeded.
  EXPECT_EQ(TextAt(owner.Call("generateJoinSerials", {{"channel_sn", coded}}), "used"), "2");
}

TEST_F(Channels, ANameIsOneLineWithoutTagsAndNotBlank) {
  // Method 4 makes the guest a manager, so that a refusal below is about the name and not about
  // who asks.
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  // Each row is a call, the field that holds the name in it, and the state it refuses with. The
  // account's own name has a state of its own, 3, while the other three share 910.
  const struct {
    const char *call, *field;
    int refusal;
  } kNames[] = {{"modifyUserData", "name", 3},
                {"submitChannel", "name", 910},
                {"setChannelPersonalInfo", "nickname", 910},
                {"submitSchedule", "speaker", 910}};
  for (const auto& [call, field, refusal] : kNames) {
    // One set of fields serves all four calls. Where the tested field is itself "name", the list
    // holds "name" twice, and the test relies on the first one counting. Put the other way round,
    // the harmless value would hide each bad one.
    const auto save = [&](const char* name) {
      return StateOf(guest.Call(
          call,
          {{field, name}, {"name", "課"}, {"channel_sn", channel}, {"start_time", "2090/1/1"}}));
    };
    // The ideographic space U+3000 counts as blank like the ordinary one. A line break or a tag
    // gets the whole name refused rather than cut out.
    for (const char* name : {" ", "\u3000", "一\n二", "<b>x</b>"}) {
      EXPECT_EQ(save(name), refusal) << call << name;
    }
    // These have to pass: a name that somebody else bears already, one with spaces and a dash
    // inside, and an emoji alone, which has no letter but isn't blank.
    for (const char* name : {"owner", "讀書小島", "小芸 - 讀書小島", "❤️"}) {
      EXPECT_EQ(save(name), 1) << call << name;
    }
  }
  // The emoji was the last value saved as account name and as nickname, so the sender's name must
  // be the emoji whichever of the two a chat shows.
  const DocNode said = guest.Call("sendChat", {{"session_sn", room}, {"text", "早安"}});
  EXPECT_EQ(TextAt(said, "chat_info/sender/name"), "❤️");
}

TEST_F(Channels, TheNewestStandsFirstBelowThePinnedOnes) {
  // The three are created from left to right, so the one that gets pinned is the oldest. It can
  // only come first because of the pin.
  const std::string pinned = Create({}), older = Create({}), newest = Create({});
  EXPECT_EQ(StateOf(owner.Call("pinChannel", {{"channel_sn", pinned}, {"flag", "1"}})), 1);
  const DocNode own = owner.Call("searchChannels", {{"has_joined", "1"}});
  const std::vector<std::string> ids = TextsOf(own, "channel_list", "id");
  // The owner's list holds the fixture's channel too, hence at least three and a comparison of the
  // first three only. With fewer, begin() + 3 would run past the end.
  ASSERT_GE(ids.size(), 3u);
  EXPECT_THAT(std::vector(ids.begin(), ids.begin() + 3), ElementsAre(pinned, newest, older));
}

TEST_F(Channels, WhoIsBlockedStaysOut) {
  // Blocking names the channel channel_id, where the other calls here say channel_sn.
  const Fields block{{"channel_id", channel}, {"target_uid", guest.uid}};
  EXPECT_EQ(StateOf(guest.Call("channelBlockUser", block)), 10);
  ChatConnection guests(server);
  // The connection has to stand before the block, as the test is about what arrives at that
  // moment.
  ASSERT_TRUE(guests.LogIn(guest));
  EXPECT_EQ(StateOf(owner.Call("channelBlockUser", block)), 1);
  ASSERT_TRUE(guests.Hear()) << "there is a notice";
  // Hear takes one message at a time. The notice comes first and has to be read off before the
  // change with the new standing can be looked at.
  const auto change = guests.Hear();
  ASSERT_TRUE(change) << "whoever is put out hears of it, though the owner's client says nothing";
  EXPECT_THAT(change->body, HasSubstr("<grant_status>3</grant_status>"));
  // A blocked person gets 7 even though anybody else could walk in. Lifting the block is enough to
  // make the same attempt succeed.
  EXPECT_EQ(Join(guest, channel), 7);
  owner.Call("channelUnblockUser", block);
  EXPECT_EQ(Join(guest, channel), 1);
}

TEST_F(Channels, WhoWasAwayFindsWhatTheyMayDoNow) {
  // Compares the newest notice and then clears the whole list, because status 2 without a notif_sn
  // applies to all notices. So each step sees only what it has caused, and an empty text stands
  // for no notice.
  const auto expect_told = [&](const TestClient& client, const std::string& text) {
    EXPECT_EQ(TextAt(client.Call("getNotificationList"), "list/text"), text);
    client.Call("setNotificationStatus", {{"status", "2"}});
  };
  // Muting, promoting and removing, in this order: the removal has to come last, since the other
  // two need somebody who is still a member.
  for (const auto& [method, text] :
       Fields{{"1", "「owner」改了你在這裡的權限：你暫時不能在這裡發言了。"},
              {"4", "「owner」改了你在這裡的權限：你現在是這裡的管理員。"},
              {"3", "「owner」把你移出社群了"}}) {
    owner.Call("handleChannelMember",
               {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", method}});
    expect_told(guest, text);
  }
  // The guest was removed in the last round and has to be a member again for the block to put
  // anybody out. The stranger has never joined, so the same block tells them nothing.
  Join(guest, channel);
  for (const TestClient* client : {&guest, &stranger}) {
    owner.Call("channelBlockUser", {{"channel_id", channel}, {"target_uid", client->uid}});
  }
  expect_told(guest, "「owner」把你移出社群了");
  expect_told(stranger, "");

  const std::string closed = Create({{"is_public", "0"}});
  Join(stranger, closed, "想學");
  // Without is_accept the request is refused, and the response ends up behind the colon of the
  // notice.
  owner.Call("handleJoinRequest",
             {{"channel_sn", closed}, {"target_uid", stranger.uid}, {"response", "額滿了"}});
  expect_told(stranger, "「owner」沒有通過你的加入申請：額滿了");
}

TEST_F(Channels, OnlyNewcomersAreWelcomed) {
  const std::string open = Create({{"name", "晨讀"}, {"welcome_msg", "{user} 你好"}});
  // Only the first of these three entries may bring a welcome. Leaving in between doesn't make
  // anybody new again.
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(StateOf(guest.Call("joinChannel", {{"channel_sn", open}})), 1);
    EXPECT_EQ(StateOf(guest.Call("leaveChannel", {{"channel_sn", open}})), 1);
  }
  owner.Call("setPayeeData", {{"accountType", "1"}});
  server.Query("UPDATE channel SET price = 199 WHERE id = '" + open + "'");
  // Pays at the address that addSubscription has given. The guest thus becomes a subscriber, is
  // then removed by method 3 and joins once more, which is still no reason for a second welcome.
  Press(server, TextAt(guest.Call("addSubscription", {{"channel_sn", open}}), "url"), "pay=1");
  owner.Call("handleChannelMember",
             {{"channel_sn", open}, {"target_uid", guest.uid}, {"method", "3"}});
  EXPECT_EQ(StateOf(guest.Call("joinChannel", {{"channel_sn", open}})), 1);
  server.Query("UPDATE channel SET price = 0 WHERE id = '" + open + "'");
  // A block between two people doesn't close the channel, so the stranger gets in with 1. The list
  // the owner reads below nevertheless has no welcome for them.
  owner.Call("blockUser", {{"target_uid", stranger.uid}});
  EXPECT_EQ(StateOf(stranger.Call("joinChannel", {{"channel_sn", open}})), 1);
  const std::string hall =
      TextAt(owner.Call("getChatSessionList", {{"channel_sn", open}}), "session_list/id");
  const DocNode chats = owner.Call("getChatList", {{"session_sn", hall}, {"max_chats", "50"}});
  // Five calls of joinChannel, four by the guest and one by the stranger, leave a single line. The
  // limit of 50 gives repeated welcomes room to show up. The placeholder {user} has become the
  // name in brackets.
  EXPECT_THAT(TextsOf(chats, "chat_list", "text"), ElementsAre("「guest」 你好"));
  EXPECT_EQ(TextAt(chats, "chat_list/sender/uid"), open) << "the community says it, not a person";
  EXPECT_EQ(TextAt(chats, "chat_list/sender/name"), "晨讀");
}

TEST_F(Channels, OwnershipPassesOn) {
  // State 5 keeps an owner from leaving while there are other members. The channel has to be
  // handed over first, which is method 6.
  EXPECT_EQ(StateOf(owner.Call("leaveChannel", {{"channel_sn", channel}})), 5);
  Join(stranger, channel);
  const Fields private_room{{"channel_sn", channel}, {"type", "1"}};
  // Type 1 opens the private room between a member and whoever owns the channel at that time. Its
  // id is kept to tell after each handover whether the same request leads to the same room.
  const std::string old_room = TextAt(stranger.Call("joinChat", private_room), "session/id");
  const DocNode handed = owner.Call(
      "handleChannelMember", {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "6"}});
  EXPECT_EQ(StateOf(handed), 1);
  // What was said to the former owner stays between the two, and is not the next one's to read.
  const auto see = [&](const TestClient& client) {
    const DocNode rooms = client.Call("getChatSessionList", {{"channel_sn", channel}});
    return TextsOf(rooms, "session_list", "name");
  };
  const std::string name = see(guest).front();
  // The common room is the new owner's only one. The private room with the stranger shows up below
  // for the two who have talked in it, and for nobody else.
  EXPECT_THAT(see(guest), ElementsAre(name));
  EXPECT_THAT(see(owner), testing::UnorderedElementsAre(name, "stranger"));
  EXPECT_THAT(see(stranger), testing::UnorderedElementsAre(name, "owner"));
  const DocNode opened = stranger.Call("joinChat", private_room);
  EXPECT_EQ(TextAt(opened, "session/name"), "guest");
  // The same request by the same member now opens another room, because the person on the other
  // side has changed.
  EXPECT_NE(TextAt(opened, "session/id"), old_room);
  // Back in the same hands, it is the same room again.
  guest.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", owner.uid}, {"method", "6"}});
  EXPECT_EQ(TextAt(stranger.Call("joinChat", private_room), "session/id"), old_room);
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "6"}});
  // The guest is the owner again, so leaving now gives 1 instead of the 5 above. Once out, the
  // former owner has no say left, and the last call gets 10.
  EXPECT_EQ(StateOf(owner.Call("leaveChannel", {{"channel_sn", channel}})), 1);
  EXPECT_EQ(StateOf(guest.Call("submitChannel", {{"channel_sn", channel}, {"name", "新名字"}})), 1);
  EXPECT_EQ(StateOf(owner.Call("submitChannel", {{"channel_sn", channel}, {"name", "舊名字"}})),
            10);
}

TEST_F(Channels, NobodyIsToldWhatIsNotTrue) {
  ChatConnection owners(server), guests(server);
  ASSERT_TRUE(owners.LogIn(owner) && guests.LogIn(guest));
  // The owner's connection claims four changes of the guest's standing that have never been made.
  // Even from the owner such a message must not be passed on.
  for (const char* method : {"6", "4", "3", "1"}) {
    owners.Say(room, 9,
               "<member><target_uid>" + guest.uid + "</target_uid><method>" + method +
                   "</method></member>");
  }
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  // Takes the very first message that arrives. Had the claims got through, it would be the one
  // with method 6 and not the real change.
  const auto heard = guests.Hear();
  ASSERT_TRUE(heard);
  EXPECT_THAT(heard->body, HasSubstr("<method>4</method>"));
}

TEST_F(Channels, OnlyANewOwnerIsEverybodysBusiness) {
  // The stranger has to be a member, or hearing nothing would prove nothing.
  stranger.Call("joinChannel", {{"channel_sn", channel}});
  ChatConnection guests(server), strangers(server);
  ASSERT_TRUE(guests.LogIn(guest) && strangers.LogIn(stranger));
  const int kMember = 9;
  // Waits for messages of the given type, so that notices coming along don't disturb the count of
  // changes. A failed ASSERT_TRUE in here leaves only the lambda, not the test.
  const auto expect_heard = [&](ChatConnection& listener, const std::string& method) {
    const auto heard = listener.HearOf(kMember);
    ASSERT_TRUE(heard);
    EXPECT_THAT(heard->body, HasSubstr("<method>" + method + "</method>"));
  };
  for (const std::string method : {"1", "2", "4", "6"}) {
    owner.Call("handleChannelMember",
               {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", method}});
    expect_heard(guests, method);
  }
  // Read only after all four changes. If the stranger had been told of 1, 2 or 4, one of these
  // would be the first message of this type, so finding "6" shows that those were kept from them.
  expect_heard(strangers, "6");
}

TEST_F(Channels, WhoInheritsAChannelIsTold) {
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  owner.Call("deleteAccount");
  // Two messages follow, and the test doesn't settle which comes first: both bodies are joined and
  // searched together.
  const auto relay = guests.Hear();
  ASSERT_TRUE(relay);
  const auto second = guests.Hear();
  ASSERT_TRUE(second);
  EXPECT_THAT(relay->body + second->body, HasSubstr("<target_uid>" + guest.uid));
  // The notice is read after the deletion, so the former owner already appears under the name that
  // stands for people who are gone.
  EXPECT_EQ(TextAt(guest.Call("getNotificationList"), "list/text"),
            "「已離開的成員」把這個社群交給你主持了");
}

TEST_F(Channels, ADeletedAccountsCommunityGoesToAManagerOrTheOldestMember) {
  const TestClient manager = TestClient::Register(server, "manager@example.com");
  for (const TestClient& client : {stranger, manager}) Join(client, channel);
  // The comparison in brackets yields 1 for the stranger and 0 for the others, which puts the
  // stranger's joining one second later. Without it the guest and the stranger could bear the same
  // time, and who is older would be open. In the same way is_proxy becomes 1 for the manager
  // alone.
  server.Query("UPDATE member SET join_time = join_time + (uid = '" + stranger.uid +
               "'), is_proxy = uid = '" + manager.uid + "' WHERE channel_id = '" + channel + "'");
  const auto find_owner = [&] {
    // Asked as the stranger, whose account outlives both deletions.
    const DocNode seen = stranger.Call("searchChannels", {{"filter", channel}, {"is_serial", "1"}});
    return TextAt(seen, "channel_list/owner/uid");
  };
  owner.Call("deleteAccount");
  // Being a manager counts more than having been there longer. Only when no manager is left does
  // the older of the two remaining members, the guest, take over.
  EXPECT_EQ(find_owner(), manager.uid);
  manager.Call("deleteAccount");
  EXPECT_EQ(find_owner(), guest.uid);
}

// 11 is what is gone, and 10 what the asker may not do.
TEST_F(Channels, WhatIsGoneIsNotCalledForbidden) {
  const auto promote = [&](const TestClient& target) {
    return StateOf(
        owner.Call("handleChannelMember",
                   {{"channel_sn", channel}, {"target_uid", target.uid}, {"method", "4"}}));
  };
  // The owner is there but can't be promoted, hence 10. The guest gets 11 only after leaving, as
  // there is no such member any more.
  EXPECT_EQ(promote(owner), 10);
  guest.Call("leaveChannel", {{"channel_sn", channel}});
  EXPECT_EQ(promote(guest), 11);
  const std::string post =
      TextAt(owner.Call("sendPost", {{"channel_sn", channel}, {"text", "貼文"}}), "post_info/id");
  // The order matters. While the post stands, the stranger is told that they may not touch it.
  // Once it is removed, the same outsider gets 11, so its absence is checked before their rights.
  EXPECT_EQ(StateOf(stranger.Call("removePost", {{"post_sn", post}})), 10);
  owner.Call("removePost", {{"post_sn", post}});
  EXPECT_EQ(StateOf(stranger.Call("likePost", {{"post_sn", post}, {"like_type", "1"}})), 11);
  EXPECT_EQ(StateOf(owner.Call("getQuizList", {{"bank_id", "1"}})), 11);
}

TEST_F(Channels, TheOwnerStandsAboveTheManagers) {
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  const DocNode members =
      owner.Call("searchUsers", {{"channel_sn", channel}, {"max_users", "9"}, {"type", "0"}});
  // ElementsAre also fixes the order, with the owner in front of the manager.
  EXPECT_THAT(TextsOf(members, "user_list", "uid"), ElementsAre(owner.uid, guest.uid));
}

TEST_F(Channels, VisitorsKnowOnlyThoseWhosePostsTheySee) {
  owner.Call("sendPost", {{"channel_sn", channel}, {"text", "早安"}});
  // Searches as somebody who isn't a member, by uid, so that a name shared with others can't blur
  // the result.
  const auto find = [&](const TestClient& member) {
    const Fields search{{"channel_sn", channel}, {"type", "1"}, {"filter", member.uid}};
    return TextsOf(stranger.Call("searchUsers", search), "user_list", "uid");
  };
  EXPECT_THAT(find(owner), ElementsAre(owner.uid));
  // The guest is a member just like the owner, but has posted nothing, and so a visitor doesn't
  // learn of them.
  EXPECT_THAT(find(guest), IsEmpty());
}

TEST_F(Channels, AnOwnerWhoIsAloneMayLeaveAndClosesTheChannel) {
  // Makes the owner the only member. With the guest still there, the next call would give 5.
  guest.Call("leaveChannel", {{"channel_sn", channel}});
  EXPECT_EQ(StateOf(owner.Call("leaveChannel", {{"channel_sn", channel}})), 1);
  // The channel has ended with its last member, so it is reported as gone and not as closed to
  // this guest.
  EXPECT_EQ(Join(guest, channel), 11);
}

TEST_F(Channels, AManagerEditsAPricedChannelButNotItsPrice) {
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "4"}});
  // Payee data have to be there before a price can be set; without them a new price is refused
  // with 942.
  owner.Call("setPayeeData", {{"accountType", "1"}});
  owner.Call("submitChannel", {{"channel_sn", channel}, {"name", "讀書小島"}, {"price", "300"}});
  // What a manager may change and what they may not is sent in one call. It isn't refused as a
  // whole: name and welcome are saved, while price and auth_bypass_pay keep their values.
  const DocNode saved = guest.Call("submitChannel", {{"channel_sn", channel},
                                                     {"name", "新名字"},
                                                     {"welcome_msg", "門禁 4711"},
                                                     {"price", "1"},
                                                     {"auth_bypass_pay", "1"}});
  EXPECT_EQ(TextAt(saved, "channel/name"), "新名字");
  EXPECT_EQ(TextAt(saved, "channel/price"), "300");
  EXPECT_EQ(TextAt(saved, "channel/auth_bypass_pay"), "0") << "who needn't pay it";
  EXPECT_EQ(TextAt(saved, "channel/welcome_msg"), "門禁 4711");
  const DocNode found = stranger.Call("searchChannels", {{"filter", channel}, {"is_serial", "1"}});
  EXPECT_EQ(TextAt(found, "channel_list/welcome_msg"), "") << "that is for newcomers";
}

TEST_F(Channels, WhoIsGivenAPricedChannelNeedsPayeeDataOnlyForAnotherPrice) {
  // Payee data belong to the person and don't pass on with the channel, so after the handover the
  // guest owns a priced channel without having any.
  owner.Call("setPayeeData", {{"accountType", "1"}});
  owner.Call("submitChannel", {{"channel_sn", channel}, {"name", "讀書小島"}, {"price", "300"}});
  owner.Call("handleChannelMember",
             {{"channel_sn", channel}, {"target_uid", guest.uid}, {"method", "6"}});
  const auto save = [&](const char* name, const char* price) {
    return guest.Call("submitChannel", {{"channel_sn", channel}, {"name", name}, {"price", price}});
  };
  // Sending back the 300 that is already set is no change of price, and the rename goes through.
  // With 400 the guest would set a price of their own.
  EXPECT_EQ(TextAt(save("新名字", "300"), "channel/name"), "新名字");
  EXPECT_EQ(StateOf(save("新名字", "400")), 942);
}

// Of what one sender says about one thing, the newest is kept, and only the first is announced.
TEST_F(Channels, OfWhatIsUnreadOnlyTheNewestIsKept) {
  // Reads until nothing more arrives within the wait, adding 1 for a message of type 2 and 0 for
  // others. This also empties the connection, so the next call counts only what is new.
  const auto hear_notices = [](ChatConnection& listener) {
    int count = 0;
    while (const auto heard = listener.Hear(300)) count += heard->type == 2;
    return count;
  };
  ChatConnection guests(server);
  ASSERT_TRUE(guests.LogIn(guest));
  const std::string closed = Create({{"is_public", "0"}});
  const auto list = [](const TestClient& client) {
    return TextsOf(client.Call("getNotificationList"), "list", "text");
  };
  EXPECT_EQ(Join(stranger, closed, "讓我進去"), 1);
  EXPECT_THAT(list(owner), ElementsAre("想加入「讀書小島」"));
  stranger.Call("leaveChannel", {{"channel_sn", closed}});
  EXPECT_THAT(list(owner), IsEmpty()) << "gone with the request";

  const std::string question = TextAt(
      guest.Call("sendChat", {{"session_sn", room}, {"text", "誰能帶路？"}}), "chat_info/id");
  // Each of these replies to the same question by the guest, so together they are one sender
  // speaking of one thing.
  const auto answer = [&](const std::string& text) {
    owner.Call("sendChat", {{"session_sn", room}, {"text", text}, {"reply_chat_sn", question}});
  };
  for (const char* text : {"喂", "在嗎", "回一下"}) answer(text);
  EXPECT_THAT(list(guest), ElementsAre("「owner」說：回一下"));
  // All three are relayed to the open connection, though the list keeps just the last text.
  EXPECT_EQ(hear_notices(guests), 3) << "their programs shall show the latest at once";
  guest.Call("blockUser", {{"target_uid", owner.uid}});
  answer("最後一次");
  // The block works in both directions of time: the new answer isn't relayed, and the notice from
  // before it is no longer listed.
  EXPECT_EQ(hear_notices(guests), 0);
  EXPECT_THAT(list(guest), IsEmpty());
}

TEST_F(Channels, MarkingAllNoticesReadBringsNoDeletedOneBack) {
  const std::string closed = Create({{"is_public", "0"}});
  // Two different senders are needed here, as several requests by one of them wouldn't give two
  // notices to tell apart.
  Join(guest, closed, "想學");
  Join(stranger, closed, "我也想");
  const auto list = [&] { return TextsOf(owner.Call("getNotificationList"), "list", "id"); };
  const std::vector<std::string> ids = list();
  ASSERT_EQ(ids.size(), 2u);
  owner.Call("setNotificationStatus", {{"notif_sn", ids[0]}, {"status", "2"}});
  // Without a notif_sn this marks everything as read. It must pass over the notice deleted just
  // before, or status 1 would replace its status 2 and bring it back.
  owner.Call("setNotificationStatus", {{"status", "1"}});
  EXPECT_THAT(list(), ElementsAre(ids[1]));
}

TEST_F(Channels, ANumberFindsOneChannel) {
  // An empty channel_sn creates a channel. Its name contains the id of the fixture's channel, so a
  // plain text search would find both. The number has to win, and only the channel that bears it
  // may be found.
  EXPECT_NE(TextAt(guest.Call("submitChannel", {{"channel_sn", ""}, {"name", "ID " + channel}}),
                   "channel/id"),
            "");
  const DocNode found = stranger.Call("searchChannels", {{"filter", channel}});
  EXPECT_THAT(TextsOf(found, "channel_list", "id"), ElementsAre(channel));
}

TEST_F(Channels, TextsFromOutsideStayTexts) {
  // A quote that ends the text of a query, the wildcard of LIKE and a condition that is true for
  // each row. Taken literally, none of them occurs in a channel, so the search succeeds and finds
  // nothing.
  for (const std::string filter : {"'; DROP TABLE user; --", "%", "存' OR '1'='1"}) {
    const DocNode found = stranger.Call("searchChannels", {{"filter", filter}});
    EXPECT_EQ(StateOf(found), 1);
    EXPECT_THAT(TextsOf(found, "channel_list", "id"), IsEmpty()) << filter;
  }
  EXPECT_EQ(StateOf(owner.Call("submitChannel", {{"channel_sn", ""}, {"name", "<b>x</b>"}})), 910);
  EXPECT_EQ(StateOf(owner.Call("getUserData")), 1) << "the table is still there";
}

TEST_F(Channels, TwoWhoWriteAtOnceLoseNothing) {
  constexpr int kChats = 60;
  const auto write = [&](const TestClient& client) {
    for (int i = 0; i < kChats; ++i) {
      EXPECT_EQ(StateOf(client.Call("sendChat", {{"session_sn", room}, {"text", "x"}})), 1);
    }
  };
  // The guest writes from a second thread while the owner writes from this one. The join has to
  // come before the list is read, or chats could still be missing.
  std::thread other([&] { write(guest); });
  write(owner);
  other.join();
  const std::vector<std::string> places =
      TextsOf(owner.Call("getChatList", {{"session_sn", room}}), "chat_list", "seq");
  ASSERT_EQ(places.size(), 2u * kChats);
  // Places must run from 1 to 120 without a gap. If two chats got the same place, say 1, 2, 2,
  // then index 2 would hold "2" where "3" is due.
  for (int i = 0; i < 2 * kChats; ++i) EXPECT_EQ(places[i], std::to_string(i + 1));
}

TEST_F(Channels, ParallelGuessesOfAPasswordAreCounted) {
  const std::string id = Create({{"is_public", "0"}, {"auth_type", "1"}, {"join_passwd", "弦"}});
  {
    // A jthread joins when it is destroyed, so the end of this block waits for all 44 wrong
    // guesses before the right password is tried.
    std::vector<std::jthread> guesses;
    for (int i = 0; i < 44; ++i) guesses.emplace_back([&] { Join(guest, id, "錯"); });
  }
  // Too many failures lock the guest out even with the right password. They are counted for each
  // person, so the stranger still gets in.
  EXPECT_EQ(Join(guest, id, "弦"), 429);
  EXPECT_EQ(Join(stranger, id, "弦"), 1);
}

TEST_F(Channels, PrivateChannelsWithAPriceCanBeJoined) {
  EXPECT_EQ(StateOf(guest.Call("addSubscription", {{"channel_sn", channel}})), 12) << "it is free";
  owner.Call("setPayeeData", {{"accountType", "1"}});
  // With auth_bypass_pay one of the two is enough, payment or passing the check. Having paid, the
  // guest gets in without a manager's decision.
  const std::string either = Create({{"is_public", "0"}, {"price", "9"}, {"auth_bypass_pay", "1"}});
  Press(server, TextAt(guest.Call("addSubscription", {{"channel_sn", either}}), "url"), "pay=1");
  EXPECT_EQ(Join(guest, either), 1) << "who has paid needs no answer";
  EXPECT_EQ(GrantOf(guest, either), "1");

  // Without it both are needed. Being accepted makes the guest a member, as GrantOf shows, but the
  // topics stay closed with 10 until the price is paid.
  const std::string both = Create({{"is_public", "0"}, {"price", "9"}});
  EXPECT_EQ(Join(guest, both, "想學"), 1);
  owner.Call("handleJoinRequest",
             {{"channel_sn", both}, {"target_uid", guest.uid}, {"is_accept", "1"}});
  EXPECT_EQ(GrantOf(guest, both), "1");
  EXPECT_THAT(TextsOf(owner.Call("getNotificationList"), "list", "id"), IsEmpty());
  EXPECT_EQ(StateOf(guest.Call("getTopicList", {{"channel_sn", both}})), 10) << "still unpaid";
}

TEST_F(Channels, WhoPassesTheCheckNeedNotPayWhereTheOwnerSaysSo) {
  owner.Call("setPayeeData", {{"accountType", "1"}});
  // Makes a new channel each time, so the guest always comes as an outsider. A code is generated
  // for either rule but used only for rule 2. The result is the state of reading the topics, which
  // joining alone doesn't open.
  const auto read_after_joining = [&](const char* rule, const char* is_for_free) {
    const std::string id = Create({{"is_public", "0"},
                                   {"auth_type", rule},
                                   {"join_passwd", "弦"},
                                   {"price", "9"},
                                   {"auth_bypass_pay", is_for_free}});
    const DocNode made = owner.Call("generateJoinSerials", {{"channel_sn", id}, {"amount", "1"}});
    EXPECT_EQ(Join(guest, id, *rule == '1' ? "弦" : TextAt(made, "list/code")), 1);
    return StateOf(guest.Call("getTopicList", {{"channel_sn", id}}));
  };
  for (const char* rule : {"1", "2"}) {
    EXPECT_EQ(read_after_joining(rule, "0"), 10);
    EXPECT_EQ(read_after_joining(rule, "1"), 1);
  }
}

TEST_F(Channels, ANameCountsMoreThanADescription) {
  // Here the searched word stands only in the description, and in the other channel only in the
  // name. Both must be found, with the name first.
  owner.Call("submitChannel", {{"channel_sn", channel},
                               {"name", "讀書小島"},
                               {"text", "先吃蔥抓餅再看財報"},
                               {"is_public", "1"},
                               {"is_searchable", "1"}});
  const std::string smaller = Create({{"name", "蔥抓餅研究社"}});
  EXPECT_THAT(
      TextsOf(stranger.Call("searchChannels", {{"filter", "蔥抓餅"}}), "channel_list", "id"),
      ElementsAre(smaller, channel));
}

TEST_F(Channels, WhoHasPaidAndLeftFindsAHiddenChannelAgain) {
  owner.Call("setPayeeData", {{"accountType", "1"}});
  const std::string garden = Create({{"name", "陽台菜園"}, {"price", "199"}});
  Press(server, TextAt(guest.Call("addSubscription", {{"channel_sn", garden}}), "url"), "pay=1");
  // Hidden only after the guest has paid. When they leave, the payment is all that still ties them
  // to the channel, and it makes the difference between them and the stranger below.
  owner.Call("submitChannel",
             {{"channel_sn", garden}, {"name", "陽台菜園"}, {"price", "199"}, {"is_hidden", "1"}});
  EXPECT_EQ(StateOf(guest.Call("leaveChannel", {{"channel_sn", garden}})), 1);
  const auto find = [](const TestClient& client) {
    return TextsOf(client.Call("searchChannels", {{"filter", "菜園"}}), "channel_list", "id");
  };
  EXPECT_THAT(find(guest), ElementsAre(garden));
  EXPECT_THAT(find(stranger), IsEmpty());
}

TEST_F(Channels, ASearchByNameFindsJoinedChannels) {
  // Two characters of the name are enough. Contains leaves room for other channels that match.
  EXPECT_THAT(TextsOf(guest.Call("searchChannels", {{"filter", "讀書"}}), "channel_list", "id"),
              testing::Contains(channel));
}

}  // namespace
}  // namespace quorli
