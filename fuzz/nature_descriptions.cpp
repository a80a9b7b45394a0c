// The descriptions of terrain, river, water and grass, with small sound files behind their names.
// There is no GL context, so drawing does everything but send the triangles.
#include <string_view>

#include "fuzz/word_tree.h"
#include "kit/base/files/file_system.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/nature/dc_terrain.h"
#include "kit/engine/nature/px_grass.h"
#include "kit/engine/nature/px_water_surface.h"
#include "kit/engine/scene/area.h"
#include "kit/graphics/image_file.h"
#include "tests/kit/engine/dib_file.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

constexpr std::string_view kParents[] = {"Layers", "AuxLayers", "Layer", "River",      "Layer1",
                                         "Layer2", "Water",     "Water", "WaterEffect"};
constexpr std::string_view kFields[] = {
    "Name",        "DataFolder",    "SpecularEnabled", "SpecularPower", "Position",
    "Scale",       "HeightmapSize", "MeshQuality",     "SkirtHeight",   "ChunkSize",
    "ShadowColor", "TextureFile",   "AlphaRatio",      "Pan",           "GridSize",
    "Height",      "Texture",       "Opacity",         "UV_Speed",      "WaveLength",
    "WaveFreq",    "Reflectivity",  "WaterLevel",      "DiffuseMap",    "BumpMap",
    "MapSize",     "Bump",          "LowerBound",      "UpperBound",    "GridColumns",
    "GridRows",    "GridDimension", "WaterTexture",    "Type",          "GRS",
    "BladeWidth",  "BladeHeight",   "Offset",          "AlphaTest",     "WaveDir"};
// Ordinary values stand beside extreme ones: 2147483647 is the greatest int32_t, 1e38 times ten
// overflows a float, and 1e-38 lies below the smallest normal one. Some words name what Files
// writes, so a description can also lead to a file that exists.
constexpr std::string_view kValues[] = {
    "",      "0",      "1",          "2",     "3",   "7",     "-1",          "0.01",
    "1e-30", "1e38",   "2147483647", "4 4",   "8 2", "3 5",   "1 64",        "32768 32768",
    "0 0 0", "1 2 3",  "-9 0 -9",    "9 0 9", "a",   "a.grs", "1e38 1 1e38", "1e-38 1e-38 1e-38",
    "..",    "picture"};

// What a description has to say to be accepted; the fuzzer's words come first and so win.
constexpr char kLeast[] = R"(<Least>
  <Name>a</Name> <HeightmapSize>8 8</HeightmapSize> <ChunkSize>2</ChunkSize>
  <Position>-8 -9 4</Position> <Scale>2 8 2</Scale> <GRS>a.grs</GRS> <Bump>picture</Bump>
  <Layers><Layer><TextureFile>picture</TextureFile></Layer></Layers>
</Least>)";

// The files that descriptions can name, written once when the object is made and found through the
// folder it derives from.
struct Files : TemporaryFolder {
  Files() {
    std::string bytes;
    // 128 bytes are just what a heightmap of 8 x 8 pixels with 16 bits needs. The values wrap at
    // 256, so i = 7 gives 259 - 256 = 3.
    for (int i = 0; i < 128; ++i) bytes += static_cast<char>(i * 37);
    Write("a.heightmap.dib", MakeDib(8, 8, 16, bytes));
    for (const char* map : {"alphamap0", "alphamap1", "auxmap0", "auxmap2", "auxmap10"}) {
      // Rows of five bytes, where the format pads each to a multiple of four, so the reader has to
      // deal with the padding.
      Write(std::string("a.") + map + ".dib", MakeDib(5, 3, 8, bytes));
    }
    Write("a.auxmap11.dib", MakeDib(8, 4, 1, bytes.substr(3)));
    Write("a.grs", WriteBladeFile(std::vector(3, kIdentityMatrix)));
    SaveImageFile(*this / "picture.png", PixelBuffer(2, 2, 3));
  }
};

void UseTerrain(DcTerrain& terrain, Area& area) {
  terrain.UpdateRiver(0.1f);
  terrain.RenderReflection(area);
  terrain.Draw();
  const auto [low, high] = terrain.GetBoundingBox();
  const auto visit = [](const Triangle&, Vector3) {};
  // Runs from corner to corner, through the whole bounding box.
  terrain.IntersectSegment(high, low);
  terrain.ForEachTriangleInBox({low, high}, visit);
  terrain.ForEachTriangleInSphere(low, 5, visit);
  Vector3 stop;
  terrain.TestWalkLine(low, high, &stop);
  terrain.GetHeightAt(1, 7);
  terrain.SoundAt(1, 7);
  terrain.GetResourceStats();
  // A description need not have a river.
  if (terrain.river()) terrain.river()->Pick(high, low, stop);
  terrain.CreateWaterLayer();
}

// One description serves all three readers, and the objects are used whatever came of reading
// them. The terrain goes first, because the grass is dropped onto it and the water is drawn with
// the area that holds it.
void ReadAndUse(const DocNode& description) {
  // Active before anything is drawn, and kept until the function ends.
  ViewCamera camera;
  camera.SetActive(true);
  const auto area = MakeRef<Area>();
  const auto terrain = MakeRef<DcTerrain>();
  terrain->Serialize(TextForm::Reading(description));
  area->SetWorld(terrain);
  UseTerrain(*terrain, *area);

  const auto grass = MakeRef<PxGrass>();
  grass->Load(description);
  area->AddChild(grass);
  grass->field().DropToGround(*terrain);
  grass->field().Render();

  const auto water = MakeRef<PxWaterSurface>();
  water->Load(description);
  water->Render(*area);
  DocNode saved;
  // Saving a clone tries both copying and writing.
  water->Clone()->Save(saved);
}

}  // namespace
}  // namespace quorli

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  // Static, so the files are written once and shared by all inputs.
  static const Files files;
  // Names in the description are looked up in this folder for as long as the scope lives, so it
  // has to outlast ReadAndUse().
  const FileDirectoryScope scope(files / ".");
  DocNode description = Vocabulary{kParents, kFields, kValues}.MakeTree(data, size);
  DocNode least;
  least.ReadXml(kLeast);
  // Only the fields inside the root of kLeast are added, so they stand beside the fuzzer's own at
  // the top level. They must go to the end to leave those the first say.
  for (const DocNode& field : least.children()) description.children().push_back(field);
  ReadAndUse(description);
  return 0;
}
