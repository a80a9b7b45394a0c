/*
 * Builds a small set of sources with the make_assets program in a temporary folder and checks the
 * outcome from two sides. Two tests load the built mesh, clip and texture and compare pixels; the
 * last one spoils a piece of the sources and expects an error that names file and line. Build has
 * to run before a path from Built leads to a file.
 */
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <cstdlib>

#include "kit/engine/device/dx_device.h"
#include "kit/engine/device/view_camera.h"
#include "kit/engine/mesh/mesh_object.h"
#include "kit/graphics/image_file.h"
#include "tests/support/offscreen_window.h"
#include "tests/support/paths.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// Red above blue, with a clear margin on the right.
constexpr char kPicture[] = R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 12 8">
<path d="M0 0h10v4H0z" fill="#f00"/><path d="M0 4h10v4H0z" fill="#00f"/></svg>)";

constexpr char kModel[] = R"(bone body 0 0
bone tail 100 0 parent=body
bone eye -200 0 parent=body
card fish -300 -40 720 80 picture=fish grid=18x1 bones=body,tail
card eye -220 -20 40 40 color=#00ff00 bones=eye
clip swim frames=30
key tail 0 turn=0 30 turn=90
key eye 0 30 move=0,-200 scale=2
)";

constexpr char kTemplates[] = R"(<Template><Objects><!-- <Entity> -->
<Entity><Name>fish</Name>
<P2M>fish.mesh</P2M><NoZWritting>1</NoZWritting>
<AnimationSet><Animation><Name>swim</Name>
<ANM>fish_swim.anim</ANM><Events>
<Event><Name>create_at_joint</Name><Data>star glow mouth</Data></Event>
</Events></Animation></AnimationSet>
<JointSet><Joint><Name>mouth</Name><BoneName>eye</BoneName></Joint></JointSet>
<CurrentAnim>swim</CurrentAnim></Entity>
<Sprite><Name>glow</Name><Texture><FileName>fish.png</FileName></Texture></Sprite>
</Objects></Template>)";

class ModelTest : public testing::Test {
 protected:
  // The errors, after one piece of the sources has been replaced.
  std::string Build(std::string_view from = "#", std::string_view to = "#") {
    // Shared by the calls of write below, so the piece is replaced once, in the first file that
    // contains it. By default "#" is replaced by itself, and the sources stay right.
    bool is_changed = false;
    const auto write = [&](const char* name, std::string text) {
      if (const size_t at = text.find(from); at != text.npos && !std::exchange(is_changed, true)) {
        text.replace(at, from.size(), to);
      }
      folder_.Write(std::string("assets/fishing/") + name, text);
    };
    write("fish.model", kModel);
    write("objects.xml", kTemplates);
    write("fish.svg", kPicture);
    write("song.tune", "tempo 240\nbell A4 | -\nharp Bb2 F#3\n");
    folder_.Write("assets/look.style", "");
    const std::string command = BuiltFile("make_assets") + " " + (folder_ / "assets") + " " +
                                (folder_ / "output") + " 2>" + (folder_ / "errors");
    // The exit code has to be taken out of the wait status. A build must fail exactly when a piece
    // was changed.
    const bool failed = WEXITSTATUS(std::system(command.c_str())) != 0;
    EXPECT_EQ(failed, from != to) << from;
    return folder_.Read("errors");
  }

  std::string Built(const std::string& name) const {
    return folder_ / ("output/assets/fishing/" + name);
  }

  const TemporaryFolder folder_;
};

TEST_F(ModelTest, AModelLooksAndMovesOnTheScreenAsItWasWritten) {
  ASSERT_EQ(Build(), "");
  // A tenth of the design's size.
  OffscreenWindow window(133, 133);
  DxDevice& device = GetDxDevice();
  device.SetScreenSize(133, 133);
  device.SetViewport(std::nullopt);
  ViewCamera camera;
  camera.eye = {0, 0, 1200};
  camera.target = {};
  camera.field_of_view = 10;
  camera.UpdateView();
  MeshObject fish;
  ASSERT_TRUE(fish.LoadClump(Built("fish.mesh")));
  // The mesh is loaded without its template, so the template's NoZWritting is set by hand.
  fish.settings().no_depth_write = true;

  // The first letter of the colour at each of these design pixels.
  const auto look = [&](std::initializer_list<Point> points) {
    EXPECT_TRUE(device.BeginScene());
    camera.SetActive(true);
    device.SetRenderState(RenderState::kCullBackFaces, false);  // as effects are drawn
    device.Clear(kClearColor | kClearDepth);
    fish.Render();
    device.EndScene();
    const PixelBuffer pixels = window.ReadPixels();
    std::string letters;
    for (const Point point : points) {
      // The middle is pixel 66, and ten design units make a pixel: {250, -20} is column 91 of row
      // 68. Up is negative in the design but a higher row here.
      const uint8_t* p = pixels.Row(66 - point.y / 10) + (66 + point.x / 10) * pixels.channels;
      letters += p[0] > 200 ? 'r' : p[1] > 200 ? 'g' : p[2] > 200 ? 'b' : '-';
    }
    return letters;
  };
  // The picture is 12 units wide on a card of 720, so its painted 10 units end at -300 + 600 =
  // 300, and 400 lies in the clear margin.
  EXPECT_EQ(look({{250, -20}, {250, 20}, {-200, 0}, {400, 0}, {120, 150}}), "rbg--");

  SkeletonAnimResource swim;
  swim.Open(Built("fish_swim.anim"));
  swim.SetTime(1);
  // Turned by 90 about the tail's bone at 100, the red point {250, -20} goes to {120, 150}, and
  // the blue {250, 20} to {80, 150}. The eye's card, doubled about {-200, -200}, reaches from -240
  // to -160, so {-230, -230} is green only if the scale works.
  ASSERT_TRUE(fish.PlayAnimation(swim));
  EXPECT_EQ(swim.duration(), 1);
  // The tail hangs down with its upper edge to the right; the eye has risen and grown.
  EXPECT_EQ(look({{250, -20}, {120, 150}, {80, 150}, {-230, -230}, {-100, -20}}), "-rbgr");

  fish.Scale({-1, 1, 1});
  EXPECT_EQ(look({{-120, 150}, {230, -230}}), "rg");
  camera.SetActive(false);
  device.Release();
}

// Row 0 is the lowest, blue one, and pixel 10 the first of the margin. It has to carry blue under
// an alpha of 0, or filtering would mix another colour into the edge.
TEST_F(ModelTest, ClearPixelsTakeTheColourBesideThem) {
  ASSERT_EQ(Build(), "");
  const PixelBuffer pixels = LoadImageFile(Built("fish.png")).value();
  EXPECT_THAT(std::span(pixels.Row(0) + 10 * 4, 4), testing::ElementsAre(0, 0, 255, 0));
}

TEST_F(ModelTest, ASlipIsAnErrorWithItsFileAndLine) {
  const struct {
    const char* from;
    const char* to;
    const char* error;
  } kCases[] = {
      {"picture=fish", "picture=cod", "fish.model:4: error: there is no picture fishing/cod.png"},
      {"bones=eye", "bones=ear", "fish.model:5: error: there is no bone ear"},
      {"#00ff00", "green", "fish.model:5: error: \"green\" is no colour"},
      {"grid=18x1", "grid=18", "fish.model:4: error: \"\" is no whole number"},
      {"30 turn=90", "31 turn=90", "fish.model:7: error: \"31\" is no whole number from 1 to 30"},
      {"scale=2", "size=2", "fish.model:8: error: there is no setting size"},
      {"fish.mesh", "cod.mesh", "objects.xml:3: error: there is no mesh cod.mesh"},
      {">1<", ">0<", "objects.xml:3: error: the cards of a model"},
      {"fish_swim", "fish_dive", "objects.xml:5: error: there is no clip fish_dive.anim"},
      {"glow mouth", "glow nose", "objects.xml:6: error: there is no joint nose"},
      {"star glow", "star gleam", "objects.xml:6: error: there is no template gleam"},
      {">eye<", ">ear<", "objects.xml:8: error: there is no bone ear"},
      {"Anim>swim", "Anim>dive", "objects.xml:9: error: there is no clip dive"},
      {"fish.png", "cod.png", "objects.xml:10: error: there is no picture cod.png"},
      {"Bb2", "H2", "song.tune:3: error: \"H2\" is no note"},
      {"A4 | -", "A4", "song.tune:1: error: bell and harp need the same number of steps"},
  };
  for (const auto& [from, to, error] : kCases) {
    EXPECT_THAT(Build(from, to), testing::HasSubstr(error));
  }
}

}  // namespace
}  // namespace quorli
