// What becomes of a change whose answer is lost. The server remembers by the call's name.

#include <gmock/gmock.h>

#include <set>

#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/item_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/calls/upload_calls.h"
#include "app/backend/edits.h"
#include "app/backend/refusals.h"
#include "kit/base/clock.h"
#include "kit/base/tasks/main_thread.h"
#include "tests/app/backend/store_fixture.h"
#include "tests/support/paths.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

class ChangesTest : public StoreTest {
 protected:
  ChangesTest() {
    server_.idempotency = "first";
    SignIn();
    share_.name = "松風紙業";
    share_.value = 10;
  }
  ~ChangesTest() override { ReleaseClockForTest(); }

  void Wait(int seconds) {
    for (int i = 0; i < seconds; ++i) {
      SetClockForTest(now_ += 1000);
      store_->Update(0);
    }
  }
  std::string GetName(std::string_view call) const { return server_.Find(call)->header_text; }
  // Loses every answer until the user is told that it takes longer.
  void LoseAll(std::string_view call) {
    const auto is_late = [](const UIEvent& event) {
      return event.id == UIEventId::kAnswerIsLate && event.value == 1;
    };
    do {
      server_.Fail(call);
      Wait(1);
    } while (std::ranges::none_of(TakeEvents(), is_late));
    EXPECT_EQ(state_, kUnknown);
  }
  void Follow(const CallHandle& call) {
    state_ = kUnknown;
    call.Then([this](const Reply& reply) { state_ = reply.state; });
  }
  // As the form for the profile does, which stays open.
  void SaveName(const char* name) {
    UserData draft;
    draft.name = name;
    Follow(SaveChanges(profile_, draft, ""));
  }
  // Whether what took longer was done, as the user is told.
  std::vector<bool> TakeOutcomes() {
    std::vector<bool> outcomes;
    for (const UIEvent& event : TakeEvents()) {
      const bool* const outcome = event.Data<bool>();
      if (event.id == UIEventId::kAnswerIsLate && outcome) outcomes.push_back(*outcome);
    }
    return outcomes;
  }

  static constexpr int64_t kUnknown = -7;
  int64_t now_ = 1'000'000;
  int64_t state_ = kUnknown;
  Item share_;
  Opened<UserData> profile_;
};

TEST_F(ChangesTest, IsSentAgainUnderItsNameUntilTheAnswerComes) {
  SetClockForTest(now_);
  Follow(buyItem(*store_, share_));
  const std::string name = GetName("buyItem");
  EXPECT_EQ(name.size(), std::string("Idempotency-Key: ").size() + 32);
  server_.Fail("buyItem");
  EXPECT_EQ(state_, kUnknown) << "it may have been bought";
  Wait(1);
  EXPECT_EQ(GetName("buyItem"), name);
  server_.idempotency = "repeated";
  store_->items.countdown = 100;
  server_.Answer("buyItem", R"("coins":7)");
  EXPECT_EQ(state_, 1);
  EXPECT_EQ(store_->user.coins, 7);
  EXPECT_LE(store_->items.countdown, 0) << "the answer may be older than the list";

  Follow(buyItem(*store_, share_));
  EXPECT_NE(GetName("buyItem"), name) << "a second purchase";
}

TEST_F(ChangesTest, TheUserIsToldAfterwardsWhatHasBecomeOfIt) {
  for (const bool was_done : {true, false}) {
    SetClockForTest(now_);
    Follow(buyItem(*store_, share_));
    const std::string name = GetName("buyItem");
    EXPECT_TRUE(store_->IsAnswerAwaited());
    LoseAll("buyItem");
    EXPECT_TRUE(store_->IsAnswerAwaited());
    Wait(20);
    EXPECT_EQ(GetName("buyItem"), name);
    server_.Answer("buyItem", was_done ? R"("coins":7)" : R"("state":10)");
    EXPECT_EQ(state_, was_done ? 1 : 10) << "whoever has asked hears it as if it had come in time";
    EXPECT_EQ(store_->user.coins, was_done ? 7 : 0);
    EXPECT_FALSE(store_->IsAnswerAwaited());
    EXPECT_THAT(TakeOutcomes(), ElementsAre(was_done));
    EXPECT_TRUE(store_->IsSignedIn());
    Wait(20);
    EXPECT_THAT(server_.waiting(), Not(Contains("buyItem")));
    store_->user.coins = 0;
  }
}

TEST_F(ChangesTest, APhotoGoesOnUntilItHasArrived) {
  const TemporaryFolder folder;
  const std::string photo = folder.Write("tea.png", "tea");
  for (const bool is_stopped : {false, true}) {
    SetClockForTest(now_);
    const RefPtr<UploadState> upload = uploadFiles(*store_, photo, "", /*is_temporary=*/false);
    Follow(upload->call);
    for (int tries = 0; tries < 100; ++tries) {
      server_.Fail("uploadFiles");
      Wait(5);
    }
    EXPECT_EQ(state_, kUnknown);
    if (is_stopped) {
      StopUpload(*store_, *upload);
      Wait(5);
    } else {
      server_.Answer("uploadFiles");
    }
    EXPECT_EQ(state_, !is_stopped);
    EXPECT_THAT(server_.waiting(), Not(Contains("uploadFiles")));
  }
}

// What was to follow it may be gone by the time of the answer.
TEST_F(ChangesTest, AStepThatTakesLongHasFailedAndIsTheSameWhenItIsAskedForAgain) {
  SetClockForTest(now_);
  const auto order = [&] {
    const CallHandle call = buyItem(*store_, share_);
    call.MakeStep();
    Follow(call);
    return GetName("buyItem");
  };
  const std::string name = order();
  for (int seconds = 0; seconds < 15; ++seconds) {
    EXPECT_EQ(state_, kUnknown);
    server_.Fail("buyItem");
    Wait(1);
    if (state_ != kUnknown) break;
  }
  EXPECT_EQ(state_, 0);
  EXPECT_FALSE(store_->IsAnswerAwaited());
  Wait(5);
  EXPECT_EQ(*server_.Find("buyItem")->GetParam("chsm"), "")
      << "nothing is bought behind their back";
  EXPECT_EQ(order(), name);
  EXPECT_NE(*server_.Find("buyItem")->GetParam("chsm"), "");
  server_.Answer("buyItem");
  server_.Answer("buyItem");
  EXPECT_EQ(state_, 1);
  for (const UIEvent& event : TakeEvents()) EXPECT_NE(event.id, UIEventId::kAnswerIsLate);
}

// A request with a photo may be under way for minutes.
TEST_F(ChangesTest, ASilentLineHoldsTheUserUpNoLongerThanABrokenOne) {
  SetClockForTest(now_);
  Follow(buyItem(*store_, share_));
  const auto has_heard = [&](UIEventId id, int64_t value) {
    return std::ranges::any_of(TakeEvents(),
                               [&](const auto& e) { return e.id == id && e.value == value; });
  };
  Wait(14);
  EXPECT_FALSE(has_heard(UIEventId::kAnswerIsLate, 1));
  Wait(1);
  EXPECT_TRUE(has_heard(UIEventId::kAnswerIsLate, 1));
  server_.Answer("buyItem", R"("coins":7)");
  EXPECT_EQ(state_, 1);
  EXPECT_THAT(TakeOutcomes(), ElementsAre(true));
}

// The user has gone back to their own account since.
TEST_F(ChangesTest, ARegistrationWhoseAnswerWasLostTakesNobodysPlace) {
  SetClockForTest(now_);
  store_->ResetSession();
  Follow(store_->newAccount(AuthType::kMember, "mei@example.com", "secret12", "", /*test=*/false));
  LoseAll("newAccount");
  SignIn();
  Wait(20);
  if (server_.FindNext("newAccount")) server_.Answer("newAccount", R"("user_sn":"1000000002")");
  EXPECT_EQ(store_->GetUid(), "1000000001");
}

// The price has moved meanwhile; the first one counts.
TEST_F(ChangesTest, AskedForAgainInDoubtItIsTheSameCall) {
  SetClockForTest(now_);
  Follow(buyItem(*store_, share_));
  const std::string name = GetName("buyItem");
  LoseAll("buyItem");
  share_.value = 11;
  Follow(buyItem(*store_, share_));
  EXPECT_EQ(GetName("buyItem"), name);
  EXPECT_NE(*server_.Find("buyItem")->GetParam("chsm"), "");
  server_.Answer("buyItem");
  EXPECT_EQ(state_, 1);

  // But who casts the rod again means another cast.
  const Pool pool;
  Follow(drawPrize(*store_, pool));
  const std::string cast = GetName("drawPrize");
  LoseAll("drawPrize");
  drawPrize(*store_, pool);
  EXPECT_NE(GetName("drawPrize"), cast);
}

// The server gives its answer again then, and the user sees that it is theirs.
TEST_F(ChangesTest, WhatIsAskedOnceKeepsItsKeyAlsoWhenItIsKnownToBeDone) {
  SetClockForTest(now_);
  std::string key;
  const auto redeem = [&] {
    Follow(store_->AskOnce(key, [&] { return buyItem(*store_, share_); }));
    return GetName("buyItem");
  };
  EXPECT_THAT(redeem(), testing::HasSubstr(key));
  const std::string first_key = key;
  LoseAll("buyItem");
  Wait(20);
  server_.Answer("buyItem", R"("coins":7)");
  EXPECT_THAT(TakeOutcomes(), ElementsAre(true));
  EXPECT_THAT(redeem(), testing::HasSubstr(first_key));
}

// A form that was left may have made it. Filled in anew, it waits until that is known.
TEST_F(ChangesTest, NothingIsMadeBesideWhatMayBeThere) {
  SetClockForTest(now_);
  const auto submit = [&](const char* name) {
    std::string key;
    share_.name = name;
    Follow(store_->AskOnce(key, [&] { return buyItem(*store_, share_); }));
    DrainMainThreadWork();
  };
  submit("松風紙業");
  LoseAll("buyItem");
  submit("松風");
  EXPECT_EQ(state_, Reply::kHeldBack);
  Wait(1);  // the first is sent again at once
  server_.Answer("buyItem", R"("coins":7)");
  submit("松風");
  server_.Answer("buyItem", R"("coins":6)");
  EXPECT_EQ(state_, 1);
  EXPECT_EQ(store_->user.coins, 6);
}

// It would be forgotten, and another one could be made beside it.
TEST_F(ChangesTest, IsStillInDoubtWhenItIsMadeAgainWithoutANetwork) {
  SetClockForTest(now_);
  Follow(buyItem(*store_, share_));
  LoseAll("buyItem");
  server_.is_reached = false;
  Follow(buyItem(*store_, share_));
  LoseAll("buyItem");
}

// The first try was promised to go on. Once the second is on its way, what has become of the first
// would read as if it were that.
TEST_F(ChangesTest, ASecondSaveTakesThePlaceOfTheFirstOnlyWhenItIsSent) {
  SetClockForTest(now_);
  SaveName("小雯");
  server_.Answer("getUserData", R"("user":{})");
  LoseAll("modifyUserData");
  SaveName("阿雯");
  server_.Fail("getUserData");
  EXPECT_EQ(state_, 0);
  SaveName("阿雯");
  server_.Answer("getUserData", R"("user":{"name":"somebody else's"})");
  EXPECT_EQ(state_, static_cast<int64_t>(CommonRefusal::kOutdated));
  Wait(20);
  ASSERT_TRUE(server_.FindNext("modifyUserData"));
  EXPECT_EQ(*server_.FindNext("modifyUserData")->GetParam("name"), "小雯");
  server_.Fail("modifyUserData");
  SaveName("阿雯");
  server_.Answer("getUserData", R"("user":{"name":"somebody else's"})");
  server_.Answer("modifyUserData");
  EXPECT_EQ(state_, 1);
  Wait(20);
  EXPECT_THAT(server_.waiting(), Not(Contains("modifyUserData")));
  EXPECT_THAT(TakeOutcomes(), IsEmpty());
}

// The spinner lies over the whole window.
TEST_F(ChangesTest, NobodyIsKeptWaitingForASaveThatANewerOneHasReplaced) {
  SetClockForTest(now_);
  SaveName("小雯");
  server_.Answer("getUserData", R"("user":{})");
  server_.Fail("modifyUserData");
  SaveName("阿雯");
  server_.Answer("getUserData", R"("user":{})");
  server_.Answer("modifyUserData");
  EXPECT_EQ(state_, 1);
  std::set<std::string> awaited;
  for (const UIEvent& event : events_.Take()) {
    const auto* const request = event.Data<RefPtr<HTTPRequest>>();
    if (event.id != UIEventId::kBusyChanged || !request) continue;
    const std::string& name = (*request)->header_text;
    event.value == 1 ? void(awaited.insert(name)) : void(awaited.erase(name));
  }
  EXPECT_THAT(awaited, IsEmpty());
}

// Somebody else has saved the record meanwhile, so the first try is refused while the second one
// looks at what is stored.
TEST_F(ChangesTest, AnOlderSaveIsNotMadeAgainBehindANewerOne) {
  SetClockForTest(now_);
  SaveName("小雯");
  server_.Answer("getUserData", R"("user":{})");
  LoseAll("modifyUserData");
  SaveName("阿雯");
  Wait(20);
  server_.Answer("modifyUserData", R"("state":13)");
  while (server_.FindNext("getUserData")) server_.Answer("getUserData", R"("user":{})");
  EXPECT_EQ(*server_.Find("modifyUserData")->GetParam("name"), "阿雯");
  server_.Answer("modifyUserData");
  EXPECT_EQ(state_, 1);
}

TEST_F(ChangesTest, AnOldLikeDoesNotComeBehindANewerOne) {
  SetClockForTest(now_);
  Follow(likePost(*store_, "50", 1));
  server_.Fail("likePost");
  likePost(*store_, "50", -1);
  server_.Answer("likePost");
  EXPECT_EQ(state_, 1);
  Wait(2);
  EXPECT_THAT(server_.waiting(), Not(Contains("likePost")));
}

TEST_F(ChangesTest, AFailureIsOneWhenNothingCanHaveBeenDone) {
  SetClockForTest(now_);
  // Without a network nothing leaves, and a file that is too large is refused on its way.
  for (const int http_code : {0, 413}) {
    server_.is_reached = http_code != 0;
    const CallHandle call = buyItem(*store_, share_);
    Follow(call);
    state_ = -7;
    server_.Fail("buyItem", http_code);
    EXPECT_EQ(state_, http_code);
  }
}

// On a slow line the end of a photo is still under way long after it was handed over.
TEST_F(ChangesTest, APhotoHasMoreTimeThanWords) {
  const TemporaryFolder folder;
  likePost(*store_, "50", 1);
  server_.Answer("likePost");
  likePost(*store_, "50", -1);
  uploadFiles(*store_, folder.Write("tea.png", "tea"), "", /*is_temporary=*/true);
  EXPECT_GT(server_.Find("uploadFiles")->patience, 5 * server_.Find("likePost")->patience);
}

TEST_F(ChangesTest, AFileIsSentAgainAfterAnInterruption) {
  SetClockForTest(now_);
  const TemporaryFolder folder;
  const RefPtr<UploadState> upload = uploadFiles(*store_, "", folder.Write("tea.pdf", "tea"),
                                                 /*is_temporary=*/true);
  server_.Answer("uploadFiles", R"("gcp_data":{"token":"t","api":"http://server/storage.do"})");
  Follow(upload->call);
  server_.Fail("storage");
  EXPECT_EQ(state_, kUnknown);
  Wait(5);
  server_.AnswerExactly("storage", R"({"id":"1"})");
  EXPECT_EQ(state_, 1);
}

// A server that forgets its answers can't be asked what was done.
TEST_F(StoreTest, AServerWithoutNamesIsAskedOnce) {
  SignIn();
  int64_t state = -7;
  likePost(*store_, "50", 1).Then([&](const Reply& reply) { state = reply.state; });
  server_.Fail("likePost");
  EXPECT_EQ(state, 0);
  store_->Update(100);
  EXPECT_THAT(server_.waiting(), Not(Contains("likePost")));
}

}  // namespace
}  // namespace quorli
