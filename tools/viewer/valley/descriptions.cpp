/*
 * Writes the XML files that describe the valley: the terrain, two template libraries, and the
 * areas of the valley and the hut. The fixed parts are literals, and the functions below add what
 * depends on the landscape's constants, such as water levels, sizes and places. The areas refer to
 * templates, meshes and maps by name, so a name changed here has to change where that file is
 * written too. WriteDescriptions saves them in turn and stops at the first that fails.
 */
#include "kit/base/files/file_system.h"
#include "kit/engine/math/vector_text.h"
#include "kit/engine/nature/dc_terrain.h"
#include "tools/viewer/valley/files.h"
#include "tools/viewer/valley/landscape.h"

namespace quorli::valley {
namespace {

// The layers stand in the order of the maps "alphamap0" to "alphamap3", which WriteGround fills
// for meadow, hay, sand and rock. Reordering them here alone would put the wrong texture on the
// ground. Scale, map size and water level are missing on purpose, as Terrain() writes them.
constexpr char kTerrain[] = R"(<Terrain>
  <Name>valley</Name> <Position>0 0 0</Position> <ChunkSize>16</ChunkSize>
  <MeshQuality>160</MeshQuality> <ShadowColor>1848119306</ShadowColor>
  <Layers>
    <Layer><TextureFile>meadow</TextureFile> <Scale>2 2</Scale> <Sound>grass</Sound></Layer>
    <Layer><TextureFile>hay</TextureFile> <Scale>2 2</Scale> <Sound>grass</Sound></Layer>
    <Layer><TextureFile>sand</TextureFile> <Scale>3 3</Scale> <Sound>gravel</Sound></Layer>
    <Layer><TextureFile>rock</TextureFile> <Sound>stone</Sound></Layer>
  </Layers>
  <WaterEffect>
    <DiffuseMap>water</DiffuseMap> <BumpMap>ripples</BumpMap>
    <WaveHeight>1.2</WaveHeight> <WaveLength>12</WaveLength> <uvMoveDir>0.02 0.09</uvMoveDir>
    <uvDiffuseScale>0.002 0.002</uvDiffuseScale> <uvBumpScale>2 2</uvBumpScale>
    <Opacity>0.86</Opacity> <Reflectivity>0.5</Reflectivity> <Bumpiness>0.05</Bumpiness>
  </WaterEffect>
</Terrain>)";

// A library of their own for the hut's area, which would make a second pond from the other one.
constexpr char kLights[] = R"(<Template><Objects>
  <Light><Name>sun</Name> <Type>0</Type> <Color>0.78 0.7 0.54</Color></Light>
  <Light>
    <Name>lamplight</Name> <Type>1</Type> <Color>0.5 0.34 0.12</Color>
    <Radius>420</Radius>
  </Light>
</Objects></Template>)";

// Valley() refers to these by name: "camera", "walker" and "lampglow". The animation names itself
// as the next one, so that the walk repeats. The water surface gets its level and bounds in
// Templates().
constexpr char kTemplates[] = R"(<Template><Objects>
  <Camera><Name>camera</Name> <Enabled>0</Enabled> <ZNear>40</ZNear> <ZFar>12000</ZFar></Camera>
  <Sprite>
    <Name>lampglow</Name> <Texture>glow</Texture> <Size>80</Size> <Color>0.9 0.62 0.25</Color>
  </Sprite>
  <Entity>
    <Name>walker</Name> <P2M>walker.mesh</P2M> <Walkable>1</Walkable>
    <AnimationSet>
      <Animation><ANM>walk.anim</ANM> <Name>walk</Name> <NextAnim>walk</NextAnim></Animation>
      <CurrentAnim>walk</CurrentAnim>
    </AnimationSet>
    <Shadow><Size>128</Size> <FadeSpeed>0.4</FadeSpeed> <Color>0.35 0.42 0.55</Color></Shadow>
    <Child><Objects><Radiance>
      <Name>scarf</Name> <Texture>ribbon</Texture> <BlendFunction>1</BlendFunction>
      <Position>0 68 -8</Position> <Axis>0 10 0</Axis> <MaxEdges>128</MaxEdges>
      <LifeSpan>1</LifeSpan> <ColorStart>1 0.85 0.3</ColorStart> <ColorEnd>1 1 0.9</ColorEnd>
    </Radiance></Objects></Child>
  </Entity>
  <WaterSurface>
    <Name>WaterSurface</Name> <MapSize>512</MapSize> <Bump>ripples</Bump>
    <Water>
      <Color>0.72 0.9 0.94</Color> <Opacity>1</Opacity> <OpacityThreshold>0.55</OpacityThreshold>
      <GridColumns>16</GridColumns> <GridRows>16</GridRows> <WaveWrap>2 4</WaveWrap>
      <WavePeakXY>0.6 0.3</WavePeakXY> <WavePeakZW>0.2 0.1</WavePeakZW>
    </Water>
  </WaterSurface>
</Objects></Template>)";

// Shared by both areas through LitArea. The fog ends at 8500, well before the camera's far plane
// at 12000, so that distant ground fades into the haze before it is cut off.
constexpr char kAir[] = R"(<Area>
  <Templates>lights.xml</Templates> <MainLight>sun</MainLight> <Ambient>0.54 0.57 0.64</Ambient>
  <FogNear>900</FogNear> <FogFar>8500</FogFar> <FogDensity>1</FogDensity>
</Area>)";

DocNode Parse(const char* xml) {
  DocNode node;
  node.ReadXml(xml);
  return node;
}

bool Save(const DocNode& node, const char* file) { return node.Save(file, DocNode::Form::kXml); }

DocNode Terrain() {
  DocNode terrain = Parse(kTerrain);
  // The heightmap stores heights as a share of kFullHeight, so the vertical scale has to be the
  // same constant.
  terrain.WriteField("Scale", Vector3{kCellSize, kFullHeight, kCellSize});
  terrain.WriteField("HeightmapSize", Vector2<float>{kCells, kCells});
  // Neither AuxLayers nor River is in the literal. This relies on GetChild to add a missing child
  // and to return the same one the next time.
  for (int i = 0; i < DcTerrain::kAuxLayerCount; ++i) {
    terrain.GetChild("AuxLayers").AddChild("Layer").WriteField("LightEnable", false);
  }
  terrain.GetChild("River").WriteField("GridSize", kCellSize);
  terrain.GetChild("River").WriteField("Height", kRiverLevel);
  // The same level as the river's height above. If they differed, the effect and the surface would
  // no longer agree.
  terrain.GetChild("WaterEffect").WriteField("WaterLevel", kRiverLevel);
  return terrain;
}

DocNode Lights() {
  DocNode library = Parse(kLights);
  // Meant for the sun, which has to stay the first Light in kLights, since GetChild goes by the
  // element's name alone.
  library.GetChild("Objects").GetChild("Light").WriteField("Direction", kSunDirection);
  return library;
}

DocNode Templates() {
  DocNode library = Parse(kTemplates);
  DocNode& objects = library.GetChild("Objects");
  DocNode& pond = objects.GetChild("WaterSurface");
  // The surface is a square around the pond that reaches 80 past its radius on all sides, so that
  // its edge lies under the banks. A radius of 300 would give a square of 760.
  constexpr GroundPoint kReach{kPondRadius + 80, kPondRadius + 80};
  pond.WriteField("WaterLevel", kPondLevel);
  pond.GetChild("Water").WriteField("LowerBound", (kPond - kReach).AtHeight(kPondLevel));
  pond.GetChild("Water").WriteField("UpperBound", (kPond + kReach).AtHeight(kPondLevel));

  // One word is both template and mesh file: "fir" uses "fir.mesh". Kinds that Props() returns
  // need a template of that name.
  for (const std::string name : {"fir", "oak", "maple", "boulder", "lamp", "sky"}) {
    DocNode& entity = objects.AddChild("Entity");
    entity.WriteField("Name", name);
    entity.WriteField("P2M", name + ".mesh");
  }
  // The name also picks the texture and the blade file, which WriteGround writes as "grass.grs",
  // "daisies.grs" and "poppies.grs".
  for (const std::string name : {"grass", "daisies", "poppies"}) {
    DocNode& grass = objects.AddChild("Grass") = Parse(R"(<Grass>
        <Type>1</Type> <BladeWidth>38</BladeWidth> <BladeHeight>30</BladeHeight>
        <BlendFunction>1</BlendFunction> <IsFogBound>1</IsFogBound></Grass>)");
    grass.WriteField("Name", name);
    grass.WriteField("Texture", name);
    grass.WriteField("GRS", name + ".grs");
  }
  return library;
}

// Puts an object on the terrain: the height comes from HeightAt, and above_ground is added to it.
// Write further fields through the returned reference before placing the next object.
DocNode& Place(DocNode& area, const char* kind, GroundPoint place, float above_ground = 0) {
  DocNode& object = area.GetChild("Objects").AddChild("Object");
  object.WriteField("Template", kind);
  object.WriteField("Position", place.AtHeight(HeightAt(place) + above_ground));
  return object;
}

// What the valley and the hut's own area share.
DocNode LitArea() {
  DocNode area = Parse(kAir);
  area.WriteField("FogColor", kHaze);
  // The glow in Valley() has the same place and the same 160 above the ground, so move both
  // together.
  Place(area, "lamplight", kLamp, 160);
  return area;
}

DocNode Valley() {
  DocNode area = LitArea();
  // A second Templates element, beside the one for "lights.xml" that comes with kAir.
  area.AddChild("Templates").set_value("templates.xml");
  for (const auto& [element, value] : {std::pair("Terrain", "valley.terrain.xml"),
                                       {"NAV", "valley.nav"},
                                       {"NavGraph", "valley.graph"},
                                       {"MainCamera", "camera"},
                                       {"Sky", "sky"},
                                       {"MainEntity", "walker"}}) {
    area.WriteField(element, value);
  }
  for (const Prop& prop : Props()) {
    DocNode& object = Place(area, prop.kind, prop.place);
    object.WriteField("Scale", prop.scale);
    object.WriteField("Direction", prop.direction);
  }
  Place(area, "lamp", kLamp);
  Place(area, "lampglow", kLamp, 160);
  // The walker starts on the first point of the footpath, which is also node 0 of the navigation
  // graph.
  Place(area, "walker", Footpath().front());
  // These stand at the origin because the blades in their files already have their places in the
  // valley.
  for (const char* field : {"grass", "daisies", "poppies"}) Place(area, field, {});
  return area;
}

DocNode Hut() {
  DocNode area = LitArea();
  area.WriteField("P2W", "hut.world");
  return area;
}

}  // namespace

bool WriteDescriptions() {
  return Save(Terrain(), "valley.terrain.xml") && Save(Templates(), "templates.xml") &&
         Save(Lights(), "lights.xml") && Save(Valley(), "valley.xml") && Save(Hut(), "hut.xml");
}

}  // namespace quorli::valley
