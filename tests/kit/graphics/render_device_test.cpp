/*
 * Checks the drawing calls of device_ by the pixels they leave in the window. Some tests hand a
 * lambda to Show and compare the result with a picture of twelve columns by six rows, one letter
 * for each pixel. Others call Draw, whose result tells whether a frame was sent, and read single
 * pixels with PixelAt. Settings such as colour, zoom, clip and transform stay on device_ from one
 * call to the next, so their order inside a lambda matters. The later tests deal with frames sent
 * in part, textures filled by a thread and a lost context.
 */
#include "kit/graphics/render_device.h"

#include <GLES2/gl2.h>

#include <cstdlib>
#include <thread>

#include "tests/kit/graphics/drawing_fixture.h"

namespace quorli {
namespace {

using RenderDeviceTest = DrawingTest;

TEST_F(RenderDeviceTest, ShapesCoverTheirPixelsAndNoOthers) {
  EXPECT_EQ(Show([&] {
              device_.SetColor(kRed);
              device_.FillRect(1, 1, 3, 2);
              device_.SetColor(kGreen);
              // The outline runs along both limits, so a size of 3 covers four pixels: columns 5
              // to 8 and rows 1 to 4. The wide white line below later hides its bottom row.
              device_.DrawRect(5, 1, 3, 3);
              device_.SetColor(kBlue);
              // Both ends of a line are painted and the direction doesn't matter: rows 4 up to 1
              // give four pixels.
              device_.DrawLine(10, 4, 10, 1);
              device_.DrawLine(0, 5, 3, 5);
              device_.SetLineWidth(2);
              device_.SetColor(kWhite);
              // At width 2 the line takes row 4 and the row below it, but grows no longer: still
              // columns 5 to 8.
              device_.DrawLine(5, 4, 8, 4);
              device_.SetLineWidth(1);
            }),
            R"(
............
.rrr.gggg.b.
.rrr.g..g.b.
.....g..g.b.
.....wwww.b.
bbbb.wwww...)");
}

TEST_F(RenderDeviceTest, SlantedEdgesFadeAndKeepTheInsideFull) {
  Draw([&] {
    device_.SetColor(kWhite);
    const Vertex triangle[] = {{0, 0}, {6, 6}, {0, 6}};
    device_.FillPolygon(triangle);
  });
  EXPECT_EQ(PixelAt(0, 3), kWhite);
  EXPECT_EQ(PixelAt(3, 5), kWhite);
  EXPECT_EQ(PixelAt(5, 1), kBlack);
  // Red is the lowest byte of a packed colour. The corners (0, 0) and (6, 6) put the edge through
  // the centre of pixel (3, 3), so white over black covers half of it, about 128.
  const int edge = PixelAt(3, 3) & 0xFF;
  EXPECT_NEAR(edge, 128, 24) << "the edge runs through the middle of this pixel";
}

TEST_F(RenderDeviceTest, ClipCutsEverythingInsideTheViewport) {
  // Limits are left, top, right, bottom, so this viewport is 10 wide and 5 high. Drawing and clip
  // coordinates both count from its corner.
  device_.SetViewport({2, 1, 12, 6});
  const auto texture = MakeTexture(4, 1, {kRed, kGreen, kBlue, kWhite});
  EXPECT_EQ(Show([&] {
              const Rect clip{1, 0, 3, 99};
              device_.SetClipRect(&clip);
              // The clip comes back trimmed to the viewport: its bottom of 99 becomes 5.
              EXPECT_EQ(device_.GetClipRect(), (Rect{1, 0, 3, 5}));
              device_.SetColor(kWhite);
              // The four texels fall on window columns 2 to 5. The clip leaves viewport columns 1
              // and 2, which are window columns 3 and 4, so only green and blue remain.
              device_.DrawTexture(*texture, nullptr, {0, 0, 4, 1});
              device_.FillRect(-9, 2, 99, 1);
              device_.SetClipRect(nullptr);
              // Without a clip the viewport still cuts: the bar fills window columns 2 to 11 of
              // row 5 and nothing to the left.
              device_.FillRect(-9, 4, 99, 1);
            }),
            R"(
............
...gb.......
............
...ww.......
............
..wwwwwwwwww)");
}

TEST_F(RenderDeviceTest, AZoomKeepsEdgesSharpAndThinLinesThere) {
  const auto texture = MakeTexture(2, 1, {kRed, kGreen});
  device_.SetZoom(0.5f);
  EXPECT_EQ(Show([&] {
              // The clip is zoomed as well: 8 becomes 4, so the tall bar below ends after row 3.
              const Rect clip{0, 0, 99, 8};
              device_.SetClipRect(&clip);
              device_.SetColor(kWhite);
              device_.FillRect(2, 0, 4, 4);
              // Zoomed, this bar reaches from 4.5 to 5, half a pixel wide. It must still show as
              // one full column, neither faded nor dropped.
              device_.FillRect(9, 0, 1, 99);
              device_.DrawTexture(*texture, nullptr, {12, 2, 16, 4});
              device_.SetColor(kBlue);
              // The frame shrinks to columns 8 to 10 and rows 1 to 3, while its lines stay one
              // pixel thick.
              device_.DrawRect(16, 2, 4, 4);
            }),
            R"(
.ww..w......
.ww..wrgbbb.
.....w..b.b.
.....w..bbb.
............
............)");
  device_.SetZoom(1);
}

TEST_F(RenderDeviceTest, TexturesAreCutTurnedAndMirrored) {
  const auto texture = MakeTexture(3, 2,
                                   {kRed, kGreen, kBlue,  //
                                    kWhite, kWhite, kWhite});
  EXPECT_EQ(Show([&] {
              device_.SetColor(kWhite);
              device_.DrawTexture(*texture, nullptr, {0, 0, 3, 2});
              // The part is given in texels: columns 1 and 2 of the upper row, which are green and
              // blue.
              const Rect part{1, 0, 3, 1};
              device_.DrawTexture(*texture, &part, {4, 0, 6, 1});
              // A horizontal scale of -1 mirrors about the given centre. With 8.5, the middle of 7
              // to 10, the picture stays in its place and only the order of its columns turns
              // round.
              device_.SetTransform({-1, 1, 0, {8.5f, 1}});
              device_.DrawTexture(*texture, nullptr, {7, 0, 10, 2});
              // A quarter counter-clockwise: the right end comes up.
              device_.SetTransform({1, 1, 90, {2, 4}});
              // Turned about (2, 4), the 3 by 2 picture becomes 2 by 3, in columns 1 and 2 and
              // rows 3 to 5. Its upper row becomes the left column, with blue on top.
              device_.DrawTexture(*texture, nullptr, {0, 3, 3, 5});
              device_.SetTransform({});
            }),
            R"(
rgb.gb.bgr..
www....www..
............
.bw.........
.gw.........
.rw.........)");
}

TEST_F(RenderDeviceTest, BlendsAsTheTextureSays) {
  // Packed colours hold alpha in the top byte, then blue, green and red. This is red with alpha
  // 128 of 255.
  const PackedColor half_red = 0x800000FF;
  const struct {
    const char* what;
    BlendMode mode;
    PackedColor pixel;
    PackedColor color;
    int red;
    int green;
  } kCases[] = {
      {"opaque hides what lies below", BlendMode::kOpaque, half_red, 0x40FFFFFF, 255, 0},
      {"alpha of the picture", BlendMode::kAlpha, half_red, kWhite, 128, 100},
      {"alpha of the colour too", BlendMode::kAlpha, half_red, 0x80FFFFFF, 64, 150},
      {"light is added", BlendMode::kAdditive, half_red, kWhite, 128, 200},
      {"tinted", BlendMode::kAlpha, kWhite, 0xFF002040, 64, 32},
  };
  // The ground has green 200. Alpha 128 leaves 200 * 127 / 255, about 100; a colour with alpha 128
  // as well halves the cover to 64, which leaves 150. Opaque mode ignores both alphas, and adding
  // leaves the 200 whole.
  for (const auto& test : kCases) {
    const auto texture = MakeTexture(1, 1, {test.pixel});
    texture->blend_mode = test.mode;
    Draw([&] {
      device_.SetColor(0xFF00C800);
      device_.FillRect(0, 0, 12, 6);
      device_.SetColor(test.color);
      device_.DrawTexture(*texture, nullptr, {0, 0, 12, 6});
    });
    const PackedColor pixel = PixelAt(5, 3);
    EXPECT_NEAR(pixel & 0xFF, test.red, 2) << test.what;
    EXPECT_NEAR(pixel >> 8 & 0xFF, test.green, 2) << test.what;
  }
}

TEST_F(RenderDeviceTest, ScaledPicturesShowNoHiddenColors) {
  // Black hides in the transparent half; on white it must not darken the edge.
  const auto texture = MakeTexture(2, 1, {kWhite, 0x00000000});
  texture->blend_mode = BlendMode::kAlpha;
  EXPECT_EQ(Show([&] {
              device_.SetColor(kWhite);
              device_.FillRect(0, 0, 12, 3);
              // Halfway between the texels, mixing colour and alpha apart would give grey at half
              // cover, about three quarters of white on this ground. Colours weighted by their
              // alpha before mixing give full white.
              device_.DrawTexture(*texture, nullptr, {0, 0, 12, 3});
            }),
            R"(
wwwwwwwwwwww
wwwwwwwwwwww
wwwwwwwwwwww
............
............
............)");
}

TEST_F(RenderDeviceTest, SmallCopiesAverageTheWholePicture) {
  // Every fourth column is white: picking single pixels would show black or white.
  std::vector<PackedColor> stripes(64 * 64, kBlack);
  // The width of 64 is a multiple of 4, so the white texels line up in columns.
  for (size_t i = 0; i < stripes.size(); i += 4) stripes[i] = kWhite;
  const auto texture = MakeTexture(64, 64, stripes);
  Draw([&] {
    device_.SetColor(kWhite);
    device_.DrawTexture(*texture, nullptr, {0, 0, 6, 6});
  });
  // Each pixel stands for more than ten texels across. A quarter of them are white, and 255 / 4 is
  // about 64.
  EXPECT_NEAR(PixelAt(3, 3) & 0xFF, 64, 8);
}

TEST_F(RenderDeviceTest, MaskCutsThePictureAndTurnsAlone) {
  const auto texture = MakeTexture(3, 3,
                                   {kRed, kRed, kRed,  //
                                    kGreen, kGreen, kGreen, kBlue, kBlue, kBlue});
  // The mask leaves out three texels round the upper left corner.
  const auto corner = MakeTexture(3, 3, {0, 0, kWhite, 0, kWhite, kWhite, kWhite, kWhite, kWhite});
  EXPECT_EQ(Show([&] {
              device_.SetColor(kWhite);
              int x = 0;
              // The empty corner moves from upper left to lower left, lower right and upper right,
              // counter-clockwise as the degrees grow. The red, green and blue rows stay level
              // because the angle turns the mask and not the picture.
              for (const float degrees : {0, 90, 180, -90}) {
                device_.DrawTextureMasked(*texture, nullptr, *corner, nullptr, degrees,
                                          {x, 0, x + 3, 3});
                x += 3;
              }
            }),
            R"(
..rrrrrrrr..
.gg.gggg.gg.
bbb..bb..bbb
............
............
............)");
}

TEST_F(RenderDeviceTest, FreeVerticesTakeTheirOwnPlacesAndColors) {
  const auto texture = MakeTexture(1, 2, {kRed, kGreen});
  EXPECT_EQ(Show([&] {
              device_.SetTransform({1, 1, 45, {}});  // not for these
              const ColoredVertex strip[] = {
                  {{0, 0}, kBlue}, {{0, 2}, kBlue}, {{4, 0}, kBlue}, {{4, 2}, kBlue}};
              device_.DrawColoredVertices(strip, Primitive::kTriangleStrip);
              device_.SetColor(kWhite);
              // The second pair of each vertex is its place in the texture. It ends at 0.2, inside
              // the upper half that holds red, so the whole fan is red.
              const TexturedVertex fan[] = {
                  {{6, 0}, {0, 0}}, {{6, 4}, {0, 0.2f}}, {{9, 4}, {0, 0.2f}}, {{9, 0}, {0, 0}}};
              device_.DrawVertices(texture.get(), fan, Primitive::kTriangleFan);
              // Without a texture the current white is used. Taken as separate triangles, the
              // first three vertices give the lower left half, and the fourth starts none.
              device_.DrawVertices(nullptr, fan, Primitive::kTriangles);
              device_.SetTransform({});
            }),
            R"(
bbbb..rrr...
bbbb..wrr...
......wwr...
......www...
............
............)");
}

TEST_F(RenderDeviceTest, SendsOnlyFramesThatDiffer) {
  const auto texture = MakeTexture(1, 1, {kRed});
  PixelBuffer green(1, 1, 3);
  green.bytes = {0, 255, 0};
  int x = 0;
  // The lambda reads x by reference, so changing x below moves the picture in the next frame.
  const auto draw = [&] {
    device_.SetColor(kWhite);
    device_.DrawTexture(*texture, nullptr, {x, 0, 12, 6});
  };
  EXPECT_TRUE(Draw(draw));
  EXPECT_FALSE(Draw(draw));
  EXPECT_EQ(PixelAt(5, 3), kRed);

  // The drawing call stays the same and only the texels differ, so comparing calls alone would
  // wrongly skip this frame.
  texture->Upload(green);
  EXPECT_TRUE(Draw(draw)) << "other pixels in the texture";
  EXPECT_EQ(PixelAt(5, 3), kGreen);
  EXPECT_FALSE(Draw(draw));

  x = 1;
  EXPECT_TRUE(Draw(draw)) << "another place";
  device_.Invalidate();
  EXPECT_TRUE(Draw(draw)) << "the window was exposed";
  // Flush within a frame stands for drawing by others. That frame must be sent, and so must the
  // next one, though its own calls match an earlier frame; only the one after that may be skipped.
  EXPECT_TRUE(Draw([&] {
    device_.Flush();
    draw();
  })) << "the 3D engine drew";
  EXPECT_TRUE(Draw(draw)) << "it doesn't draw any more";
  EXPECT_FALSE(Draw(draw));
}

// Sets up a larger window with overlapping random items between two waves, so that a frame sent in
// part can be compared with the same frame sent whole.
class ChangedPartsTest : public DrawingTest {
 protected:
  ChangedPartsTest() : DrawingTest(300, 200) {
    device_.SetShapeFont(std::make_unique<BlockFont>());
  }

  struct Item {
    Rect place;
    PackedColor color;
    int kind;
  };
  static Item RandomItem() {
    const int left = std::rand() % 280, top = std::rand() % 180;
    // One item in four is large, so changes often lie over or under others. From a left of up to
    // 279, a width of 150 also reaches past the window's right side.
    const int side = std::rand() % 4 ? 20 : 150;
    const auto color = static_cast<PackedColor>(std::rand());
    return {Rect::At(left, top, side, side / 2), color, std::rand() % 4};
  }
  void DrawItems() {
    for (const auto& [place, color, kind] : items_) {
      device_.SetColor(color);
      device_.SetTextColors(color, kBlack);
      // The fractions give slanted edges that don't end on whole pixels, so their faded rims
      // belong to the changed part too.
      const Vertex corners[] = {{static_cast<float>(place.left), static_cast<float>(place.top)},
                                {static_cast<float>(place.right), place.top + 5.5f},
                                {place.left + 3.3f, static_cast<float>(place.bottom)}};
      if (kind == 0) device_.FillRect(place.left, place.top, place.width(), place.height());
      if (kind == 1) device_.FillPolygon(corners);
      if (kind == 2) device_.DrawTexture(*texture_, nullptr, place);
      if (kind == 3) device_.DrawText(std::to_string(color % 50), place.left, place.top);
    }
  }

  // With so many vertices that the device keeps them while they stay the same.
  void DrawWave(int phase) {
    // A strip of 1600 vertices, from x = -20 to 379.5, crosses the whole window and passes it on
    // both sides.
    std::vector<ColoredVertex> wave;
    for (int x = 0; x < 800; ++x) {
      const float top = static_cast<float>((x + phase) % 50);
      wave.push_back({{x * 0.5f - 20, top}, 0x80FF40FF});
      wave.push_back({{x * 0.5f - 20, top + 60}, 0x8040FFFF});
    }
    device_.DrawColoredVertices(wave, Primitive::kTriangleStrip);
  }

  std::unique_ptr<Texture2D> texture_ = MakeTexture(2, 2, {kRed, kGreen, kBlue, 0x80FFFFFF});
  std::vector<Item> items_;
};

TEST_F(ChangedPartsTest, GiveThePictureOfAWholeFrame) {
  // A fixed seed repeats the same frames in each run, so a failure at a given frame can be found
  // again.
  std::srand(1);
  device_.SetFont("", 12, 0);
  for (int i = 0; i < 30; ++i) items_.push_back(RandomItem());
  for (int frame = 0; frame < 100; ++frame) {
    Item& changed = items_[std::rand() % items_.size()];
    if (frame % 3 == 0) {
      std::swap(changed, items_.front());  // only the order
    } else {
      changed = RandomItem();
    }
    const auto draw = [&] {
      // Whole division keeps this wave unchanged for four frames and the last one for nine, so
      // both kept and replaced vertices occur, in varying combinations.
      DrawWave(frame / 4);
      DrawItems();
      DrawWave(frame / 9);
    };
    Draw(draw);
    const PixelBuffer pixels = window_.ReadPixels();
    // Invalidate makes the second Draw send everything. Its picture is the measure for the first,
    // and the ground on which the next frame's changes are painted.
    device_.Invalidate();
    Draw(draw);
    ASSERT_EQ(pixels.bytes, window_.ReadPixels().bytes) << "frame " << frame;
  }
}

TEST_F(ChangedPartsTest, AreAllThatIsSent) {
  int x = 10;
  const auto draw = [&] {
    device_.SetColor(kRed);
    device_.FillRect(0, 0, 300, 200);
    device_.SetColor(kGreen);
    device_.FillRect(x, 10, 5, 5);
  };
  Draw(draw);
  // This paints the window blue behind the device's back, so whatever the next frame doesn't send
  // stays blue.
  glClearColor(0, 0, 1, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  x = 20;
  Draw(draw);
  EXPECT_EQ(PixelAt(22, 12), kGreen);
  // The square's old place has to be sent too, or it would not turn red again.
  EXPECT_EQ(PixelAt(12, 12), kRed);
  EXPECT_EQ(PixelAt(280, 190), kBlue) << "what was there before";
}

TEST_F(RenderDeviceTest, TextureMayGoOrChangeBeforeTheFrameIsSent) {
  auto texture = MakeTexture(1, 1, {kRed});
  PixelBuffer white(1, 1, 3);
  white.bytes = {255, 255, 255};
  Draw([&] {
    device_.SetColor(kWhite);
    device_.DrawTexture(*texture, nullptr, {0, 0, 4, 6});
    // The first copy is already drawn but not yet sent. It must keep the red texels, while the
    // second copy takes the white ones.
    texture->Upload(white);
    device_.DrawTexture(*texture, nullptr, {4, 0, 8, 6});
    // The texture goes before Draw sends the frame, so the recorded drawing must not depend on the
    // object.
    texture = nullptr;
  });
  EXPECT_EQ(PixelAt(1, 1), kRed);
  EXPECT_EQ(PixelAt(5, 1), kWhite);
}

TEST_F(RenderDeviceTest, WorkerFillsTexture) {
  auto texture = device_.CreateTexture();
  // The capture creates the shared context on the main thread while the lambda is built. The
  // worker only makes it current, since a context is current for one thread at a time.
  std::thread worker([&, make_current = window_.CreateSharedContext()] {
    ASSERT_TRUE(make_current());
    PixelBuffer blue(300, 200, 3);
    for (size_t i = 2; i < blue.bytes.size(); i += 3) blue.bytes[i] = 255;
    EXPECT_TRUE(texture->Upload(blue));
  });
  // Joining first makes sure that the upload is over before the size is read and the texture
  // drawn.
  worker.join();
  EXPECT_EQ(texture->size(), (Size{300, 200}));
  Draw([&] {
    device_.SetColor(kWhite);
    EXPECT_TRUE(device_.DrawTexture(*texture, nullptr, {0, 0, 12, 6}));
  });
  EXPECT_EQ(PixelAt(5, 3), kBlue);
}

TEST_F(RenderDeviceTest, LostContextEmptiesTexturesUntilTheyAreFilledAgain) {
  const auto texture = MakeTexture(1, 1, {kRed});
  // Releasing empties the textures that still exist but leaves the objects usable: drawing one
  // reports false until Upload fills it in the new context.
  device_.ReleaseResources();
  EXPECT_EQ(texture->size(), Size{});
  EXPECT_FALSE(Draw([] {})) << "nothing can be sent";

  window_.ReplaceContext();
  ASSERT_TRUE(device_.CreateResources());
  EXPECT_FALSE(device_.DrawTexture(*texture, nullptr, {0, 0, 12, 6}));
  PixelBuffer green(1, 1, 3);
  green.bytes = {0, 255, 0};
  EXPECT_TRUE(texture->Upload(green));
  EXPECT_TRUE(Draw([&] {
    device_.SetColor(kWhite);
    device_.DrawTexture(*texture, nullptr, {0, 0, 12, 6});
  }));
  EXPECT_EQ(PixelAt(5, 3), kGreen);
}

}  // namespace
}  // namespace quorli
