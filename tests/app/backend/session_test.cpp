/*
 * Checks how a GameCenter signs in, signs its requests and gives up a session, against a
 * ScriptedServer that holds requests until the test answers or fails them by name. TrySignIn
 * starts an attempt and leaves it waiting, so that a test can look at the state in between, while
 * SignIn of StoreTest goes the whole way and drops the events. Requests stay waiting across
 * ResetSession, which lets the tests deliver answers to a former session late. The order of
 * answers matters, since what follows a sign-in is sent once the sign-in is answered.
 */
#include <gmock/gmock.h>

#include "app/backend/calls/item_calls.h"
#include "app/backend/calls/purchase_calls.h"
#include "kit/base/digest.h"
#include "tests/app/backend/store_fixture.h"

namespace quorli {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

class SessionTest : public StoreTest {
 protected:
  // Leaves the request with the server. Whoever calls this answers or fails it, and then finds in
  // ends_ the state that was set by the time the waiting callback ran.
  void TrySignIn(AuthType type = AuthType::kMember) {
    ends_.clear();
    store_->signIn(type, "me", "secret").Then([this](const Reply&) { ends_.push_back(state()); });
  }
  SessionState state() const { return store_->session_state(); }

  std::vector<SessionState> ends_;  // as whoever waits for the last sign-in has found them
};

// Writes the parameters in the order in which they are sent, each followed by a blank, so an empty
// value shows as "device_token= ".
std::string Describe(const HTTPRequest& request) {
  std::string text;
  for (const auto& [name, value] : request.params()) text += name + "=" + value + " ";
  return text;
}

TEST(ApiAddressTest, NamesTheCall) {
  EXPECT_EQ(BuildApiUrl("signIn"), GetApiBaseUrl() + "api/signIn.do");
  EXPECT_EQ(BuildApiUrl(""), GetApiBaseUrl() + "api/");
}

TEST_F(SessionTest, SignsInAndAsksForWhatIsTheUsers) {
  TrySignIn();
  EXPECT_EQ(state(), SessionState::kSigningIn);
  // A second attempt while the first is waiting sends nothing, so the server still holds a single
  // signIn.
  TrySignIn();
  EXPECT_THAT(server_.waiting(), ElementsAre("signIn"));
  // Compares only up to "sig=", as the signature itself is not spelled out here.
  EXPECT_THAT(Describe(*server_.Find("signIn")),
              testing::StartsWith("auth_type=1 aid=me token=secret device_id=device device_token= "
                                  "device_type=a notif_sound=1 sig="));

  // is_verified stands beside the user in this answer, not within it, and must still reach
  // store_->user.
  server_.Answer("signIn", R"("uid":"7","otp":"o","key":"k","daily_coins":5,"is_verified":"1",
                              "user":{"name":"Ting","coins":"12"})");
  EXPECT_EQ(state(), SessionState::kSignedIn);
  EXPECT_EQ(store_->GetUid(), "7");
  EXPECT_EQ(store_->user.name, "Ting");
  EXPECT_TRUE(store_->user.is_verified);
  EXPECT_EQ(store_->GetSavedLogin().password, "secret");
  // Taking the rewards uses them up: the first call gives the 5 coins of the answer, the second
  // gives 0.
  EXPECT_EQ(store_->TakeDailyRewards().coins, 5);
  EXPECT_EQ(store_->TakeDailyRewards().coins, 0);
  EXPECT_THAT(server_.waiting(), ElementsAre("searchChannels"));
}

TEST_F(SessionTest, WhoWantsNoPushesDoesntNameTheirDevice) {
  store_->push_notif_token = "device-1";
  for (const bool wants_pushes : {true, false}) {
    store_->receive_push_notif = wants_pushes;
    TrySignIn();
    EXPECT_EQ(*server_.Find("signIn")->GetParam("device_token"), wants_pushes ? "device-1" : "");
    // Ends the attempt, because the next TrySignIn would send nothing while this one is waiting.
    server_.Fail("signIn");
  }
}

TEST_F(SessionTest, SignsRequestsWithAKeyThatIsNeverSent) {
  SignIn("7");
  getItemList(*store_, false);
  const HTTPRequest& request = *server_.Find("getItemList");
  // The digest covers the uid "7", the otp "otp1" and the key "key1" joined without separators.
  // The last two come from the answer that SignIn of StoreTest gives. It is sent in capitals,
  // hence the loop below.
  std::string digest = Md5Hex("7otp1key1");
  for (char& c : digest) c = static_cast<char>(toupper(c));
  EXPECT_EQ(*request.GetParam("chsm"), digest);
  EXPECT_EQ(request.GetParam("sig")->size(), 8u);
  EXPECT_EQ(Describe(request).find("key1"), std::string::npos);

  // The same session signs another call differently, so sig depends on more than the user and the
  // key.
  getSubscribeList(*store_, false);
  EXPECT_NE(*server_.Find("getSubscribeList")->GetParam("sig"), *request.GetParam("sig"));
}

TEST_F(SessionTest, EveryRefusalHasAStateOfItsOwn) {
  // States 4 and 0 both end as kRefused. State 5 ends as kRenew at once here, because the answer
  // lacks need_relogin; RenewsOnceAndThenLeavesItToTheUser has the case with it.
  const struct {
    std::string answer;
    SessionState state;
  } kCases[] = {
      {R"("state":2)", SessionState::kEnded},   {R"("state":3)", SessionState::kDenied},
      {R"("state":5)", SessionState::kRenew},   {R"("state":4)", SessionState::kRefused},
      {R"("state":0)", SessionState::kRefused},
  };
  for (const auto& [answer, expected] : kCases) {
    TrySignIn();
    server_.Answer("signIn", answer);
    EXPECT_THAT(ends_, ElementsAre(expected)) << answer;
    EXPECT_THAT(server_.waiting(), IsEmpty());
  }
  TrySignIn();
  server_.Fail("signIn");
  EXPECT_THAT(ends_, ElementsAre(SessionState::kFailed));
  TrySignIn();
  // A state of 1 isn't enough: with a sig that doesn't match, the answer counts as a failure, just
  // like one that can't be read.
  server_.AnswerExactly("signIn", R"({"state":1,"sig":"another"})");
  EXPECT_EQ(state(), SessionState::kFailed);
  TrySignIn();
  server_.AnswerExactly("signIn", "<html>");
  EXPECT_EQ(state(), SessionState::kFailed);

  // The former attempt left kFailed behind, so the state is reset first. A request that can't even
  // be sent must leave kSignedOut, and whoever waits must still be told. The main thread's work is
  // drained before looking, in case the news comes by that way.
  store_->ResetSession();
  server_.refuses = true;
  TrySignIn();
  DrainMainThreadWork();
  EXPECT_THAT(ends_, ElementsAre(SessionState::kSignedOut));
}

TEST_F(SessionTest, RenewsOnceAndThenLeavesItToTheUser) {
  TrySignIn();
  server_.Answer("signIn", R"("state":5,"need_relogin":1)");
  // need_relogin makes the store sign in again by itself, and nobody is told of the first refusal.
  // The second one isn't followed by a third attempt.
  EXPECT_THAT(ends_, IsEmpty());
  server_.Answer("signIn", R"("state":5,"need_relogin":1)");
  EXPECT_THAT(ends_, ElementsAre(SessionState::kRenew));
  EXPECT_THAT(server_.waiting(), IsEmpty());

  // With kRenewed a state of 5 leads to newAccount, whose user_sn becomes the uid, and then to
  // another signIn. The callback runs once, at the end of all three requests.
  TrySignIn(AuthType::kRenewed);
  server_.Answer("signIn", R"("state":5)");
  server_.Answer("newAccount", R"("user_sn":"8","otp":"new")");
  EXPECT_EQ(store_->GetUid(), "8");
  server_.Answer("signIn", R"("uid":"8","otp":"newer")");
  EXPECT_THAT(ends_, ElementsAre(SessionState::kSignedIn));
}

TEST_F(SessionTest, ALateAnswerDoesNotSignInWhoHasLeft) {
  TrySignIn();
  store_->ResetSession();
  TrySignIn();
  // Two sign-ins are waiting now, and the older one is answered first. Its uid must be ignored and
  // the newer attempt must go on.
  server_.Answer("signIn", R"("uid":"old","otp":"o")");
  EXPECT_EQ(state(), SessionState::kSigningIn);
  server_.Answer("signIn", R"("uid":"new","otp":"o")");
  EXPECT_EQ(store_->GetUid(), "new");
}

TEST_F(SessionTest, TheServerEndsOnlyTheSessionThatIsMeant) {
  SignIn("7");
  getItemList(*store_, false);
  getSubscribeList(*store_, false);
  store_->ResetSession();
  // Resetting a session that was signed in sends setPushNotifToken, which is answered here to get
  // it out of the way.
  server_.Answer("setPushNotifToken");
  store_->signIn(AuthType::kMember, "me", "secret");
  server_.Answer("signIn", R"("uid":"7","otp":"otp2")");
  server_.Answer("searchChannels");
  TakeEvents();
  // This list was asked for in the former session. The user is the same, but the session isn't, so
  // a state of 2 must not end the new one.
  server_.Answer("getItemList", R"("state":2)");
  EXPECT_EQ(state(), SessionState::kSignedIn);

  getItemList(*store_, false);
  getPoolList(*store_, false);
  server_.Answer("getItemList", R"("state":2)");
  EXPECT_EQ(state(), SessionState::kEnded);
  // The first event is that of the late answer. The end of the session is posted before the event
  // of the call that brought it about.
  EXPECT_THAT(TakeEventIds(), ElementsAre(UIEventId::kItemListAnswered, UIEventId::kSessionEnded,
                                          UIEventId::kItemListAnswered));
  // A second state of 2 from the same session reports its own call but not another kSessionEnded.
  server_.Answer("getPoolList", R"("state":2)");
  EXPECT_THAT(TakeEventIds(), ElementsAre(UIEventId::kPoolListAnswered));
  EXPECT_FALSE(getItemList(*store_, false));
}

TEST_F(SessionTest, AnotherUserFindsNothingOfTheFormerOne) {
  SignIn("7");
  getItemList(*store_, false);
  getSubscribeList(*store_, false);
  server_.Answer("getItemList", R"("list":[{"id":"1"}])");
  EXPECT_EQ(store_->items.size(), 1u);
  store_->HideItem("5");

  store_->ResetSession();
  store_->signIn(AuthType::kMember, "you", "secret");
  server_.Answer("signIn", R"("uid":"8","otp":"o")");
  EXPECT_TRUE(store_->items.empty());
  // This answer belongs to user 7 and comes when user 8 is signed in, so it must not fill the
  // list. The hidden ids, in contrast, outlive the change of user.
  server_.Answer("getSubscribeList", R"("list":[{"id":"1"}])");
  EXPECT_TRUE(store_->subscriptions.empty());
  EXPECT_THAT(store_->hidden_ids, Contains("5"));
}

// These are the cases without a sign-in by token: nothing kept yet, already signed in, and signed
// out on purpose. StateDocumentTest has the one that works, after a saved state is loaded.
TEST_F(SessionTest, KeepsTheSignInForTheNextRun) {
  EXPECT_FALSE(store_->SignInWithToken());
  SignIn("7");
  EXPECT_FALSE(store_->SignInWithToken());
  store_->ResetSession();
  EXPECT_FALSE(store_->SignInWithToken()) << "the user has signed out";
}

TEST_F(SessionTest, ATrialRegistrationChangesNothing) {
  SignIn("7");
  store_->newAccount(AuthType::kMember, "new", "secret", "Name", /*test=*/true);
  TakeEvents();
  // In a real registration user_sn would become the uid, as in the renewal above. Here the 9 must
  // be ignored and 7 stay.
  server_.Answer("newAccount", R"("user_sn":"9","otp":"x")");
  const std::vector<UIEvent> events = TakeEvents();
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(events[0].id, UIEventId::kNewAccountAnswered);
  EXPECT_EQ(events[0].value, 1);
  EXPECT_TRUE(*events[0].Data<bool>());
  EXPECT_EQ(store_->GetUid(), "7");
}

TEST_F(SessionTest, TellsWhenTheProgramIsBusy) {
  TrySignIn();
  server_.Answer("signIn", R"("uid":"7","otp":"o")");
  server_.Answer("searchChannels");
  std::vector<int64_t> busy;
  // Takes the events straight from the recorder, because TakeEvents of StoreTest throws the
  // kBusyChanged ones away.
  for (const UIEvent& event : events_.Take()) {
    if (event.id != UIEventId::kBusyChanged) continue;
    busy.push_back(event.value);
    EXPECT_TRUE(*event.Data<RefPtr<HTTPRequest>>());
  }
  // Two requests went out, but only one event says 1: searchChannels, which the store sends by
  // itself, doesn't announce a busy program.
  EXPECT_THAT(busy, ElementsAre(1, 0, 0));
}

TEST_F(SessionTest, AListIsNotAskedForTwiceAtATime) {
  SignIn();
  EXPECT_TRUE(getItemList(*store_, false));
  // True although nothing more is sent, since the list is already on its way.
  EXPECT_TRUE(getItemList(*store_, false));
  EXPECT_THAT(server_.waiting(), ElementsAre("getItemList"));
  server_.Fail("getItemList");
  // A failed attempt doesn't make the list due at once. Asking without regard to that works right
  // away.
  EXPECT_FALSE(getItemList(*store_, /*only_when_due=*/true));
  EXPECT_TRUE(getItemList(*store_, false));

  server_.refuses = true;
  // A call that couldn't be sent returns false, and must not keep the next one from being
  // accepted.
  EXPECT_FALSE(getSubscribeList(*store_, false));
  server_.refuses = false;
  EXPECT_TRUE(getSubscribeList(*store_, false));
}

}  // namespace
}  // namespace quorli
