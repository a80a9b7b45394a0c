/*
 * Loops a short sound from memory and uses an Ear to measure how long and how loud it is heard.
 */
#include "platform/linux/media/music_output_imp.h"

#include <gtest/gtest.h>

#include "tests/platform/linux/test_media.h"
#include "tests/support/event_recorder.h"

namespace quorli {
namespace {

TEST(MusicOutputTest, PlaysFromMemoryAgainAndAgainAsLoudAsItIsTold) {
  constexpr int kSample = 8000;
  const Ear ear;
  EventRecorder recorder;
  MusicOutputImp output;
  const auto track = output.Open(MakeSound(100, kSample), /*loop=*/true);
  ASSERT_TRUE(track);
  // More than 250 ms of a sound of 100 ms can be heard only in its third round.
  EXPECT_TRUE(recorder.WaitUntil([&] { return ear.GetHeardMilliseconds() > 250; }));
  EXPECT_EQ(ear.GetLoudness(), kSample);
  track->SetVolume(0.5);
  // Half of 8000 is 4000. It is waited for, since the change needn't be heard at once.
  EXPECT_TRUE(recorder.WaitUntil([&] { return ear.GetLoudness() == kSample / 2; }));
}

}  // namespace
}  // namespace quorli
