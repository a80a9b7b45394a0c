/*
 * Tests the vertices that sprites, halos, labels and trails build, without drawing them. A camera
 * is made current first, since billboards take their axes from it. Each test sets up an object
 * from XML and compares corners, texture coordinates and packed colours with values worked out by
 * hand.
 */
#include "kit/engine/device/view_camera.h"
#include "kit/engine/effects/px_halo.h"
#include "kit/engine/effects/px_label.h"
#include "kit/engine/effects/px_radiance.h"
#include "tests/kit/engine/scene_fixture.h"

namespace quorli {
namespace {

// The camera looks along +Z, so X is to its right.
class SpritesTest : public SceneFixture {
 protected:
  SpritesTest() {
    camera_.eye = {0, 0, -100};
    camera_.UpdateView();
    camera_.SetActive(true);
  }

  ViewCamera camera_;
};

TEST_F(SpritesTest, AQuadHasItsPictureUprightAndItsColourPacked) {
  const auto sprite = Make<PxSprite>(R"(<Size>5</Size><CenterOffset>1 0</CenterOffset>
      <Color>1 0 1.2</Color><Opacity>0.5</Opacity>
      <IsTranslucent>1</IsTranslucent><BlendFunction>0</BlendFunction>)");
  EXPECT_EQ(sprite->blend_function, EffectBlend::kAdd);
  EffectVertex vertices[4];
  sprite->quad.BuildVertices(vertices, sprite->quad.GetBillboardAxes(sprite->billboard_type),
                             {0.25f, 0}, {0.5f, 1});
  // Vertex 0 is the upper right: the offset 1 plus the size 5. Vertex 3, the lower left, is at 1 -
  // 5 = -4.
  EXPECT_THAT(vertices[0].position, IsAt(6, 5, 0));
  EXPECT_EQ(vertices[0].uv, (Vector2<float>{0.75f, 0}));
  EXPECT_THAT(vertices[3].position, IsAt(-4, -5, 0));
  EXPECT_EQ(vertices[3].uv, (Vector2<float>{0.25f, 1}));
  // Red is in the lowest byte and alpha in the highest. Blue is 1.2 * 255 = 306, of which only the
  // low byte, 50 or 0x32, remains.
  EXPECT_EQ(vertices[1].color, 0x7F3200FFu);
}

TEST_F(SpritesTest, AHalosLayersAreSlicesOfABall) {
  const auto halo = Make<PxHalo>();
  const auto vertices = halo->BuildVertices();
  ASSERT_EQ(vertices.size(), 20u);
  int layer = 0;
  // Layer n lies at depth 2n in a ball of radius 10, so it reaches sqrt(100 - 4n²): for the last,
  // sqrt(100 - 64) = 6.
  for (const float reach : {10.f, 9.8f, 9.165f, 8.f, 6.f}) {
    EXPECT_THAT(vertices[4 * layer].position, IsAt(reach, reach, 2 * layer));
    ++layer;
  }
}

TEST_F(SpritesTest, ALabelCutsItsGlyphsFromTheirCells) {
  const auto label = Make<PxLabel>(R"(<IndexText>0123456789</IndexText><Caption>4x2</Caption>
      <Size>2</Size><Alignment>0</Alignment>)");
  const auto vertices = label->BuildVertices();
  ASSERT_EQ(vertices.size(), 12u);
  EXPECT_THAT(vertices[0].position, IsAt(-1, -1, 0));
  EXPECT_THAT(vertices[11].position, IsAt(5, 1, 0));
  EXPECT_FLOAT_EQ(vertices[0].uv.x, 0.4f);
  // The "x" is not in the index text. It still takes its four vertices and its width, but no cell,
  // so the "2" stands from 3 to 5.
  EXPECT_FLOAT_EQ(vertices[7].uv.x, 0);
  EXPECT_FLOAT_EQ(vertices[11].uv.x, 0.3f);
}

void MoveAlongX(PxRadiance& trail, std::initializer_list<float> stops) {
  for (const float x : stops) {
    trail.SetPosition({x, 0, 0});
    // No time passes, so a stop can add an edge without ageing the others.
    trail.Update(0);
  }
}

TEST_F(SpritesTest, ATrailKeepsItsNewestEdgesUntilTheyFade) {
  const auto trail = Make<PxRadiance>(R"(<MaxEdges>3</MaxEdges><LifeSpan>2</LifeSpan>
      <Axis>0 2 0</Axis><AxisBias>-1</AxisBias><ColorEnd>1 0 0</ColorEnd>)");
  // Standing still at 2 adds no second edge there. The oldest edge, at 1, has gone by the time the
  // vertices are built.
  MoveAlongX(*trail, {1, 2, 2, 3});
  trail->Update(1);
  const auto vertices = trail->BuildVertices();
  ASSERT_EQ(vertices.size(), 4u);
  EXPECT_THAT(vertices[0].position, IsAt(2, -1, 0));
  EXPECT_THAT(vertices[3].position, IsAt(3, 1, 0));
  // Halfway through its life an edge is halfway from opaque white to transparent red, so only the
  // red byte stays full.
  EXPECT_EQ(vertices[0].color, 0x7F7F7FFFu);
  trail->Update(1);
  EXPECT_EQ(trail->edge_count(), 0);

  // A strip needs two edges, so a trail limited to one has nothing to show.
  trail->SetMaxEdges(1);
  MoveAlongX(*trail, {4, 5, 6});
  EXPECT_THAT(trail->BuildVertices(), testing::IsEmpty());
}

TEST_F(SpritesTest, ATrailFillsAJumpInOrder) {
  const auto trail = Make<PxRadiance>("<SubdivideThreshold>1</SubdivideThreshold>");
  MoveAlongX(*trail, {1, 2, 12});
  ASSERT_EQ(trail->edge_count(), 10);
  // The gap from 1 to 2 is not divided, so the check begins after it. The jump of 10 becomes eight
  // gaps of 1.25.
  for (int i = 2; i < trail->edge_count(); ++i) {
    EXPECT_NEAR(trail->edge(i).position.x - trail->edge(i - 1).position.x, 1.25f, 0.05f) << i;
  }
}

}  // namespace
}  // namespace quorli
