/*
 * Tests the parts of entities, cameras and lights that do not depend on animation clips:
 * transforms, picking, material overrides, following a target and saving. Objects are built from
 * XML and then changed through their methods. World matrices are checked row by row, where a row's
 * direction is an axis and its length the scale along it.
 */
#include "kit/engine/entity/px_camera.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/entity/px_light.h"
#include "tests/kit/engine/scene_fixture.h"

namespace quorli {
namespace {

using EntitiesTest = SceneFixture;

TEST_F(EntitiesTest, ScaleAndDirectionLeaveEachOtherAlone) {
  // Two numbers are enough for a scale: y becomes 3, and z comes out as 2, which the length of row
  // 2 shows.
  const auto entity = Make<PxEntity>("<Scale>2 3</Scale><Direction>-90</Direction>");
  EXPECT_THAT(entity->GetWorldMatrix().row(2), IsAt(2, 0, 0));
  EXPECT_FLOAT_EQ(entity->GetDirection(), 270);
  // A zero leaves that part of the scale as it was, so y stays 3.
  entity->SetScale({4, 0, 1});
  // Only the horizontal part of the way counts. The 50 upwards does not tilt the entity, which
  // just turns half round.
  entity->FaceTowards({0, 50, -1});
  EXPECT_THAT(entity->GetScale(), IsAt(4, 3, 1));
  EXPECT_THAT(entity->GetWorldMatrix().row(0), IsAt(-4, 0, 0));

  EXPECT_TRUE(entity->AlignUpAxis({0, 0, 5}));
  // Only the direction of the given axis matters: the row's length is the scale of 3, not 5.
  EXPECT_THAT(entity->GetWorldMatrix().row(1), IsAt(0, 0, 3));
  EXPECT_THAT(entity->GetWorldMatrix().row(2), IsAt(0, 1, 0));

  entity->SetRotation({});
  entity->SetDirection(90);
  EXPECT_THAT(entity->GetWorldMatrix().row(0), IsAt(4, 0, 0));
}

TEST_F(EntitiesTest, APickAlsoHitsSelectableChildren) {
  WriteSquare("square.mesh", 1);
  const auto entity = Make<PxEntity>(R"(<P2M>square.mesh</P2M><TrianglePickTest>1</TrianglePickTest>
      <Child><Objects>
        <Entity><P2M>square.mesh</P2M><Position>0 3 0</Position><Selectable>1</Selectable></Entity>
        <Entity><P2M>square.mesh</P2M><Position>0 6 0</Position></Entity>
      </Objects></Child>)");
  // The segment starts at 10 and meets the selectable child at 3 before the entity itself at 0.
  // The child at 6 would give 4, but it is not selectable.
  EXPECT_FLOAT_EQ(entity->IntersectSegment({0.5f, 10, 0}, {0.5f, -10, 0}), 7);
}

TEST_F(EntitiesTest, OverridesAndTheirTracksShowOnOneCopyOnly) {
  WriteSquare("square.mesh", 1);
  const auto original = Make<PxEntity>(R"(<P2M>square.mesh</P2M><MaterialSet><Material>
      <Flags>42</Flags><Texture0>missing.png</Texture0><AlphaTestThreshold>0.5</AlphaTestThreshold>
      <Tracks><Duration>2</Duration>
        <Track><Name>Opacity</Name><Key>0 1</Key><Key>2 0</Key></Track></Tracks>
      </Material><Material><RefMaterial>7</RefMaterial></Material></MaterialSet>)");
  const auto entity = ObjectAs<PxEntity>(original->Clone());
  const auto plain_copy = ObjectAs<PxEntity>(original->Clone());
  // Without overrides this copy shows the mesh's own material, so it would betray a change that
  // reached the shared one.
  plain_copy->materials.Clear();
  entity->Update(0.5f);
  entity->Render();
  const auto expect_shown = [](const PxEntity& copy, float alpha, int alpha_ref, bool depth_write) {
    const OwnedMaterials shown = copy.GetShownMaterials();
    EXPECT_EQ(shown[0]->surface.diffuse.a, alpha);
    EXPECT_EQ(shown[0]->alpha_ref, alpha_ref);
    EXPECT_EQ(shown[0]->depth_write, depth_write);
  };
  // A quarter of the track's two seconds has gone, so opacity has dropped from 1 to 0.75. The
  // threshold 0.5 becomes 127 of 255.
  expect_shown(*entity, 0.75f, 127, false);
  using enum SceneMaterial::Flag;
  EXPECT_EQ(entity->materials.materials()[0].flags, kColor | kBaseOffset | kNoDepthWrite);

  // Checked while the other copy still has its overrides; afterwards a leak between the two could
  // no longer be seen.
  expect_shown(*plain_copy, 1, 0, true);
  entity->materials.Clear();
  expect_shown(*entity, 1, 0, true);
}

TEST_F(EntitiesTest, ACameraSpringsToItsDistanceAndOutlivesWhatItFollows) {
  auto walker = MakeRef<PxDummy>();
  const auto camera =
      Make<PxCamera>(R"(<Position>0 0 -1</Position><FollowDistance>50</FollowDistance>
      <TiltAngle>30</TiltAngle>)");
  camera->SetTarget(walker.get());
  walker->SetPosition({7, 0, 0});
  // Twenty seconds in small steps, so that the spring has come to rest before the eye is compared.
  for (int i = 0; i < 200; ++i) camera->Update(0.1f);
  EXPECT_THAT(camera->eye, IsAt(7, 50, -100));

  // The walker goes away here. The camera goes on circling the last place it knew, x = 7.
  walker.Release();
  camera->rotate_speed = 20;
  camera->Update(0.1f);
  // The turn uses the speed before it slows: 20 * 0.1 = 2 degrees, and only then does it drop to
  // 16.
  EXPECT_FLOAT_EQ(camera->rotate_speed, 16);
  EXPECT_THAT(camera->eye,
              IsAt(7 - 100 * std::sin(ToRadians(2)), 50, -100 * std::cos(ToRadians(2))));
}

TEST_F(EntitiesTest, ALightIsPlacedRelativeToItsParent) {
  const auto parent = Make<PxDummy>(R"(<Position>10 0 0</Position><Child><Objects>
      <Light><Type>1</Type><Position>1 2 3</Position><ConeAngle>20</ConeAngle></Light></Objects></Child>)");
  const auto light = ObjectAs<PxLight>(parent->child_group()->members()[0]);
  // The record holds the place in the world, 10 + 1 along x, while saving below writes the place
  // relative to the parent.
  EXPECT_THAT(light->record().position, IsAt(11, 2, 3));
  DocNode saved;
  light->Save(saved);
  EXPECT_EQ(saved.GetChild("Position").value(), "1 2 3");
  EXPECT_FALSE(saved.Find("ConeAngle"));
}

}  // namespace
}  // namespace quorli
