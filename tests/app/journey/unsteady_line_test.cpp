// Two members use one channel, and the line of one of them delays, swallows and cuts at random.
// Once it is good again, both see what somebody sees who has only just come.

#include "tests/app/journey/meeting_fixture.h"

namespace quorli {
namespace {

class UnsteadyLineTest : public MeetingTest, public testing::WithParamInterface<unsigned> {};

TEST_P(UnsteadyLineTest, BothSeeTheTruthAfterwards) {
  const unsigned seed = GetParam();
  const auto visit = [&](const std::string& name, const std::string& friend_uid) {
    return [&, name, friend_uid](Visitor& user) {
      OpenRoom(user);
      WaitForChatServer(user);
      Announce(name + " is there");
      WaitFor(user, "storm");
      SetBad(true);
      Member member(here_.channel, friend_uid, seed + name.size());
      for (int i = 0; i < 60; ++i) {
        user.RunBetweenFrames([&] { member.Act(); });
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
      }
      SetBad(false);
      Compare(user, name, member);
      user.RunBetweenFrames([&] { EXPECT_TRUE(member.FindsWhatTheyWrote()) << name; });
    };
  };
  const bool is_owner_on_bad_line = seed % 2 == 1;
  const Preparation good = [] {}, bad = [&] { TakeBadLines(seed); };
  Companion owner = StartAs(server_.Get("account"), server_.Get("password"),
                            visit("owner", mei_.uid), is_owner_on_bad_line ? bad : good);
  Companion mei =
      StartAs(kMail, kPassword, visit("mei", owner_.uid), is_owner_on_bad_line ? good : bad);
  WaitForStep("owner is there");
  WaitForStep("mei is there");
  Announce("storm");
  for (int i = 0; i < 5; ++i) {
    SpeakNextDoor();
    std::this_thread::sleep_for(std::chrono::seconds(1));
  }
  TellTruth(owner, mei);
  EXPECT_TRUE(owner.EndsWell());
  EXPECT_TRUE(mei.EndsWell());
}

INSTANTIATE_TEST_SUITE_P(Seeds, UnsteadyLineTest, testing::Values(1, 2, 3));

}  // namespace
}  // namespace quorli
