/*
 * Checks how key frames give values between keys and which events fire as a clock advances, wraps
 * or stops. The sprite tests build an object from the two-second text of Tracks(), step it with
 * Update and read the names of the fired events. TakeHeard empties what it returns, so each
 * expectation covers only the updates since the last one.
 */
#include "kit/engine/effects/px_sprite.h"
#include "tests/kit/engine/scene_fixture.h"

namespace quorli {
namespace {

using enum KeyInterpolation;
using TracksTest = SceneFixture;

TEST(KeyFrameSetTest, InterpolatesBetweenKeysAndHoldsBeyondThem) {
  KeyFrameSet<float> keys;
  // The later value for time 1 replaces 7, so three keys remain, sorted by time.
  for (const auto& [time, value] : {std::pair{2, 10}, {0, 0}, {1, 7}, {1, 2}})
    keys.SetKey(time, value);
  ASSERT_EQ(keys.Count(), 3);
  // A step key counts only after its time, so time 1 still gives 0, though the last key counts at
  // once. The spline uses four keys and repeats those at the ends: at 1.5 it gives (9 * 2 + 9 * 10
  // - 0 - 10) / 16 = 6.125.
  const struct {
    KeyInterpolation interpolation;
    float time;
    float value;
  } cases[] = {{kLinear, -1, 0},      {kLinear, 1.5f, 6},     {kLinear, 0.5f, 1}, {kLinear, 3, 10},
               {kStep, 1, 0},         {kStep, 1.01f, 2},      {kStep, 2, 10},     {kSpline, 1, 2},
               {kSpline, 0.5f, 0.5f}, {kSpline, 1.5f, 6.125f}};
  for (const auto& [interpolation, time, value] : cases) {
    keys.interpolation = interpolation;
    EXPECT_FLOAT_EQ(keys.ValueAt(time), value) << static_cast<int>(interpolation) << ' ' << time;
  }
  EXPECT_FALSE(keys.RemoveKey(0.5f));
  EXPECT_TRUE(keys.RemoveKey(2));
  EXPECT_EQ(keys.Duration(), 1);
}

TEST(KeyFrameSetTest, EachKindReadsAndWritesItsText) {
  KeyFrameSet<int32_t> whole;
  whole.SetKeyFromText(0, "0");
  whole.SetKeyFromText(1, "3");
  // Halfway from 0 to 3 is 1.5, and a whole number drops the fraction.
  EXPECT_EQ(whole.ValueText(0.5f), "1");
  KeyFrameSet<Quaternion> rotation;
  EXPECT_EQ(rotation.ValueText(0), "0 0 0 1");
  // Components that the text lacks are taken from the identity.
  rotation.SetKeyFromText(0, "1 2");
  EXPECT_EQ(rotation.Clone()->ValueText(0), "1 2 0 1");
}

std::string Tracks(const std::string& settings) {
  std::string events;
  for (const auto& [time, name] : {std::pair{"0", "a"}, {"0.2", "b"}, {"1.8", "c"}, {"2", "d"}}) {
    events += std::string("<Event><Time>") + time + "</Time><Name>" + name + "</Name></Event>";
  }
  return "<Tracks><Duration>2</Duration>" + settings +
         "<Track><Name>Opacity</Name><Type>1</Type><Key>0 0</Key><Key>2 1</Key></Track>"
         "<Track><Name>Position</Name><Type>3</Type><Key>0 0 0 0</Key><Key>2 4 8 0</Key></Track>"
         "<Events>" +
         events + "</Events></Tracks>";
}

TEST_F(TracksTest, ALoopFiresTheEndAndThenTheStart) {
  const auto sprite = Make<Listening<PxSprite>>(Tracks("<Loopable>1</Loopable>"));
  sprite->Update(1.5f);
  EXPECT_EQ(sprite->TakeHeard(), "ab");
  EXPECT_EQ(sprite->quad.opacity, 0.75f);
  // The clock passes 2 and wraps to 0.5, a quarter of the way to (4, 8, 0).
  sprite->Update(1);
  EXPECT_EQ(sprite->TakeHeard(), "cdab");
  EXPECT_THAT(PlaceOf(*sprite), IsAt(1, 2, 0));
  sprite->Update(0);
  EXPECT_EQ(sprite->TakeHeard(), "");
}

TEST_F(TracksTest, WithoutALoopItStopsBeforeAnEventAtTheVeryEnd) {
  const auto sprite = Make<Listening<PxSprite>>(Tracks("<PlaySpeed>2</PlaySpeed>"));
  // Double speed would reach 3, so the clock is held at 2.
  sprite->Update(1.5f);
  EXPECT_EQ(sprite->TakeHeard(), "abc");
  EXPECT_EQ(sprite->quad.opacity, 1);
  EXPECT_FALSE(sprite->tracks.IsPlaying());

  const RefPtr<PxObject> copy = sprite->Clone();
  EXPECT_TRUE(copy->tracks.IsPlaying());
  EXPECT_EQ(copy->tracks.time(), 0);
  // Showing it again restarts the stopped tracks.
  sprite->Show(false);
  sprite->Show(true);
  sprite->Update(0.05f);
  EXPECT_EQ(sprite->TakeHeard(), "a");
}

TEST_F(TracksTest, AClockThatWentBackHasLooped) {
  const auto owner = MakeRef<Listening<PxDummy>>();
  EventTrack events;
  for (const auto& [time, name] : {std::pair{0.f, "a"}, {0.5f, "b"}, {1.9f, "c"}, {2.f, "d"}}) {
    events.Add({time, name, ""});
  }
  events.SetTime(1.8f);
  events.SetTime(0.2f);
  // The time ran from 1.8 to the end and from 0 to 0.2. Events fire in list order here, so a
  // precedes c.
  events.FireEvents(*owner);
  EXPECT_EQ(owner->TakeHeard(), "ac");
}

TEST_F(TracksTest, TracksOfOneNameMergeAndUselessOnesAreDropped) {
  const auto sprite = Make<PxSprite>(R"(<Tracks><Duration>1</Duration>
      <Track><Name>Opacity</Name><Key>0 9</Key></Track>
      <Track><Name>Opacity</Name><Lerp>0</Lerp><Key>0.5 0.25</Key></Track>
      <Track><Name>Size</Name><Type>7</Type><Key>0 1</Key></Track>
      <Track><Name>Color</Name></Track></Tracks>)");
  // Only the later Opacity key is left, and the missing Type is filled in.
  DocNode saved("Tracks");
  sprite->tracks.Serialize(TextForm::Saving(saved));
  EXPECT_EQ(saved.WriteXml(), Xml(R"(<Tracks><Duration>1</Duration><Loopable>0</Loopable>
      <AutoPlay>1</AutoPlay><RandomStart>0</RandomStart><PlaySpeed>1</PlaySpeed>
      <Track><Name>Opacity</Name><Type>1</Type><Lerp>0</Lerp><Key>0.5 0.25</Key></Track>
      <Events></Events></Tracks>)")
                                  .WriteXml());
}

}  // namespace
}  // namespace quorli
