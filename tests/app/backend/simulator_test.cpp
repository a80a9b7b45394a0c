/*
 * Runs a GameCenterSimulator, which plays the server's part by itself. The fixture registers an
 * account, and the tests sign in to it and look at the lists the calls fill. Answers are there as
 * soon as a call returns, so nothing has to be answered or waited for. The ScriptedServer is
 * passed in as the connection just to show that no request reaches it.
 */
#include <gmock/gmock.h>

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/keep_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/game_center_simulator.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "tests/app/backend/store_fixture.h"

namespace quorli {
namespace {

class SimulatorTest : public testing::Test {
 protected:
  SimulatorTest() {
    // The name is left empty, so the simulator takes the part of the address before the "@", which
    // gives "ting".
    store_.newAccount(AuthType::kMember, "ting@example.com", "secret1", "", /*test=*/false);
  }

  bool SignIn(const std::string& password = "secret1") {
    store_.signIn(AuthType::kMember, "ting@example.com", password);
    return store_.IsSignedIn();
  }

  // Declared before store_, which is built with it and has to be destroyed before it.
  ScriptedServer no_server_;
  GameCenterSimulator store_{GameCenter::Host{.connection = no_server_}};
};

TEST_F(SimulatorTest, SignsInWithTheChosenPassword) {
  // The refusal comes first to show that it doesn't stand in the way of the right password
  // afterwards.
  EXPECT_FALSE(SignIn("wrong"));
  EXPECT_EQ(store_.session_state(), SessionState::kRefused);
  EXPECT_TRUE(SignIn());
  EXPECT_EQ(store_.user.name, "ting");
  EXPECT_EQ(store_.channels.At(0)->name, "Newbies");
  EXPECT_THAT(no_server_.waiting(), testing::IsEmpty());
}

TEST_F(SimulatorTest, ShowsALittleCommunity) {
  ASSERT_TRUE(SignIn());
  getChatSessionList(store_, nullptr);
  const RefPtr<ChatSession> room = store_.chat_sessions.At(0);
  ASSERT_TRUE(room);
  EXPECT_EQ(room->chat_list.At(0)->text, "Hello");
  EXPECT_TRUE(addKeep(store_, room->chat_list.At(0)->id, /*is_chat=*/true, false));
  EXPECT_EQ(store_.keeps.At(0)->text, "Hello");

  searchChannels(store_, "tea", false, false);
  ASSERT_EQ(store_.channel_search.size(), 5u);
  // The search gives five channels named after the word and their number, so index 4 is "tea 5".
  const std::string id = store_.channel_search.At(4)->id;
  joinChannel(store_, id, "", "");
  // Looks in channels rather than in the search results, since joining has to bring the channel
  // there.
  const RefPtr<Channel> joined = store_.channels.FindById(id);
  ASSERT_TRUE(joined);
  EXPECT_EQ(joined->name, "tea 5");

  Post draft;
  draft.text = "First";
  EXPECT_TRUE(sendPost(store_, *joined, draft));
  EXPECT_EQ(joined->post_list.At(0)->text, "First");
  EXPECT_EQ(joined->post_list.At(0)->poster->name, "ting");
}

TEST_F(SimulatorTest, KeepsOtherCallsUnanswered) {
  ASSERT_TRUE(SignIn());
  getPayeeInfo(store_);
  // A call the simulator has no answer for is not passed on to the connection but can be looked at
  // in kept_request().
  ASSERT_TRUE(store_.kept_request());
  EXPECT_THAT(store_.kept_request()->url, testing::HasSubstr("getPayeeInfo"));
  EXPECT_THAT(no_server_.waiting(), testing::IsEmpty());
}

// Sign-ins of another type have no password to check here. The first follows a refused call and
// fails too; after appBuild the same one succeeds.
TEST_F(SimulatorTest, OtherSignInsEndAsTheLastCallDid) {
  EXPECT_FALSE(SignIn("wrong"));
  store_.signIn(AuthType::kGoogle, "ting", "token");
  EXPECT_FALSE(store_.IsSignedIn());
  store_.appBuild();
  store_.signIn(AuthType::kGoogle, "ting", "token");
  EXPECT_TRUE(store_.IsSignedIn());
}

}  // namespace
}  // namespace quorli
