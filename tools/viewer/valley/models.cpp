/*
 * Builds the models from a few solids and writes them as mesh, animation and world files. Box goes
 * through Prism and Ball through Turned, and all of them end in Polygon, which fills the mesh. The
 * functions after the class chain these calls into trees, a lamp, a walker and a hut, and
 * WriteModels saves the results in turn. File names carry no folder, so the caller has to set the
 * directory, and the sky's picture must be there already.
 */
#include "kit/engine/mesh/anim_serializers.h"
#include "kit/engine/mesh/dc_geometry.h"
#include "kit/engine/mesh/mesh_serializer.h"
#include "kit/engine/world/world_builder.h"
#include "tools/viewer/valley/files.h"
#include "tools/viewer/valley/landscape.h"

namespace quorli::valley {
namespace {

constexpr Color kWhite{1, 1, 1}, kBark{0.42f, 0.3f, 0.21f}, kStone{0.66f, 0.65f, 0.62f};
constexpr Color kIron{0.2f, 0.22f, 0.25f}, kLampLight{1, 0.88f, 0.5f};

// Flat-shaded triangles with vertex colours. Textures lie on them as if projected from the front.
class Shape {
 public:
  // Of what is added from now on.
  int material = 0;

  // Convex, and clockwise as seen from outside.
  Shape& Polygon(const std::vector<Vector3>& corners, Color color) {
    constexpr float kTextureSize = 170;
    // The first three corners give the normal for the whole polygon, so they must not lie on one
    // line, and the others must lie in their plane.
    const Vector3 normal = Triangle{corners[0], corners[1], corners[2]}.Normal();
    // For a level face the cross product with the up axis is zero and gives no direction, hence
    // the second argument.
    const Vector3 across = Normalize(Cross(normal, {0, 1, 0}), {1, 0, 0});
    const Vector3 down = Cross(normal, across);
    // Polygons share no corners, since each needs its own normal to look flat.
    const uint32_t first = mesh_.positions.size();
    for (const Vector3 corner : corners) {
      mesh_.positions.push_back(corner);
      mesh_.normals.push_back(normal);
      mesh_.colors.push_back(PackColor(color.WithAlpha(1)));
      // Taken from the position itself, so that polygons in one plane continue the same pattern. A
      // wall 340 wide shows the texture twice.
      mesh_.tex_coords[0].push_back(
          {Dot(corner, across) / kTextureSize, Dot(corner, down) / kTextureSize});
    }
    // A fan around the first corner: four corners give (0, 1, 2) and (0, 2, 3). The materials run
    // parallel to the triangles.
    for (uint32_t i = 2; i < corners.size(); ++i) {
      mesh_.triangles.push_back({first, first + i - 1, first + i});
      mesh_.triangle_materials.push_back(material);
    }
    return *this;
  }

  // The outline, clockwise as seen from where the sweep starts, swept along a line.
  Shape& Prism(std::vector<Vector3> outline, Vector3 sweep, Color color) {
    Polygon(outline, color);
    for (size_t i = 0; i < outline.size(); ++i) {
      const Vector3 a = outline[i], b = outline[(i + 1) % outline.size()];
      Polygon({b, a, a + sweep, b + sweep}, color);
    }
    // From the far end the outline is seen the other way round, so it is reversed to stay
    // clockwise from outside.
    std::ranges::reverse(outline);
    for (Vector3& corner : outline) corner += sweep;
    return Polygon(outline, color);
  }

  // The low corner must be below the high one on all three axes, or faces turn inwards.
  Shape& Box(Vector3 low, Vector3 high, Color color) {
    return Prism({low, {low.x, high.y, low.z}, {high.x, high.y, low.z}, {high.x, low.y, low.z}},
                 {0, 0, high.z - low.z}, color);
  }

  // Rings of (radius, height) from the bottom up. Roughness moves the corners and varies the
  // colour.
  Shape& Turned(Vector3 foot, const std::vector<Vector2<float>>& rings, int sides, Color color,
                float roughness = 0) {
    // Fixed before anything is added, because neighbouring triangles must compute the same place
    // for a shared corner, or gaps open. It also makes the parts of one shape differ, while a
    // shape built again comes out the same.
    const int seed = mesh_.positions.size();
    const auto corner = [&](int ring, int side) {
      // In a rough solid each ring is turned by half a side more than the one below, which
      // staggers the corners. The remainder in the next statement gives the last side the first
      // one's radius, so that they meet.
      const float angle = (side + 0.5f * ring * (roughness > 0)) * 2 * kPi / sides;
      const float radius =
          rings[ring].x * (1 + roughness * (Hash(ring, side % sides, seed) - 0.5f));
      return foot + Vector3{radius * std::cos(angle), rings[ring].y, radius * std::sin(angle)};
    };
    for (int ring = 0; ring + 1 < std::ssize(rings); ++ring) {
      for (int side = 0; side < sides; ++side) {
        const Color tone = color * (1 + 0.4f * roughness * (Hash(side, ring, seed) - 0.5f));
        const Vector3 a = corner(ring, side), b = corner(ring, side + 1);
        const Vector3 c = corner(ring + 1, side), d = corner(ring + 1, side + 1);
        // A ring of radius 0 is a point, and the triangle with two corners on it would have no
        // area. The ends get no lid: a first or last ring with a radius leaves a hole, which has
        // to be buried or covered.
        if (rings[ring].x > 0) Polygon({a, c, b}, tone);
        if (rings[ring + 1].x > 0) Polygon({b, c, d}, tone);
      }
    }
    return *this;
  }

  Shape& Ball(Vector3 center, float r, Color color, float roughness = 0) {
    return Turned(
        center,
        {{0, -0.8f * r}, {0.75f * r, -0.55f * r}, {r, 0}, {0.72f * r, 0.62f * r}, {0, 0.9f * r}}, 7,
        color, roughness);
  }

  const TriangleMesh& mesh() const { return mesh_; }

 private:
  TriangleMesh mesh_;
};

bool SaveGeometry(const std::string& name, RefPtr<DcGeometry> geometry) {
  Clump clump;
  clump.root().name = name;
  clump.AddAtomic(std::move(geometry), clump.root());
  return DcMeshSerializer(clump).SaveFile(name + ".mesh");
}

bool Save(const std::string& name, const Shape& shape) {
  return SaveGeometry(name, MakeGeometry(shape.mesh()));
}

// Tiers start 68 apart but are 140 high, so they overlap. Their radii shrink from 112 to 46, and
// the tip is at 264 + 140 = 404.
Shape Fir() {
  Shape fir;
  fir.Turned({}, {{15, -40}, {11, 80}}, 5, kBark);
  for (int tier = 0; tier < 4; ++tier) {
    const Color green = Lerp(Color{0.15f, 0.38f, 0.25f}, Color{0.26f, 0.52f, 0.3f}, tier / 3.f);
    fir.Turned({0, 60.f + 68 * tier, 0}, {{0, 14}, {112.f - 22 * tier, 0}, {0, 140}}, 8, green,
               0.25f);
  }
  return fir;
}

// The trunk's open top, at 180, is hidden in the first ball, whose lowest point is at 245 - 80 =
// 165. Two trees of different colours have the same form, as the roughness depends on corner
// counts alone.
Shape Broadleaf(Color leaves) {
  return Shape()
      .Turned({}, {{24, -30}, {14, 30}, {11, 180}}, 6, kBark)
      .Ball({0, 245, 0}, 100, leaves, 0.25f)
      .Ball({68, 185, 20}, 68, leaves * 0.9f, 0.3f)
      .Ball({-58, 190, 42}, 64, leaves * 1.06f, 0.3f)
      .Ball({-14, 178, -66}, 60, leaves * 0.95f, 0.3f);
}

Shape Lamp() {
  return Shape()
      .Turned({}, {{9, -10}, {8, 14}, {3.5f, 22}, {3, 140}, {10, 146}}, 6, kIron)
      .Turned({}, {{9, 146}, {13, 174}}, 6, kLampLight)
      .Turned({}, {{0, 174}, {19, 173}, {0, 190}}, 6, kIron);
}

// Unlit, and seen from inside. It reaches below the horizon, where it has the colour of the haze.
bool WriteSky() {
  constexpr int kRings = 10, kSides = 24;
  constexpr float kRadius = 6000;
  TriangleMesh dome;
  for (uint32_t ring = 0; ring <= kRings; ++ring) {
    // 1 at ring 8, the horizon; rings 9 and 10 lie below it.
    const float from_zenith = ring / 8.f;
    for (uint32_t side = 0; side < kSides; ++side) {
      const GroundPoint way{std::cos(side * 2 * kPi / kSides), std::sin(side * 2 * kPi / kSides)};
      const float angle = from_zenith * kPi / 2;
      dome.positions.push_back((way * std::sin(angle)).AtHeight(std::cos(angle)) * kRadius);
      // These follow the direction and not the number of the side, so the last side can share the
      // first one's corners without a seam. They must agree with Sky in pictures.cpp, which has
      // the horizon 0.5 away from the middle.
      dome.tex_coords[0].push_back(
          {0.5f + way.x * from_zenith / 2, 0.5f + way.z * from_zenith / 2});
      if (ring == kRings) continue;
      const uint32_t a = ring * kSides + side, b = ring * kSides + (side + 1) % kSides;
      dome.triangles.push_back({a, a + kSides, b + kSides});
      dome.triangles.push_back({a, b + kSides, b});
    }
  }
  const RefPtr<DcGeometry> geometry = MakeGeometry(dome);
  // WritePictures has to run before this, since it paints the picture.
  geometry->GetMaterial(0)->textures[0] = LoadTexture("sky");
  return SaveGeometry("sky", geometry);
}

// Faces +z. Each limb hangs on a frame of its own, which the gait swings.
bool WriteWalker() {
  constexpr Color kCoat{0.86f, 0.3f, 0.22f}, kSkin{0.98f, 0.8f, 0.66f}, kStraw{0.95f, 0.82f, 0.48f};
  constexpr float kStrideSeconds = 0.9f;
  const Shape body = Shape()
                         .Turned({}, {{0, 36}, {17, 36}, {13, 70}, {0, 76}}, 8, kCoat)
                         .Ball({0, 85, 0}, 12, kSkin)
                         .Turned({}, {{0, 90}, {24, 89}, {11, 95}, {9, 104}, {0, 105}}, 10, kStraw)
                         .Box({-10, 46, -24}, {10, 70, -11}, {0.36f, 0.45f, 0.3f});
  // Limbs are modelled around their joint. The leg reaches down 40 and hangs at height 40, so the
  // soles are at 0, where the walker's position is.
  const Shape leg = Shape()
                        .Box({-4.5f, -34, -4.5f}, {4.5f, 0, 4.5f}, {0.24f, 0.32f, 0.5f})
                        .Box({-5, -40, -5}, {5, -33, 10}, kBark);
  const Shape arm =
      Shape().Box({-3.5f, -24, -4}, {3.5f, 2, 4}, kCoat).Ball({0, -27, 0}, 4.5f, kSkin);
  const struct {
    const char* name;
    const Shape& shape;
    Vector3 joint;
    float swing;
  } limbs[] = {{"left_leg", leg, {-7, 40, 0}, 28},
               {"right_leg", leg, {7, 40, 0}, -28},
               {"left_arm", arm, {-18, 68, 0}, -24},
               {"right_arm", arm, {18, 68, 0}, 24}};

  Clump walker;
  walker.root().name = "walker";
  std::vector<BoneTrack> tracks;
  for (const auto& [name, shape, joint, swing] : limbs) {
    Frame& frame =
        walker.root().AddChild(std::make_unique<Frame>(name, Matrix::Translation(joint)));
    // Counted from 1, and given to both the frame and its track, so that the two belong together.
    frame.id = tracks.size() + 1;
    BoneTrack& track = tracks.emplace_back(BoneTrack{name, frame.id, {}});
    // Nine keys for eight steps: the last repeats the first, so the gait can loop. A swing of 28
    // is reached at key 2, after 0.225 seconds, and -28 at key 6. The signs in the table move a
    // leg together with the arm of the other side.
    for (int key = 0; key <= 8; ++key) {
      const auto turn = Quaternion::FromAxisAngle({1, 0, 0}, swing * std::sin(key * kPi / 4));
      track.keys.push_back({key * kStrideSeconds / 8, {turn, {1, 1, 1}, joint}});
    }
  }
  walker.AddAtomic(MakeGeometry(body.mesh()), walker.root());
  for (const auto& limb : limbs) {
    walker.AddAtomic(MakeGeometry(limb.shape.mesh()), *walker.root().FindByName(limb.name));
  }
  SkeletonAnim gait;
  gait.Assign(std::move(tracks), kStrideSeconds);
  return DcMeshSerializer(walker).SaveFile("walker.mesh") &&
         DcSkeletonAnimSerializer(gait).SaveFile("walk.anim");
}

// Indices into the three materials that WriteHut lists.
enum HutMaterial { kPlain, kBoards, kTiles };

// The wall is at z = -130. The frame stands out by 4 and the panes by 6, because faces in one
// plane would flicker. The gaps of 4 between panes show the frame as glazing bars.
void AddWindow(Shape& hut, float x, float y) {
  hut.Box({x - 29, y - 29, -134}, {x + 29, y + 29, -128}, kWhite);
  for (const float left : {x - 23, x + 2}) {
    for (const float low : {y - 23, y + 2}) {
      hut.Box({left, low, -136}, {left + 21, low + 21, -130}, kLampLight);
    }
  }
}

// Its gable faces the pond, into which a jetty leads.
Shape Hut() {
  Shape hut;
  hut.material = kBoards;
  hut.Prism({{-170, 0, -130}, {-170, 160, -130}, {0, 280, -130}, {170, 160, -130}, {170, 0, -130}},
            {0, 0, 260}, kWhite);
  // The jetty. With kHut at z = 3750 it runs from 3310 to 3050, over the pond, and its top is 21
  // above kPondLevel.
  hut.Box({-45, -12, -700}, {45, -4, -440}, kWhite);
  hut.material = kTiles;
  // The two roof slabs rest on the walls: their underside falls from 280 at the ridge to about 160
  // at x = 170, the wall's top corner, and overhangs by 35.
  hut.Prism({{-205, 135, -165}, {-205, 151, -165}, {0, 296, -165}, {0, 280, -165}}, {0, 0, 330},
            kWhite);
  hut.Prism({{0, 280, -165}, {0, 296, -165}, {205, 151, -165}, {205, 135, -165}}, {0, 0, 330},
            kWhite);
  hut.material = kPlain;
  hut.Box({-178, -20, -138}, {178, 14, 138}, kStone).Box({-50, -20, -170}, {50, 7, -138}, kStone);
  hut.Box({75, 180, 10}, {120, 310, 55}, kStone);
  hut.Box({-39, 14, -134}, {39, 139, -128}, kWhite);
  hut.Box({-32, 14, -137}, {32, 132, -130}, {0.2f, 0.42f, 0.46f})
      .Ball({21, 70, -140}, 4, kLampLight);
  AddWindow(hut, -105, 92);
  AddWindow(hut, 105, 92);
  AddWindow(hut, 0, 195);
  for (const float x : {-46, 46}) {
    for (const float z : {-690, -570})
      hut.Turned({x, 0, z}, {{6, -100}, {6, 16}, {0, 18}}, 6, kBark);
  }
  return hut;
}

bool WriteHut() {
  WorldBuilderMesh mesh{Hut().mesh(), {{}, {}, {}}};
  for (Vector3& position : mesh.positions) position += kHut.AtHeight(kMeadowLevel);
  for (const auto& [material, texture] : {std::pair(kBoards, "boards"), {kTiles, "tiles"}}) {
    // Texture coordinates run past 1, as Polygon divides positions by 170, so the textures have to
    // wrap.
    mesh.materials[material].layers[0] = {
        .texture = texture, .address_u = MaterialRecord::kWrap, .address_v = MaterialRecord::kWrap};
  }
  // The flags are read here because AddMesh is handed the mesh by move.
  WorldBuilder builder(mesh.GetFlags() | kGeometryLit);
  return builder.AddMesh(std::move(mesh)) && builder.Build(100) > 0 &&
         builder.SaveFile("hut.world");
}

}  // namespace

// Stops at the first failure and leaves the files written until then.
bool WriteModels() {
  return Save("fir", Fir()) && Save("oak", Broadleaf({0.36f, 0.58f, 0.22f})) &&
         Save("maple", Broadleaf({0.88f, 0.56f, 0.2f})) &&
         Save("boulder", Shape().Ball({0, 4, 0}, 26, kStone, 0.5f)) && Save("lamp", Lamp()) &&
         WriteSky() && WriteWalker() && WriteHut();
}

}  // namespace quorli::valley
