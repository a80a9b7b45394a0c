/*
 * Tests how an entity plays the clips of its animation set: looping, chaining, locking, blending,
 * delta clips, root motion, events, copies and joints. The fixture writes small clips that move a
 * single bone, "arm", in a straight line, so that its place tells the time in the clip.
 * MakeEntity() builds an entity already playing "right", and ArmAfter() advances it and reads the
 * bone.
 */
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/mesh/anim_serializers.h"
#include "tests/kit/engine/scene_fixture.h"

namespace quorli {
namespace {

class AnimationTest : public SceneFixture {
 protected:
  AnimationTest() {
    WriteSquare("body.mesh", 1);
    // Ten units a second, so the arm's x divided by 10 is the time in the clip.
    WriteClip("right.anim", 2, {0, 0, 0}, {20, 0, 0});
    WriteClip("high.anim", 2, {0, 8, 0}, {0, 8, 0});
    // The z of 50 at the start is there for the delta test: only the change from the first key, up
    // to 4, may show.
    WriteClip("nod.anim", 1, {0, 0, 50}, {0, 0, 54});
  }

  // The arm moves from one point to the other.
  static void WriteClip(const std::string& file, float seconds, Vector3 from, Vector3 to) {
    BoneTrack track{"arm", 1, {{0, {}}, {seconds, {}}}};
    track.keys[0].pose.translation = from;
    track.keys[1].pose.translation = to;
    const auto clip = MakeRef<SkeletonAnim>();
    // The braces copy the track, so its keys must be filled in before.
    clip->Assign({track}, seconds);
    ASSERT_TRUE(DcSkeletonAnimSerializer(*clip).SaveFile(file));
  }

  static std::string Clip(const std::string& name, const std::string& more = "") {
    return "<Animation><Name>" + name + "</Name><ANM>" + name + ".anim</ANM>" + more +
           "</Animation>";
  }

  // It starts with "right".
  void MakeEntity(const std::string& set) {
    entity_ = Make<Listening<PxEntity>>("<P2M>body.mesh</P2M><AnimationSet>" + set +
                                        "<CurrentAnim>right</CurrentAnim></AnimationSet>");
  }

  Vector3 ArmAfter(float seconds) {
    // With 0 seconds this still carries out a switch that is waiting for the next update.
    entity_->Update(seconds);
    return entity_->GetBoneMatrix("arm").translation();
  }

  std::string Current() const {
    const AnimationEntry* entry = entity_->animations.GetCurrent();
    return entry ? entry->name : "";
  }

  RefPtr<Listening<PxEntity>> entity_;
};

constexpr char kLoop[] = "<NextAnim>right</NextAnim>";
constexpr char kEvents[] = R"(<Events><Event><Time>0</Time><Name>a</Name></Event>
    <Event><Time>1.5</Time><Name>b</Name></Event><Event><Time>1.9</Time><Name>c</Name></Event></Events>)";

TEST_F(AnimationTest, AtItsEndAClipLoopsChainsOrStops) {
  // An empty name and one that is not in the set both mean stop.
  for (const auto& [next, then] :
       {std::pair{"right", "right"}, {"high", "high"}, {"", ""}, {"unknown", ""}}) {
    MakeEntity(Clip("right", std::string("<NextAnim>") + next + "</NextAnim>") + Clip("high"));
    EXPECT_THAT(ArmAfter(0.5f), IsAt(5, 0, 0));
    entity_->Update(2);
    // A clip that follows another may start only with the update after the end, so one more is
    // made before looking.
    entity_->Update(0);
    EXPECT_EQ(Current(), then) << next;
  }
}

TEST_F(AnimationTest, ALockedClipRunsToItsEndAndTheLastRequestFollows) {
  MakeEntity(Clip("right", std::string(kLoop) + "<Locked>1</Locked>") + Clip("high") + Clip("nod"));
  entity_->animations.Play("nod");
  // This replaces the waiting "nod", and also wins over the clip's own NextAnim.
  entity_->SetProperty("CurrentAnim", "high");
  // The update overshoots the end by half a second, yet shows the last pose; "high" starts with
  // the next one.
  EXPECT_THAT(ArmAfter(2.5f), IsAt(20, 0, 0));
  EXPECT_THAT(ArmAfter(0), IsAt(0, 8, 0));
}

TEST_F(AnimationTest, ANewClipBlendsInFromTheHeldPose) {
  MakeEntity("<BlendDuration>0.5</BlendDuration>" + Clip("right") + Clip("high"));
  entity_->Update(1.2f);
  entity_->animations.Play("high");
  // A quarter of the blend is done: 12 * 0.75 = 9 and 8 * 0.25 = 2. The old clip stands still at
  // 12 meanwhile.
  EXPECT_THAT(ArmAfter(0.125f), IsAt(9, 2, 0));
  EXPECT_THAT(ArmAfter(0.375f), IsAt(0, 8, 0));
}

TEST_F(AnimationTest, ADeltaClipIsAddedOnce) {
  MakeEntity(Clip("right") + Clip("nod", "<Delta>1</Delta>"));
  entity_->animations.Play("nod");
  // Halfway through "nod" the arm has risen from 50 to 52, so 2 is added to what "right" gives.
  EXPECT_THAT(ArmAfter(0.5f), IsAt(5, 0, 2));
  EXPECT_EQ(Current(), "right");
  entity_->Update(0.6f);
  // "nod" ended after one second and leaves nothing behind: at 1.2 seconds the arm is where
  // "right" alone puts it.
  EXPECT_THAT(ArmAfter(0.1f), IsAt(12, 0, 0));
}

TEST_F(AnimationTest, RootMotionIsSmoothAcrossALoopAndCountsOnceAtAnEnd) {
  for (const auto& [next, distance] : {std::pair{kLoop, 30}, {"", 20}}) {
    MakeEntity(Clip("right", std::string(next) + "<PositionKey>2 0 0 20</PositionKey>"));
    // Turns the clip's motion along Z into motion along X.
    entity_->SetDirection(-90);
    // Three seconds at 10 units a second make 30 with a loop, while without one the motion stops
    // at the clip's 20.
    for (int i = 0; i < 4; ++i) entity_->Update(0.75f);
    EXPECT_THAT(PlaceOf(*entity_), IsAt(distance, 0, 0));
    EXPECT_THAT(entity_->GetPosition(), IsAt(distance, 0, 0));
  }
}

TEST_F(AnimationTest, EventsFireOnceInEachLoopAndWhenAClipIsLeftEarly) {
  MakeEntity(Clip("right", std::string(kLoop) + kEvents + "<FinishEvent>1</FinishEvent>") +
             Clip("high"));
  entity_->Update(1.6f);
  EXPECT_EQ(entity_->TakeHeard(), "ab");
  // The step from 1.6 to 2.2 crosses the end, so it fires the last event of one round and then the
  // first of the next.
  entity_->Update(0.6f);
  EXPECT_EQ(entity_->TakeHeard(), "ca");
  entity_->animations.Play("high");
  // FinishEvent counts from 0, so 1 is "b". It fires although the clip was left at 0.2 seconds,
  // and "c" does not.
  EXPECT_EQ(entity_->TakeHeard(), "b");
}

TEST_F(AnimationTest, ACopyGoesOnFromTheSameMomentByItself) {
  MakeEntity(Clip("right"));
  entity_->Update(0.5f);
  entity_->SetProperty("ClampAnimTime", "1");
  const auto copy = ObjectAs<PxEntity>(entity_->Clone());
  copy->Update(0.5f);
  EXPECT_THAT(copy->GetBoneMatrix("arm").translation(), IsAt(15, 0, 0));
  // The copy's update has not moved the original.
  EXPECT_THAT(ArmAfter(0), IsAt(5, 0, 0));
}

TEST_F(AnimationTest, AnEntryNeedsAFileThatPlaysOrAMorphRange) {
  // The file exists but holds no clip, so finding it is not enough for Play() to succeed.
  folder_.Write("text.anim", "no clip");
  MakeEntity(Clip("text") + R"(<Animation><Name>nothing</Name></Animation>
      <Animation><Name>morph</Name><MorphRange>2 6</MorphRange></Animation>)");
  EXPECT_FALSE(entity_->animations.Play("text"));
  EXPECT_FALSE(entity_->animations.Play("nothing"));
  ASSERT_TRUE(entity_->animations.Play("morph"));
  entity_->Update(0.25f);
  // A quarter of a second takes the range from 2 to 6 one frame on.
  EXPECT_EQ(entity_->animations.GetCurrent()->GetMorphFrame(), 3);
}

TEST_F(AnimationTest, WhatHangsOnAJointFollowsItsBone) {
  const auto entity = Make<PxEntity>("<P2M>body.mesh</P2M><AnimationSet>" + Clip("right") + R"(
      <CurrentAnim>right</CurrentAnim></AnimationSet><Position>0 0 100</Position><JointSet>
      <Joint><Name>hand</Name><BoneName>ARM</BoneName><AxisX>-Z</AxisX><AxisY>x</AxisY>
        <AxisZ>y</AxisZ><Scale>2</Scale><Offset>0 1 0</Offset><Objects><Dummy><Name>plain</Name></Dummy></Objects></Joint>
      <Joint><Name>lost</Name><BoneName>leg</BoneName></Joint></JointSet>)");
  const auto copy = ObjectAs<PxEntity>(entity->Clone());
  // Only the copy is updated, so its joints must follow its own skeleton and not the original's.
  // "ARM" also finds the bone "arm".
  copy->Update(1);
  const PxObject& held = *copy->joints.FindByName("hand")->GetChildAt(0);
  // The joint's Y axis points along x, so the offset of 1, scaled by 2, adds 2 to the arm's 10.
  EXPECT_THAT(PlaceOf(held), IsAt(12, 0, 100));
  EXPECT_THAT(held.GetWorldMatrix().row(0), IsAt(0, 0, -2));
  // Without its bone a joint stays at the entity's own place.
  EXPECT_THAT(PlaceOf(*copy->joints.FindByName("lost")), IsAt(0, 0, 100));
  EXPECT_FALSE(copy->joints.Add(MakeRef<PxJoint>("hand")));
}

}  // namespace
}  // namespace quorli
