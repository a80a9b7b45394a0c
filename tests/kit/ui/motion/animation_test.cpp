/*
 * Drives animated pictures with a clock set by hand and judges them by the colour of drawn pixels.
 * The frames come either from a grid of cells in one bitmap or from an atlas described in JSON.
 * Time passes through After, which moves the clock on, draws one frame and reads a pixel, so every
 * call is a frame that the animation sees and the order of calls matters.
 */
#include "kit/ui/motion/animation.h"

#include "kit/ui/controls/picture.h"
#include "tests/kit/ui/control_fixture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// Four by two cells.
const std::vector<PackedColor> kCells = {kRed, kGreen, kBlue, kWhite, kWhite, kBlue, kGreen, kRed};

// So large that the neighbours' colours don't reach their middles.
std::vector<PackedColor> LargeCells() {
  // Each cell becomes a block of 10 by 10 pixels, in rows of 40. Pixel 415, for example, has x =
  // 415 % 40 / 10 = 1 and y = 415 / 400 = 1, so it takes kCells[5], which is blue.
  constexpr int kSize = 10;
  std::vector<PackedColor> pixels;
  for (int i = 0; i < 8 * kSize * kSize; ++i) {
    const int x = i % (4 * kSize) / kSize;
    const int y = i / (4 * kSize * kSize);
    pixels.push_back(kCells[y * 4 + x]);
  }
  return pixels;
}

class AnimationTest : public ControlTest {
 protected:
  // Reads the middle of the 10 by 10 picture, away from the edges where stretching mixes
  // neighbouring cells.
  PackedColor After(int milliseconds) {
    SetClockForTest(now_ += milliseconds);
    Frame();
    return PixelAt(5, 5);
  }

 private:
  int now_ = 0;
};

TEST_F(AnimationTest, PlaysCellsByTime) {
  Bitmap bitmap;
  Fill(bitmap, 40, LargeCells());
  // Three cells at 10 frames a second make a round of 300 ms, which is played twice.
  auto& picture = Add<KW_Picture>(ControlType::kPicture, "a", Rect::At(0, 0, 10, 10),
                                  {"Columns=4", "Rows=2", "FPS=10", "FrameCount=3", "Repeat=2"});
  int ends = 0;
  picture.on_finished = [&] { ++ends; };
  picture.glyph().bitmap = &bitmap;
  picture.glyph().stretch = true;
  EXPECT_EQ(After(500), kRed) << "It starts when it is first seen";
  EXPECT_EQ(After(90), kRed);
  EXPECT_EQ(After(20), kGreen);
  EXPECT_EQ(After(100), kBlue);
  // By now 310 ms have passed since the picture was first seen. The frame in which a round ends
  // still shows the last cell, and the next round starts to show in the frame after it.
  EXPECT_EQ(After(100), kBlue) << "The first round has ended";
  EXPECT_EQ(After(10), kRed);
  EXPECT_EQ(After(210), kBlue);
  EXPECT_EQ(ends, 0);
  After(5000);
  EXPECT_EQ(After(100), kBlue);
  EXPECT_GT(ends, 0);

  // Playing again starts from the first cell even after the last round has ended, and stopping
  // goes back to that cell.
  picture.Play();
  EXPECT_EQ(After(110), kGreen);
  picture.Stop();
  EXPECT_EQ(After(500), kRed);
}

TEST_F(AnimationTest, KeepsToThePicturesItHas) {
  Bitmap bitmap;
  Fill(bitmap, 40, LargeCells());
  auto& picture = Add<KW_Picture>(ControlType::kPicture, "a", Rect::At(0, 0, 10, 10),
                                  {"Columns=4", "Rows=2", "FPS=10"});
  picture.glyph().bitmap = &bitmap;
  picture.glyph().stretch = true;
  // There are just eight cells, whatever the count says. From 5 in steps of 2 come cells 5 and 7;
  // 9 would lie outside, and the blue of the start is shown again.
  Set("a", "FrameCount=100");
  Set("a", "StartPosition=5");
  Set("a", "Step=2");
  EXPECT_EQ(After(0), kBlue);
  EXPECT_EQ(After(110), kRed);
  EXPECT_EQ(After(100), kBlue);
  Set("a", "StartPosition=99");
  EXPECT_EQ(After(0), kRed);
  EXPECT_EQ(After(500), kRed);
}

TEST_F(AnimationTest, TakesItsFramesFromAnAtlas) {
  const TemporaryFolder folder;
  Bitmap bitmap;
  Fill(bitmap, 4, kCells);
  ASSERT_TRUE(bitmap.SaveToFile(folder / "atlas.png"));
  // The frames are ordered by name, so "a" comes before "b" although it is listed last, and of the
  // two named "b" the first one counts. That leaves two frames, although the project asks for
  // nine.
  folder.Write("atlas.json", R"({"frames":[
    {"filename":"b","frame":{"x":1,"y":0,"w":1,"h":1},"spriteSourceSize":{"x":2,"y":1}},
    {"filename":"b","frame":{"x":3,"y":0,"w":1,"h":1}},
    {"filename":"a","frame":{"x":0,"y":1,"w":2,"h":1}}],
    "meta":{"image":"atlas.png","size":{"w":4,"h":2}}})");
  const std::string path = folder.Write(
      "project",
      "<KWProject><Objects><Object><Name>a</Name><Type>18</Type><Property><Width>10</Width>"
      "<Height>10</Height><FPS>10</FPS><FrameCount>9</FrameCount><JsonFile>atlas.json</JsonFile>"
      "</Property></Object></Objects></KWProject>");
  ASSERT_TRUE(project_.Load(path));
  project_.AttachToDesktop();
  auto& animation = *project_.Find<KW_Animation>("a");

  const auto first = animation.GetFrameImage(0);
  // Pixels divided by the atlas size of 4 by 2: 0 / 4, 1 / 2, 2 / 4 and 1 / 2.
  EXPECT_EQ(first.image.uv, (KW_Image::UV{0, 0.5f, 0.5f, 0.5f}));
  const auto second = animation.GetFrameImage(1);
  EXPECT_EQ(second.image.uv, (KW_Image::UV{0.25f, 0, 0.25f, 0.5f}));
  EXPECT_EQ(second.offset, (Point{2, 1}));
  EXPECT_EQ(animation.GetFrameImage(2).image.uv, KW_Image().uv);

  After(0);
  EXPECT_EQ(PixelAt(0, 0), kWhite);
  EXPECT_EQ(PixelAt(1, 0), kBlue);
  After(110);
  EXPECT_EQ(PixelAt(0, 0), kBlack);
  // The offset of the second frame moves its single pixel to 2, 1 and leaves 0, 0 undrawn.
  EXPECT_EQ(PixelAt(2, 1), kGreen);

  // With an atlas that can't be loaded nothing is drawn, and the old frames are not kept.
  Set("a", "JsonFile=missing.json");
  After(0);
  EXPECT_EQ(PixelAt(2, 1), kBlack);
}

}  // namespace
}  // namespace quorli
