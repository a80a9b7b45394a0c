/*
 * Feeds points to a stroke 10 wide and checks the triangle strips and the arrow head that come of
 * them.
 */
#include "app/screens/photo/stroke.h"

#include <gmock/gmock.h>

namespace quorli {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;

// Needs at least one point. The mesh is built last, from the points gathered so far.
Stroke DrawThrough(const std::vector<Point>& points) {
  Stroke stroke({1, 0, 0, 1}, 10);
  stroke.Begin(points.front());
  for (size_t i = 1; i < points.size(); ++i) stroke.AddPoint(points[i], /*append=*/true);
  stroke.BuildMesh();
  return stroke;
}

// A point in a strip yields two vertices, so 6 mean three joined points and 4 a single segment.
// The trembling hand has four points but 6 vertices, as one of the close pair is dropped.
TEST(StrokeTest, IsSplitOnlyWhereAMitreWouldBeASpike) {
  const struct {
    const char* name;
    std::vector<Point> points;
    std::vector<size_t> vertices;  // of each strip
  } kCases[] = {
      {"a click", {{5, 5}, {5, 5}}, {}},
      {"a trembling hand", {{0, 0}, {50, 0}, {52, 2}, {100, 0}}, {6}},
      {"a right angle", {{0, 0}, {100, 0}, {100, 100}}, {6}},
      {"a zigzag", {{0, 0}, {100, 0}, {0, 20}, {100, 40}}, {4, 4, 4}},
      {"straight back", {{0, 0}, {100, 0}, {0, 0}}, {4, 4}},
  };
  for (const auto& [name, points, vertices] : kCases) {
    const Stroke stroke = DrawThrough(points);
    std::vector<size_t> sizes;
    for (const StrokeMesh& mesh : stroke.meshes()) sizes.push_back(mesh.size());
    EXPECT_EQ(sizes, vertices) << name;
  }
}

TEST(StrokeTest, AMitreKeepsTheWidthAroundTheCorner) {
  // The mesh is copied because the stroke is gone after this statement. Its third and fourth
  // vertices belong to the corner, each 5 away from both legs.
  const StrokeMesh mesh = DrawThrough({{0, 0}, {100, 0}, {100, 100}}).meshes().front();
  EXPECT_THAT(mesh[2].position, FieldsAre(95, 5));
  EXPECT_THAT(mesh[3].position, FieldsAre(105, -5));
}

TEST(StrokeTest, AnArrowEndsInAVThroughItsTip) {
  Stroke arrow = DrawThrough({{0, 50}, {0, 50}});
  // Without `append` the last point is moved, so (40, 70) gives way to the tip. The arms then end
  // 20 back and 10 to either side.
  arrow.AddPoint({40, 70}, /*append=*/false);
  arrow.Finish({100, 50}, 20);
  EXPECT_THAT(arrow.points(), ElementsAre(Point{0, 50}, Point{100, 50}, Point{80, 60},
                                          Point{100, 50}, Point{80, 40}));
}

}  // namespace
}  // namespace quorli
