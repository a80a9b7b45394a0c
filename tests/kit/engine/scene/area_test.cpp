/*
 * Loads a small yard from text and checks what an Area does with it: making objects from
 * templates, saving, picking, blocking moves, following the ground, steering the camera and
 * obeying commands. The fixture writes the meshes and templates first, because the description
 * refers to them, then loads it and runs one update. The tests change that scene through Add and
 * Command or load another description in its place. Both meshes are level squares, reaching 1 and
 * 50 from their centre, and the expected numbers rest on these sizes.
 */
#include "kit/engine/scene/area.h"

#include "kit/engine/effects/px_sprite.h"
#include "kit/engine/entity/px_camera.h"
#include "kit/engine/entity/px_entity.h"
#include "kit/engine/entity/px_light.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "kit/engine/world/world_base.h"
#include "tests/kit/engine/file_checks.h"
#include "tests/kit/engine/sample_files.h"
#include "tests/kit/engine/scene_fixture.h"

namespace quorli {
namespace {

// The rotation of the wall and the curtain is a quarter turn about X, which stands the level
// square upright across Z. The walker is the only template with a joint, and the lamppost the only
// one with a child group.
constexpr char kTemplates[] = R"(
    <Camera><Name>camera</Name><Position>0 0 -200</Position><TiltAngle>0</TiltAngle>
      <FollowDistance>200</FollowDistance><Collidable>1</Collidable></Camera>
    <Light><Name>sun</Name></Light>
    <Entity><Name>walker</Name><P2M>small.mesh</P2M><Selectable>1</Selectable>
      <TrianglePickTest>1</TrianglePickTest>
      <JointSet><Joint><Name>hand</Name><Offset>0 5 0</Offset></Joint></JointSet></Entity>
    <Entity><Name>floor</Name><WalkableMesh>large.mesh</WalkableMesh></Entity>
    <Entity><Name>rock</Name><BlockingMesh>small.mesh</BlockingMesh></Entity>
    <Entity><Name>wall</Name><P2M>large.mesh</P2M><CameraCollidable>1</CameraCollidable>
      <Rotation>0.707107 0 0 0.707107</Rotation></Entity>
    <Entity><Name>curtain</Name><P2M>large.mesh</P2M><SeeThrough>1</SeeThrough>
      <Rotation>0.707107 0 0 0.707107</Rotation></Entity>
    <Entity><Name>lamppost</Name><P2M>small.mesh</P2M><Child><Objects>
      <Light><Type>1</Type><Radius>40</Radius></Light></Objects></Child></Entity>
    <Sprite><Name>spark</Name></Sprite>)";

// Holds some entries that can't be fulfilled on purpose: a template that doesn't exist, and a
// sprite named as the sky. Loading must succeed without them. The entity "plain" has no template
// at all.
constexpr char kDescription[] = R"(<Area><Name>yard</Name><Templates>things.xml</Templates>
    <FogDensity>0.5</FogDensity><MainCamera>camera</MainCamera><MainLight>sun</MainLight>
    <Sky>spark</Sky><MainEntity>hero</MainEntity><Objects>
      <Entity><Template>walker</Template><Name>hero</Name><Position>0 2 0</Position></Entity>
      <Entity><Template>floor</Template></Entity>
      <Entity><Template>rock</Template><Position>20 1 0</Position></Entity>
      <Entity><Template>unknown</Template></Entity><Entity><Name>plain</Name></Entity>
    </Objects></Area>)";

class AreaTest : public SceneFixture {
 protected:
  AreaTest() {
    WriteSquare("small.mesh", 1);
    WriteSquare("large.mesh", 50);
    WriteTemplates("things.xml", kTemplates);
    EXPECT_TRUE(area_->LoadFromText(folder_.Write("yard.xml", kDescription)));
    area_->Update(0);
  }

  PxEntity& hero() const { return *area_->main_entity(); }

  PxEntity& Add(const char* template_name, Vector3 position) {
    // Casting to a reference throws if the template makes something other than an entity, so a
    // wrong name ends the test at once.
    auto& entity = dynamic_cast<PxEntity&>(*area_->AddFromTemplate(template_name));
    entity.SetPosition(position);
    return entity;
  }

  // As if the hero's tracks had fired it.
  void Command(const std::string& name, const std::string& data = "") {
    // A posted event waits for the next update, which runs here with no time passing.
    hero().PostEvent({0, name, data});
    area_->Update(0);
  }

  const RefPtr<Area> area_ = MakeRef<Area>();
};

TEST_F(AreaTest, ADescriptionMakesItsObjectsFromTemplates) {
  // The hero, the floor, the rock and "plain" are the members. The entity with the unknown
  // template is left out, and the main light belongs to the world instead.
  EXPECT_EQ(area_->members().size(), 4u);
  EXPECT_EQ(hero().scene(), area_.get());
  EXPECT_EQ(area_->main_camera()->followed(), &hero());
  EXPECT_EQ(area_->main_light()->GetOwner(), area_->world());
  EXPECT_FALSE(area_->sky());
  EXPECT_EQ(area_->world()->GetBoundingBox().max.x, 10000);
  EXPECT_EQ(area_->estimated_open_files(), 4);
  EXPECT_FALSE(area_->SetMainEntityByName("sun"));
}

TEST_F(AreaTest, ASavedDescriptionHoldsWhatDiffersFromTheTemplates) {
  hero().SetProperty("Opacity", "0.5");
  ASSERT_TRUE(area_->SaveToText("saved.xml", /*binary=*/false));
  // The mesh and the joints come from the template and aren't repeated, while the scale is written
  // although nothing changed it.
  EXPECT_EQ(Xml(folder_.Read("saved.xml")).GetChild("Objects").children()[0].WriteXml(),
            Xml(R"(<Entity><Name>hero</Name><Position>0 2 0</Position><Scale>1 1 1</Scale>
                <Opacity>0.5</Opacity><Template>walker</Template></Entity>)")
                .WriteXml());

  WriteTemplates("other.xml", "<Dummy><Name>other</Name></Dummy>");
  LoadTemplateLibrary("other.xml");
  // This reference keeps the old hero alive through the reload, so that the test can see it has
  // left its scene.
  const RefPtr<PxObject> old_hero(&hero());
  ASSERT_TRUE(area_->LoadFromText("saved.xml"));
  // Loading a scene also drops templates from libraries that its description doesn't name.
  EXPECT_FALSE(FindTemplate("other"));
  EXPECT_FALSE(old_hero->scene());
  EXPECT_EQ(area_->members().size(), 4u);
  EXPECT_EQ(hero().settings().color.a, 0.5f);
  EXPECT_EQ(area_->fog_density, 0.5f);
}

TEST_F(AreaTest, WhatWasLoadedIsSavedWhole) {
  DocNode description = Xml(kDescription);
  // The guard sets things the walker template lacks. The empty group of "dark" must be saved too,
  // or the lamppost's own light would come back on loading.
  description.GetChild("Objects") = Xml(R"(<Objects>
      <Entity><Template>walker</Template><Name>guard</Name><ShowTime>2</ShowTime>
        <CameraCollidable>1</CameraCollidable>
        <MaterialSet><Material><Color>1 0 0</Color></Material></MaterialSet>
        <Tracks><Duration>2</Duration><Track><Name>Opacity</Name><Key>0 1</Key></Track></Tracks>
        <Child><Objects><Sprite><Name>torch</Name></Sprite></Objects></Child></Entity>
      <Entity><Template>lamppost</Template><Name>dark</Name><Child><Objects></Objects></Child></Entity>
    </Objects>)");
  area_->Load(description);
  // The second round saves what the first one loaded, so a value that survives only one trip is
  // noticed.
  for (const char* file : {"first.xml", "second.xml"}) {
    ASSERT_TRUE(area_->SaveToText(file, /*binary=*/false));
    ASSERT_TRUE(area_->LoadFromText(file));
    auto& guard = dynamic_cast<PxEntity&>(*area_->FindChildByName("guard"));
    EXPECT_EQ(guard.show_time, ShowTime::kNight);
    EXPECT_TRUE(guard.camera_collidable);
    EXPECT_EQ(guard.materials.materials().size(), 1u);
    EXPECT_TRUE(guard.tracks.FindTrack("Opacity"));
    EXPECT_TRUE(guard.child_group()->FindChildByName("torch"));
    EXPECT_TRUE(area_->FindChildByName("dark")->child_group()->members().empty());
  }

  LogLines log;
  // This sprite is added by hand and comes from no template or description. Saving is refused with
  // a line that names it, and no file is left behind.
  area_->AddChild(Make<PxSprite>("<Name>stray</Name>"));
  EXPECT_FALSE(area_->SaveToText("third.xml", /*binary=*/false));
  EXPECT_THAT(log.Take(), testing::HasSubstr("stray"));
  area_->SetMainCamera(Make<PxCamera>("<Name>own</Name>"));
  EXPECT_FALSE(area_->SaveToText("third.xml", /*binary=*/false));
  EXPECT_THAT(log.Take(), testing::HasSubstr("own"));
  EXPECT_FALSE(std::filesystem::exists(folder_ / "third.xml"));
}

TEST_F(AreaTest, ASceneFindsItsFilesAgainWhereverItIsSaved) {
  folder_.Write("Maps/Yard.world", sample_files::World());
  // Makes the folder that the scene is saved into. It lies two levels below the place from which
  // the world's path was first given, so the saved path must still lead to the same file.
  folder_.Write("Saved/Old/scene.xml", "");
  DocNode description("Area");
  description.WriteField("P2W", "Maps/Yard.world");
  ASSERT_TRUE(area_->Load(description));
  ASSERT_TRUE(area_->SaveToText("Saved/Old/scene.xml", /*binary=*/false));
  ASSERT_TRUE(area_->LoadFromText("Saved/Old/scene.xml"));
  EXPECT_EQ(area_->world()->name(), folder_ / "Maps/Yard.world");
  // The sample world holds one material, which shows that the file was really read and not just
  // named.
  EXPECT_EQ(area_->world()->GetMaterialCount(), 1);
}

TEST_F(AreaTest, ABadOrMissingFileIsRefusedWithOneLine) {
  folder_.Write("empty", "");
  folder_.Write("cut", "<Terrain><Name>");
  folder_.Write("bare", "<Terrain/>");
  LogLines log;
  for (const char* element : {"P2W", "Terrain", "NAV", "NavGraph"}) {
    // The five cases are no file, an empty one, XML that breaks off, XML without content, and a
    // mesh where another format is due. Taking the log after each load keeps the counts apart.
    for (const char* file : {"missing", "empty", "cut", "bare", "small.mesh"}) {
      DocNode description("Area");
      description.WriteField(element, file);
      area_->Load(description);
      const std::string lines = log.Take();
      EXPECT_EQ(std::ranges::count(lines, '\n'), 1) << element << ' ' << file << ": " << lines;
    }
  }
}

TEST_F(AreaTest, APickFindsTheNearestOfWhatIsAskedFor) {
  using enum PickResult::Kind;
  // Stands across the line of the last case, which starts at z = 50 and so meets it after 20. It
  // isn't selectable and counts as part of the world.
  Add("wall", {0, 0, 30});
  area_->Update(0);
  const struct {
    Vector3 from, to;
    unsigned targets;
    PickResult::Kind kind;
    float distance;
  } cases[] = {
      {{0.5f, 10, 0}, {0.5f, -10, 0}, kPickAll, kObject, 8},
      {{0.5f, 10, 0}, {0.5f, -10, 0}, kPickGround, kGround, 9.9f},
      {{20.5f, 10, 0}, {20.5f, -10, 0}, kPickAll, kNothing, FLT_MAX},  // under the rock
      {{3, 10, 50}, {3, 10, 0}, kPickAll, kWorld, 20},
  };
  for (const auto& [from, to, targets, kind, distance] : cases) {
    const PickResult hit = area_->PickSegment(from, to, targets);
    EXPECT_EQ(hit.kind, kind) << distance;
    EXPECT_FLOAT_EQ(hit.distance, distance);
    EXPECT_EQ(hit.object, kind == kObject ? &hero() : nullptr);
    if (kind == kGround) EXPECT_THAT(hit.point, IsAt(0.5, 0, 0));
  }
}

TEST_F(AreaTest, AMoveStopsAtAnObstacleWhileThatIsThere) {
  Vector3 stop;
  // The rock reaches from x = 19 to 21. The move gets there halfway, at a height of 5, well above
  // the rock at 1: obstacles block at any height, and the height only follows the path.
  EXPECT_FALSE(area_->TestMove({0, 0, 0.5f}, {38, 10, 0.5f}, &stop));
  EXPECT_THAT(stop, IsAt(19, 5, 0.5));
  auto* rock = dynamic_cast<PxEntity*>(area_->FindChildByName("rock"));
  // An obstacle must move along with its entity: the new place blocks, and the old one is free
  // again.
  rock->SetPosition({20, 1, 30});
  EXPECT_FALSE(area_->TestMove({0, 0, 30.5f}, {38, 10, 30.5f}, &stop));
  EXPECT_THAT(stop, IsAt(19, 5, 30.5));
  // On a free way the stop is the goal itself.
  area_->TestMove({0, 0, 0.5f}, {38, 10, 0.5f}, &stop);
  EXPECT_THAT(stop, IsAt(38, 10, 0.5));
  area_->RemoveChild(rock);
  area_->TestMove({0, 0, 30.5f}, {38, 10, 30.5f}, &stop);
  EXPECT_THAT(stop, IsAt(38, 10, 30.5));
}

TEST_F(AreaTest, NobodyGetsThroughAThinWallInSeveralSteps) {
  // An upright fence in the plane x = 0. Seen from above it is a line without thickness, so only
  // an exact crossing test can catch it.
  const Vector3 corners[] = {{0, 0, -5}, {0, 9, -5}, {0, 9, 5}, {0, 0, 5}};
  const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
  MeshObject fence;
  ASSERT_TRUE(fence.BuildFromTriangles(corners, indices, 0xFFFFFF, /*flat=*/false));
  ASSERT_TRUE(fence.SaveClump("fence.mesh"));
  area_->RemoveChild(area_->FindChildByName("rock"));
  ASSERT_TRUE(Add("walker", {100.3f, 0, 0}).SetBlockingMesh("fence.mesh"));

  Vector3 place{90, 0, 1};
  for (int i = 0; i < 3; ++i) {
    // Each move starts where the last one stopped. The first meets the fence after 10.3 of 60
    // units, at z = 1 + 2 * 10.3 / 60 = 1.34, and the later ones must not slip through from there.
    EXPECT_FALSE(area_->TestMove(place, {150, 0, 3}, &place));
    EXPECT_THAT(place, IsAt(100.3, 0, 1.34));
  }
  AtomicTree& obstacles = area_->world()->obstacle_tree();
  EXPECT_FALSE(obstacles.FindCrossingsXZ(place, {90, 0, 1})) << "the way back is free";
  // Splits a way across the fence at points closely around x = 100.3. At least one half must cross
  // it wherever the split falls, or two steps could pass where one can't.
  for (float end = 100.29f; end < 100.31f; end += 0.0001f) {
    const Vector3 middle{end, 0, 1};
    EXPECT_TRUE(obstacles.FindCrossingsXZ({99, 0, 1}, middle) ||
                obstacles.FindCrossingsXZ(middle, {102, 0, 1}))
        << end;
  }
}

TEST_F(AreaTest, AFloorHasNoGapWhereItsTrianglesMeet) {
  PxEntity& floor = Add("floor", {300, 5, 0});
  AtomicTree& floors = area_->world()->floor_tree();
  // A segment that only touches the floor with its end still counts as a hit.
  EXPECT_FLOAT_EQ(floors.IntersectSegment({300, 10, 0}, {300, 5, 0}), 5) << "ends on it";
  for (int degrees = 0; degrees < 360; ++degrees) {
    floor.SetDirection(degrees);
    // The square's two triangles share the diagonal, so the walk follows that edge, where rounding
    // could let a segment fall between them. Turning the floor by each whole degree varies the
    // rounding.
    const Vector3 along = floor.GetWorldMatrix().TransformNormal({1, 0, 1});
    for (float way = -49; way < 50; way += 0.7f) {
      const Vector3 place = PlaceOf(floor) + along * way;
      const Vector3 up{0, 5, 0};
      ASSERT_NEAR(floors.IntersectSegment(place + up, place - up), 5, 0.001)
          << degrees << ' ' << way;
    }
  }
}

TEST_F(AreaTest, PicksMeasureScaledThingsInTheWorldsUnits) {
  // At double size the floor reaches x = 400, so 390 is on it only if the scale counts. In the
  // mesh's own units the result would be 2.5 instead of 5.
  Add("floor", {300, 5, 0}).SetScale({2, 2, 2});
  EXPECT_FLOAT_EQ(area_->world()->floor_tree().IntersectSegment({390, 10, 7}, {390, -10, 7}), 5);
  // The large walker is 12 below the start and the small one 11. Without the scale the first would
  // seem only 12 / 4 = 3 away and win.
  Add("walker", {300, 8, 0}).SetScale({4, 4, 4});
  PxEntity& nearer = Add("walker", {300, 9, 0});
  EXPECT_EQ(area_->PickSegment({300.5f, 20, 0}, {300.5f, 0, 0}, kPickObjects).object, &nearer);
}

TEST_F(AreaTest, ALampOnAMeshShinesOnWhatStandsBesideIt) {
  Add("lamppost", {500, 0, 0});
  area_->Update(0);
  // The light has no position of its own and takes the lamppost's. At 520 it is 20 away, within
  // its radius of 40; at 560 it is out of reach.
  const LightSet lights = area_->world()->GatherLights({520, 0, 0}, 1);
  ASSERT_TRUE(lights[1]);
  EXPECT_EQ(lights[1]->GetType(), LightType::kPoint);
  EXPECT_FALSE(area_->world()->GatherLights({560, 0, 0}, 1)[1]);
}

TEST_F(AreaTest, AWalkerFollowsTheNavigationMeshOrAFloorAboveIt) {
  // A slope that rises with X, and passes through the floor at 0.
  NavMesh slope;
  // The height is a tenth of x. The two cells share the edge from (-90, -90) to (90, 90), and
  // linking them lets a move pass from one to the other.
  slope.AddCell({{-90, -9, -90}, {-90, -9, 90}, {90, 9, 90}});
  slope.AddCell({{-90, -9, -90}, {90, 9, 90}, {90, 9, -90}});
  slope.LinkCells(0.01f);
  ASSERT_TRUE(slope.Save("slope.nav"));
  DocNode description = Xml(kDescription);
  description.WriteField("NAV", "slope.nav");
  area_->Load(description);
  hero().walkable = hero().align_to_ground = true;
  const auto walk_to = [this](float x, float z) {
    // Starts high above, so that the update has to bring the hero down.
    hero().SetPosition({x, 100, z});
    area_->Update(0);
    return PlaceOf(hero());
  };
  // The higher surface wins. At x = -30 the slope is at -3 and the floor at 0 carries him; at -70
  // the floor has ended, and at 40 the slope is above it.
  EXPECT_THAT(walk_to(-30, 20), IsAt(-30, 0, 20));
  EXPECT_THAT(hero().GetWorldMatrix().row(1), IsAt(0, 1, 0));
  EXPECT_THAT(walk_to(-70, 20), IsAt(-70, -7, 20));
  EXPECT_THAT(walk_to(40, 20), IsAt(40, 4, 20));
  // The hero's up axis leans with the slope, against its rise of 1 in 10.
  EXPECT_THAT(hero().GetWorldMatrix().row(1), IsAt(-0.1, 1, 0));

  EXPECT_TRUE(area_->TestMove({0, 0, 20}, {80, 0, 20}));
  // The mesh ends at x = 90, and a move may not leave it.
  EXPECT_FALSE(area_->TestMove({0, 0, 20}, {100, 0, 20}));
  EXPECT_FALSE(area_->TestMove({0, 0, 0.5f}, {80, 0, 0.5f}));  // through the rock
}

TEST_F(AreaTest, WhatHidesTheHeroFadesOrPullsTheCameraIn) {
  // The camera looks at the hero from z = -200, so the first curtain is between them and the
  // second behind him.
  const PxEntity& curtain = Add("curtain", {1, 0, -80});
  const PxEntity& behind = Add("curtain", {1, 0, 80});
  area_->Update(0.1f);
  EXPECT_TRUE(curtain.IsTransparent());
  EXPECT_FALSE(behind.IsTransparent());

  Add("wall", {1, 0, -100}).SetRotation(Quaternion::FromAxisAngle({1, 0, 0}, 90));
  // The camera gets two seconds to come up to the wall at -100.
  for (int i = 0; i < 20; ++i) area_->Update(0.1f);
  EXPECT_NEAR(area_->main_camera()->eye.z, -100, 2);
}

TEST_F(AreaTest, StaticObjectsCountOnlyNearTheCamera) {
  for (const float x : {10, 9000}) {
    // Unlike Add, this only makes the entity, which then goes to the static objects and not to the
    // members.
    const auto entity = ObjectAs<PxEntity>(area_->CreateFromTemplate("walker"));
    entity->SetPosition({x, 5, 0});
    ASSERT_TRUE(area_->static_objects().Add(entity));
    // The camera is near x = 0. The entity at 9000 is still inside the world but too far away to
    // be picked.
    EXPECT_EQ(area_->PickSegment({x, 9, 0.5f}, {x, 1, 0.5f}, kPickObjects).object,
              x < 4000 ? entity.get() : nullptr);
  }
}

// --- Commands ---

TEST_F(AreaTest, CommandsCreateAndDestroy) {
  Command("create_child", "fire spark");
  const WeakRef<PxObject> first = hero().child_group()->FindChildByName("fire");
  EXPECT_THAT(PlaceOf(*first.get()), IsAt(0, 2, 0));
  // A child of the same name replaces the old one, which is destroyed.
  Command("create_child", "fire spark");
  EXPECT_FALSE(first);
  EXPECT_EQ(hero().child_group()->members().size(), 1u);

  Command("create_at_joint", "torch spark hand");
  const WeakRef<PxObject> torch = hero().joints.GetAt(0)->FindChildByName("torch");
  // The hero's height of 2 plus the joint's offset of 5.
  EXPECT_THAT(PlaceOf(*torch.get()), IsAt(0, 7, 0));
  Command("destroy_child", "torch");
  EXPECT_FALSE(torch);

  // Without coordinates the object appears at the hero's place. An unknown template makes nothing.
  Command("create_at_scene", "here spark");
  Command("create_at_scene", "there spark 0 0 0");
  Command("create_at_scene", "nowhere unknown");
  EXPECT_THAT(PlaceOf(*area_->FindChildByName("here")), IsAt(0, 2, 0));
  EXPECT_THAT(PlaceOf(*area_->FindChildByName("there")), IsAt(0, 0, 0));
  area_->FindChildByName("here")->PostEvent({0, "destroy", ""});
  area_->Update(0);
  // The first four and "there"; the hero's own children don't count as members.
  EXPECT_EQ(area_->members().size(), 5u);
}

TEST_F(AreaTest, CommandsShowHideAndSetProperties) {
  Command("create_child", "fire spark");
  Command("hide_child", "fire");
  EXPECT_FALSE(hero().child_group()->GetChildAt(0)->shown());
  Command("hide_scene_obj", "sun");
  EXPECT_FALSE(area_->main_light()->IsEnabled());
  // Without a name the command applies to the hero himself, who still obeys the next one while
  // hidden.
  Command("hide");
  EXPECT_FALSE(hero().shown());
  Command("set_property", "Position 1 2 3");
  EXPECT_THAT(PlaceOf(hero()), IsAt(1, 2, 3));
}

TEST_F(AreaTest, AShakeJittersTheCameraAndPutsItBack) {
  PxCamera& camera = *area_->main_camera();
  const Vector3 rest = camera.target_offset;
  Command("camera_shake", "3 0.5");
  EXPECT_GT(Distance(camera.target_offset, rest), 0);
  // The offset may change by up to 3 along each of two axes, hence the root of 2.
  EXPECT_LE(Distance(camera.target_offset, rest), 3 * std::sqrt(2));
  // The second shake begins before the first has ended. It must not take the shaken offset for the
  // resting one, or the camera would stay displaced.
  Command("camera_shake", "3 0.5");
  area_->Update(0.6f);
  EXPECT_EQ(camera.target_offset, rest);
}

}  // namespace
}  // namespace quorli
