// A client that got no answer asks again, with the same key.

#include <gmock/gmock.h>

#include <future>

#include "kit/base/documents/json.h"
#include "tests/server/channel_fixture.h"

namespace quorli {
namespace {

// The tests give a client a call_key, repeat a call and look at is_repeated, which tells whether
// the answer was a kept one. A client keeps its key until NewKey is called, so calls in between
// count as the same one.
class AskedAgain : public ChannelTest {
 protected:
  // A new key for the client's next call.
  void NewKey(TestClient& client) {
    // Room for 32 hexadecimal digits and the closing zero. The first key is 31 zeros and a 1. The
    // counter is shared by all clients of a test, so no two of them get the same key by chance.
    char key[33];
    std::snprintf(key, sizeof key, "%032x", ++last_key_);
    client.call_key = key;
  }
  int last_key_ = 0;
};

// The server is restarted between the two tries, so the kept answer must survive that. The whole
// text of the answer is compared, not just the id.
TEST_F(AskedAgain, AMessageStandsThereOnce) {
  NewKey(guest);
  const Fields words{{"session_sn", room}, {"text", "早安"}, {"sig", "1"}};
  const DocNode first = guest.Call("sendChat", words);
  EXPECT_FALSE(guest.is_repeated);
  server.Stop();
  server.Start();
  EXPECT_EQ(WriteJson(guest.Call("sendChat", words)), WriteJson(first));
  EXPECT_TRUE(guest.is_repeated);
  // Meant as another one.
  const std::string key = guest.call_key;
  NewKey(guest);
  EXPECT_NE(TextAt(guest.Call("sendChat", words), "chat_info/id"), TextAt(first, "chat_info/id"));

  // Only the sender learns the key.
  const Fields own{{"session_sn", room}, {"filter", guest.uid}, {"options", "4"}};
  // Two entries, for the first message and the one under the new key: the repeated call has added
  // none. The owner sees the same two messages with empty keys.
  EXPECT_THAT(TextsOf(guest.Call("getChatList", own), "chat_list", "call_key"),
              testing::ElementsAre(key, guest.call_key));
  EXPECT_THAT(TextsOf(owner.Call("getChatList", own), "chat_list", "call_key"),
              testing::ElementsAre("", ""));
}

// A program that was closed sends it when it runs again.
TEST_F(AskedAgain, WhatIsSentAgainDaysLaterStandsThereOnce) {
  // sendMaterial needs a schedule to put its material in.
  const std::string lesson = TextAt(
      owner.Call("submitSchedule",
                 {{"channel_sn", channel}, {"name", "共讀"}, {"start_time", "2090/1/1 0:0:0"}}),
      "schedule/id");
  const struct {
    const char* call;
    Fields place;
    const char* id;
  } kCases[] = {{"sendChat", {{"session_sn", room}}, "chat_info/id"},
                {"sendPost", {{"channel_sn", channel}}, "post_info/id"},
                {"sendMaterial", {{"schedule_sn", lesson}}, "material/id"}};
  for (const auto& [call, place, id] : kCases) {
    NewKey(owner);
    Fields words = place;
    words.emplace_back("text", "早安");
    const std::string first = TextAt(owner.Call(call, words), id);
    EXPECT_NE(first, "") << call;
    // Without the kept answer the server has to recognise the key by the message, post or material
    // itself, and give back the same id.
    server.Query("DELETE FROM answer");  // as after a day
    EXPECT_EQ(TextAt(owner.Call(call, words), id), first) << call;
    NewKey(owner);
    EXPECT_NE(TextAt(owner.Call(call, words), id), first) << call << ", meant as another one";
  }
}

TEST_F(AskedAgain, AnAnswerIsForWhoeverAskedForIt) {
  const Fields words{{"channel_sn", channel}, {"text", "祕密"}};
  NewKey(guest);
  const std::string id = TextAt(guest.Call("sendTopic", words), "info/id");
  // The key is no secret that opens anything: a stranger who uses it gets 10 and not the guest's
  // answer. With the guest's uid but the stranger's own token it is 2.
  stranger.call_key = guest.call_key;
  EXPECT_EQ(StateOf(stranger.Call("sendTopic", words)), 10);
  TestClient impostor = stranger;
  impostor.uid = guest.uid;
  EXPECT_EQ(StateOf(impostor.Call("sendTopic", words)), 2);
  // The same user after the next sign-in.
  TestClient later(server);
  // Another session of the same user. The kept answer belongs to the user, not to the session, so
  // the same id comes back.
  later.SignIn(1, "guest@example.com", "secret123");
  later.call_key = guest.call_key;
  EXPECT_EQ(TextAt(later.Call("sendTopic", words), "info/id"), id);

  NewKey(guest);
  // By the second round the account is gone, and with it the session. The repeated request must
  // still learn that it was done.
  for (const bool is_repeated : {false, true}) {
    EXPECT_EQ(StateOf(guest.Call("deleteAccount")), 1);
    EXPECT_EQ(guest.is_repeated, is_repeated);
  }
}

// A form that was changed before it was sent again. Its first request may still be on its way.
TEST_F(AskedAgain, ALaterEditionChangesWhatAnEarlierOneHasMade) {
  NewKey(owner);
  // All editions go under one key. A higher edition changes the event already made, in place of
  // making a second one.
  const auto save = [this](int edition, const char* name, const char* option) {
    owner.edition = edition;
    return owner.Call("submitVoteEvent",
                      {{"channel_sn", channel}, {"name", name}, {"option1", option}});
  };
  const std::string first = WriteJson(save(1, "喝茶？", "綠茶"));
  EXPECT_EQ(TextAt(save(2, "喝什麼？", "紅茶"), "event/name"), "喝什麼？");
  // The first edition arrives late. It gets a kept answer and must not bring the old name back, as
  // the list below shows with its single event.
  save(1, "喝茶？", "綠茶");
  EXPECT_TRUE(owner.is_repeated);
  const DocNode votes = owner.Call("getVoteEventList", {{"channel_sn", channel}});
  EXPECT_THAT(TextsOf(votes, "list", "name"), testing::ElementsAre("喝什麼？"));
  EXPECT_EQ(TextAt(votes, "list/options/text"), "紅茶");
  const std::string id = TextAt(votes, "list/id");
  EXPECT_THAT(first, testing::HasSubstr(id));

  // Nor does a later one once somebody has answered it.
  guest.Call("vote", {{"event_sn", id}, {"option_sn1", TextAt(votes, "list/options/id")}});
  // The guest has voted for 紅茶 by now. Changing that option would turn the vote into one for
  // something else, so edition 3 is refused.
  EXPECT_EQ(StateOf(save(3, "喝什麼？", "毒藥")), 943);
}

// The second try comes while the first is still at work on the password.
TEST_F(AskedAgain, SomebodyRegistersOnce) {
  TestClient newcomer(server);
  NewKey(newcomer);
  // Takes a copy of newcomer with the key already set, so both threads send the same key.
  const auto register_it = [newcomer] {
    return WriteJson(newcomer.Post(
        "newAccount", {{"auth_type", "1"}, {"aid", "new@example.com"}, {"token", "secret123"}}));
  };
  auto first = std::async(std::launch::async, register_it);
  // Either request may be the first to arrive. Both have to end with the same answer, otp
  // included, so neither is told that the address is taken.
  const std::string answer = register_it();
  EXPECT_THAT(answer, testing::HasSubstr("otp"));
  EXPECT_EQ(first.get(), answer);
}

// A question bank is answered whole, with each of its questions that is changed.
TEST_F(AskedAgain, OfLongAnswersOnlyTheStateIsKeptForLong) {
  // The answer is long because of a text of 12,000 characters. Repeated at once it comes back
  // whole, but after a while just its state is left.
  const Fields story{{"channel_sn", channel}, {"text", std::string(12'000, 'x')}};
  NewKey(guest);
  const std::string key = guest.call_key;
  guest.Call("sendTopic", story);
  // Ages the first answer only, as the second is made after it.
  server.Query("UPDATE answer SET create_time = create_time - 100");
  NewKey(guest);
  guest.Call("sendTopic", story);
  EXPECT_NE(TextAt(guest.Call("sendTopic", story), "info/id"), "");
  guest.call_key = key;
  const DocNode answer = guest.Call("sendTopic", story);
  EXPECT_TRUE(guest.is_repeated);
  EXPECT_EQ(StateOf(answer), 1);
  EXPECT_EQ(TextAt(answer, "info/id"), "");
}

TEST_F(AskedAgain, ARefusalThatChangedNothingIsNotKept) {
  const Fields words{{"session_sn", room}, {"text", "喂"}};
  owner.Call("setChatSessionMuted", {{"session_sn", room}, {"muted", "1"}});
  NewKey(guest);
  // The key stays the same for the next try. If this 5 were kept, the message would still be
  // refused after the room is open again.
  EXPECT_EQ(StateOf(guest.Call("sendChat", words)), 5);
  owner.Call("setChatSessionMuted", {{"session_sn", room}, {"muted", "0"}});
  EXPECT_EQ(StateOf(guest.Call("sendChat", words)), 1);
}

// Also with calls that need no checksum.
TEST_F(AskedAgain, WhoOnlyAsksWhatHasBecomeOfItDoesNothing) {
  // Carries an empty checksum. Before the letter is sent this gives 10 and does nothing. Once the
  // proper call has been made under the same key, it gets the kept answer.
  const Fields letter{{"uid", guest.uid}, {"otp", guest.token}, {"content", "你好"}, {"chsm", ""}};
  NewKey(guest);
  EXPECT_EQ(StateOf(guest.Post("sendCustomMail", letter)), 10);
  EXPECT_EQ(StateOf(guest.Call("sendCustomMail", {{"content", "你好"}})), 1);
  EXPECT_EQ(StateOf(guest.Post("sendCustomMail", letter)), 1);
  EXPECT_TRUE(guest.is_repeated);
}

TEST_F(AskedAgain, AWrongPasswordCountsOnce) {
  TestClient visitor(server);
  NewKey(visitor);
  // 45 is more than the 40 wrong tries a password takes, but under one key they count as a single
  // try, so 429 does not appear.
  for (int i = 0; i < 45; ++i) {
    EXPECT_EQ(StateOf(visitor.SignIn(1, "guest@example.com", "secret321")), 3);
  }
  // The right password is a new call and not a repetition, so it needs its own key.
  NewKey(visitor);
  EXPECT_EQ(StateOf(visitor.SignIn(1, "guest@example.com", "secret123")), 1);
}

}  // namespace
}  // namespace quorli
