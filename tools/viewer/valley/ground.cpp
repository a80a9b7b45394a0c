/*
 * Works out the valley's ground from the functions of the landscape and writes it as files. The
 * height, layer, shade and yes-or-no maps are sampled on grids of different sizes, grass and
 * flowers are sown at hashed places, and the footpath becomes a walkable mesh and a graph. Nothing
 * here depends on chance from outside, so the same landscape gives the same files. WriteGround
 * stops at the first file that can't be written.
 */
#include <cstring>
#include <functional>

#include "kit/base/files/file_system.h"
#include "kit/engine/mesh/binary_stream.h"
#include "kit/engine/nature/grass_field.h"
#include "kit/engine/navigation/nav_graph.h"
#include "kit/engine/navigation/nav_mesh.h"
#include "tests/kit/engine/dib_file.h"
#include "tools/viewer/valley/files.h"
#include "tools/viewer/valley/landscape.h"

namespace quorli::valley {
namespace {

// From 0 to 1.
using Field = std::function<float(GroundPoint)>;

bool Save(const std::string& kind, const std::string& dib) {
  return SaveFileAtomically("valley." + kind + ".dib", dib);
}

std::string HeightMap() {
  BinaryWriter samples;
  for (int z = 0; z < kCells; ++z) {
    for (int x = 0; x < kCells; ++x) {
      // Maps 0 to kFullHeight onto 0 to 65535, so half the height becomes 32767. Heights outside
      // that range wouldn't fit the sample. Unlike the other maps, this one is taken at the
      // corners of the cells.
      samples.Write<uint16_t>(HeightAt(GroundPoint(x, z) * kCellSize) / kFullHeight * 65535);
    }
  }
  return MakeDib(kCells, kCells, 16, samples.bytes());
}

GroundPoint MiddleOf(int x, int z, int size) {
  // With a size of 4, the first cell's middle is an eighth of kSide from the edge.
  return GroundPoint{x + 0.5f, z + 0.5f} * (kSide / size);
}

std::string ByteMap(int size, const Field& field) {
  std::string bytes;
  for (int z = 0; z < size; ++z) {
    // The field has to stay within 0 and 1 to fit a byte. Fractions are cut off: 0.5 gives 127.
    for (int x = 0; x < size; ++x) bytes += static_cast<uint8_t>(255 * field(MiddleOf(x, z, size)));
  }
  return MakeDib(size, size, 8, bytes);
}

std::string BitMap(const std::function<bool(GroundPoint)>& is_set) {
  std::string bits(kCells * kCells / 8, '\0');
  for (int i = 0; i < kCells * kCells; ++i) {
    // Rows run from the largest z down, the reverse of ByteMap, and the leftmost pixel is the
    // highest bit. Pixel 10 is in byte 1, under the mask 0x20.
    if (is_set(MiddleOf(i % kCells, kCells - 1 - i / kCells, kCells))) bits[i / 8] |= 0x80 >> i % 8;
  }
  return MakeDib(kCells, kCells, 1, bits);
}

// Taking off a half lets the noise push a border both ways.
float Fray(GroundPoint place) { return Noise(place.x / 120, place.z / 120, 17, 1024, 2) - 0.5f; }

float Hay(GroundPoint place) { return Ramp(Noise(place.x / 700, place.z / 700, 3), 0.45f, 0.7f); }

float Sand(GroundPoint place) {
  // Bounds in falling order make the ramp fall: full sand up to 20 from the water, none from 65.
  // The next line fades it out between heights 280 and 330, but the footpath's sand isn't bound to
  // a height.
  const float shore = Ramp(DistanceToWater(place) + 70 * Fray(place), 65, 20);
  return std::max(shore * Ramp(HeightAt(place), 330, 280),
                  Ramp(DistanceToFootpath(place) + 40 * Fray(place), 62, 28));
}

float Rock(GroundPoint place) {
  const float height = HeightAt(place);
  // Height makes up for slope: at 1100 it adds 0.5, so rock begins at a slope of 0.5 instead of 1,
  // before the fraying.
  return Ramp(SlopeAt(place) + height / 2200 + 0.4f * Fray(place), 1.0f, 1.35f) *
         Ramp(height, 350, 500);
}

bool IsUnderHut(GroundPoint place) {
  return std::abs(place.x - kHut.x) < 200 && std::abs(place.z - kHut.z) < 150;
}

// Trees and the hut are taken for balls that float above the ground.
float Shade(GroundPoint place) {
  const auto of_ball = [&](GroundPoint foot, float height, float radius) {
    if (std::abs(foot.x - place.x) > 600 || std::abs(foot.z - place.z) > 600) return 0.f;
    const Vector3 to_ball = (foot - place).AtHeight(height);
    // The cross product with the unit sun direction is the distance from the ball's centre to the
    // sun's ray through this place. The shade is full within 0.7 of the radius and gone at 1.15.
    // The ground between is taken as flat.
    return Ramp(Length(Cross(to_ball, Normalize(kSunDirection))), radius * 1.15f, radius * 0.7f);
  };
  float shade = of_ball(kHut, 90, 215);
  for (const auto& [kind, foot, scale, direction] : Props()) {
    if (std::strcmp(kind, "boulder") == 0) continue;
    shade = std::max(
        {shade, of_ball(foot, 215 * scale, 105 * scale), of_ball(foot, 70 * scale, 35 * scale)});
  }
  return shade;
}

bool WriteMaps() {
  const auto is_walkable = [](GroundPoint place) {
    return DistanceToWater(place) > 0 && SlopeAt(place) < 0.8f && !IsUnderHut(place);
  };
  const auto is_river = [](GroundPoint place) {
    return DistanceToRiver(place) < 100 && HeightAt(place) < kRiverLevel + 50;
  };
  return Save("heightmap", HeightMap()) &&
         Save("alphamap0", ByteMap(4, [](GroundPoint) { return 1.f; })) &&
         Save("alphamap1", ByteMap(128, Hay)) && Save("alphamap2", ByteMap(384, Sand)) &&
         Save("alphamap3", ByteMap(192, Rock)) && Save("auxmap0", BitMap(is_walkable)) &&
         Save("auxmap10", ByteMap(256, Shade)) && Save("auxmap11", BitMap(is_river));
}

// Sows the middle of the valley, as densely as the field says.
bool WriteBlades(const std::string& file, int seeds, const Field& density) {
  std::vector<Matrix> blades;
  for (int i = 0; i < seeds; ++i) {
    // Seeds is part of the hash, so the three kinds, with their different counts, fall on
    // different places. A changed count sows that kind anew.
    const auto chance = [&](int which) { return Hash(i, which, seeds); };
    const GroundPoint place{1600 + 2300 * chance(0), 1200 + 3000 * chance(1)};
    // A density of 0.25 keeps about one seed in four.
    if (chance(2) >= density(place) || IsUnderHut(place) || Sand(place) > 0.3f) continue;
    Matrix blade = Matrix::RotationAxis({0, 1, 0}, 360 * chance(3));
    blade.PreScale(Vector3{1, 1, 1} * (0.7f + 0.6f * chance(4)));
    blade.set_translation(place.AtHeight(HeightAt(place) - 2));
    blades.push_back(blade);
  }
  return SaveFileAtomically(file, WriteBladeFile(blades));
}

Field Patches(int seed, float from) {
  return [=](GroundPoint place) {
    // Nothing grows below the threshold, and growth is full 0.2 above it. A higher threshold
    // leaves fewer and smaller patches.
    return Ramp(Noise(place.x / 350, place.z / 350, seed, 1024, 2), from, from + 0.2f);
  };
}

// The mesh is a band of the terrain's own triangles along the footpath; the graph follows its
// middle.
bool WriteNavigation() {
  NavMesh mesh;
  for (int z = 0; z < kCells; ++z) {
    for (int x = 0; x < kCells; ++x) {
      if (DistanceToFootpath(MiddleOf(x, z, kCells)) > 90) continue;
      const auto corner = [&](int dx, int dz) {
        const GroundPoint place = GroundPoint(x + dx, z + dz) * kCellSize;
        return place.AtHeight(HeightAt(place));
      };
      // The diagonal changes with the row: from (0,0) to (1,1) in even rows, from (0,1) to (1,0)
      // in odd ones. It has to match the terrain's, or walkers would sink in or float.
      const int odd = z % 2;
      mesh.AddCell({corner(0, 0), corner(0, 1), corner(1, 1 - odd)});
      mesh.AddCell({corner(0, odd), corner(1, 1), corner(1, 0)});
    }
  }
  // Needs all cells in place. Neighbours compute their shared corners alike, so a small tolerance
  // will do.
  mesh.LinkCells(0.1f);
  mesh.BuildTree(16);

  NavGraph graph(/*directed=*/false);
  for (int i = 0; i < std::ssize(Footpath()); ++i) {
    graph.AddNode({i, Footpath()[i]});
    // Links a point to the one before it, so both nodes exist by then. Four points give three
    // links.
    if (i > 0) graph.AddLink({i - 1, i});
  }
  return mesh.Save("valley.nav") && graph.Save("valley.graph");
}

}  // namespace

bool WriteGround() {
  return WriteMaps() && WriteBlades("grass.grs", 9000, Patches(31, 0.3f)) &&
         WriteBlades("daisies.grs", 4000, Patches(37, 0.55f)) &&
         WriteBlades("poppies.grs", 3000, Patches(41, 0.58f)) && WriteNavigation();
}

}  // namespace quorli::valley
