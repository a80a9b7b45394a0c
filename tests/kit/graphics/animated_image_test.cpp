/*
 * Tests the decoding of animated GIF and PNG files and their playing against a clock. Composed
 * frames are turned into letters and compared with the drawings in kFrames, and FrameAt sets the
 * test clock first, so that the result depends on no real time. Other tests use files that are
 * still, damaged, rewritten or absurdly long, and one plays eight animations in real time to
 * measure their cost.
 */
#include "kit/graphics/animated_image.h"

#include <gmock/gmock.h>

#include <ctime>
#include <set>
#include <thread>

#include "kit/base/clock.h"
#include "kit/base/files/file_system.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/formats/animation_decoder.h"
#include "tests/kit/graphics/drawing_fixture.h"
#include "tests/kit/graphics/test_picture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// A letter for each pixel: red, green, blue, yellow, white, or a dot where it is transparent.
std::string Letters(const PixelBuffer& pixels) {
  std::string drawing;
  // Rows are stored from the bottom up, so the last one is written first.
  for (int y = pixels.height - 1; y >= 0; --y) {
    for (int x = 0; x < pixels.width; ++x) {
      const uint8_t* p = pixels.Row(y) + x * 4;
      // Red counts 1, green 2 and blue 4, so red with green is 3, a Y. Opaque black and mixtures
      // without a letter become dots as well.
      drawing += p[3] == 0 ? '.' : ".RGYB..W"[(p[0] > 127) + 2 * (p[1] > 127) + 4 * (p[2] > 127)];
    }
    drawing += '\n';
  }
  return drawing;
}

constexpr const char* kFrames[] = {
    "RRRRRR\n"
    "RRRRRR\n"
    "RRRRRR\n"
    "RRRRRR\n",
    "RRRRRR\n"
    "RGGRRR\n"
    "RGGRRR\n"
    "RRRRRR\n",
    "RRRRRR\n"  // the green has been cleared
    "R..BBR\n"
    "R..BBR\n"
    "RRRRRR\n",
    "YRRRRR\n"  // what lay under the blue is back
    "R..RRR\n"
    "R..RRR\n"
    "RRRRRR\n",
};

TEST(AnimationDecoderTest, ComposesFrames) {
  for (const char* name : {"disposal.gif", "disposal.png", "hidden_picture.png"}) {
    SCOPED_TRACE(name);
    const std::string file = *ReadWholeFile(TestPicture(name));
    // Of these names only disposal.gif has a 'g' at index 9. The others have 'p' and 'c' there and
    // are opened as animated PNG.
    const auto decoder = (name[9] == 'g' ? OpenGif : OpenApng)(AsImageBytes(file));
    // Asks for one frame twice, starts over and jumps from 0 to 2, though a frame is built on
    // those before it.
    for (const int frame : {0, 1, 1, 2, 3, 0, 2}) {  // also backwards
      EXPECT_EQ(Letters(decoder->Compose(frame)), kFrames[frame]) << frame;
    }
  }
}

class AnimatedImageTest : public DrawingTest {
 protected:
  // Otherwise the clock would stand still in a later test that waits for real time to pass.
  ~AnimatedImageTest() override { ReleaseClockForTest(); }

  static std::string FrameAt(AnimatedImage& image, int milliseconds) {
    SetClockForTest(milliseconds);
    Bitmap* const frame = image.GetFrame(ClockSeconds());
    return frame && frame->LoadPixels() ? Letters(frame->pixels()) : "nothing";
  }
};

TEST_F(AnimatedImageTest, PlaysAgainAndAgainAndSkipsNothing) {
  const auto image = LoadAnimatedImage(TestPicture("disposal.gif"));
  ASSERT_TRUE(image);
  EXPECT_TRUE(image->IsMoving());
  // A round takes about a second. After the gap from 1010 to 9000 just the next frame comes, and
  // its time counts from 9000: it is still there at 9010 and gone at 9210.
  constexpr std::pair<int, int> kTimes[] = {{0, 0},    {50, 0},   {120, 1}, {290, 1},
                                            {310, 2},  {620, 3},  {990, 3}, {1010, 0},
                                            {9000, 1}, {9010, 1}, {9210, 2}};
  for (const auto& [time, frame] : kTimes) EXPECT_EQ(FrameAt(*image, time), kFrames[frame]) << time;
  EXPECT_EQ(image->finished_plays(), 1);
}

TEST_F(AnimatedImageTest, IsSharedAndBeginsAgainAfterARelease) {
  const std::string file = TestPicture("disposal.gif");
  const auto image = LoadAnimatedImage(file);
  EXPECT_EQ(LoadAnimatedImage(file), image);
  FrameAt(*image, 0);
  for (const auto release :
       {+[] { FlushAnimatedImageCache(); }, +[] { BitmapCache::Get().ReleaseTextures(); }}) {
    EXPECT_EQ(FrameAt(*image, 110), kFrames[1]);
    release();
    // The clock goes back to 0 as well, and the animation must count from here, or 110 would not
    // give the second frame in the next round.
    EXPECT_EQ(FrameAt(*image, 0), kFrames[0]);
  }
}

TEST_F(AnimatedImageTest, AStillPictureHasOneFrame) {
  for (const char* name : {"color.png", "plain.gif"}) {
    const auto image = LoadAnimatedImage(TestPicture(name));
    ASSERT_TRUE(image);
    EXPECT_FALSE(image->IsMoving());
    EXPECT_EQ(image->GetFrame(ClockSeconds())->size(), (Size{13, 11}));
  }
  EXPECT_FALSE(LoadAnimatedImage(TestPicture("color.jpg")));
  EXPECT_FALSE(LoadAnimatedImage(TestPicture("missing.gif")));
}

TEST_F(AnimatedImageTest, MoreFramesThanAnyoneWatchesAreAStillPicture) {
  using namespace std::string_literals;
  // Hides the array of drawings. A frame is 15 bytes, so these make 21,000,000.
  constexpr int kFrames = 1'400'000;  // in 20 MB
  const std::string frame = ",\0\0\0\0\1\0\1\0\0\2\2\x44\1\0"s;
  std::string gif = "GIF89a\1\0\1\0\x80\0\0\xFF\0\0\0\0\xFF"s;
  gif.reserve(gif.size() + kFrames * frame.size());
  for (int i = 0; i < kFrames; ++i) gif += frame;

  std::string png = *ReadWholeFile(TestPicture("disposal.png"));
  // A PNG chunk has its length in the 4 bytes before its type, hence the - 4. The 4 + 4 + 26 + 4
  // bytes copied below are length, type, data and checksum of a frame's header, repeated without
  // picture data.
  const size_t second = png.find("fcTL", png.find("IDAT")) - 4;
  std::string more;
  for (int i = 0; i < 100'000; ++i) more += png.substr(second, 4 + 4 + 26 + 4);
  png.insert(second, more);

  const TemporaryFolder folder;
  for (const std::string& path : {folder.Write("a.gif", gif), folder.Write("a.png", png)}) {
    const auto image = LoadAnimatedImage(path);
    ASSERT_TRUE(image) << path;
    EXPECT_FALSE(image->IsMoving()) << path;
    EXPECT_NE(FrameAt(*image, 0), "nothing") << path;
  }
}

// What each frame changes is small, but the picture that is composed is large.
std::string MakeCostlyGif() {
  using namespace std::string_literals;
  const std::string frame = "\x21\xF9\4\0\2\0\0\0"s + ",\0\0\0\0\1\0\1\0\0\2\2\x44\1\0"s;
  std::string gif = "GIF89a\0\x10\0\1\x80\0\0\xFF\0\0\0\0\xFF"s;
  for (int i = 0; i < 100; ++i) gif += frame;
  return gif;
}

TEST_F(AnimatedImageTest, ManyTogetherLeaveMostOfAProcessorFree) {
  const TemporaryFolder folder;
  std::vector<std::shared_ptr<AnimatedImage>> images;
  for (const char* name : {"1", "2", "3", "4", "5", "6", "7", "8"}) {
    images.push_back(LoadAnimatedImage(folder.Write(name, MakeCostlyGif())));
    ASSERT_TRUE(images.back());
  }
  const auto play = [&](int frames) {
    std::set<Bitmap*> shown;
    // Counts different bitmaps, so it goes on until the images together have shown that many. The
    // first call, for 16, is left out of the measurement.
    while (std::ssize(shown) < frames) {
      for (const auto& image : images) shown.insert(image->GetFrame(ClockSeconds()));
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  };
  play(16);
  const std::clock_t work = std::clock();
  const double start = ClockSeconds();
  play(32);
  // Processor time over elapsed time: 0.1 s of work in 1 s is 0.1. The sleeps in play hardly add
  // to the work.
  const double share = double(std::clock() - work) / CLOCKS_PER_SEC / (ClockSeconds() - start);
  EXPECT_LT(share, 0.25);  // of a processor
}

TEST_F(AnimatedImageTest, PlaysWhatADamagedFileStillHolds) {
  const TemporaryFolder folder;
  for (const char* name : {"disposal.gif", "disposal.png"}) {
    SCOPED_TRACE(name);
    const std::string whole = *ReadWholeFile(TestPicture(name));
    // Cut in the third frame.
    const size_t third = whole.rfind(name[9] == 'g' ? "\x21\xF9" : "fcTL");
    // rfind finds the last frame's header, the fourth, and 8 bytes before it the third frame isn't
    // complete yet.
    const auto image = LoadAnimatedImage(folder.Write(name, whole.substr(0, third - 8)));
    ASSERT_TRUE(image);
    EXPECT_EQ(FrameAt(*image, 0), kFrames[0]);
    EXPECT_EQ(FrameAt(*image, 150), kFrames[1]);
    EXPECT_NE(FrameAt(*image, 400), "nothing");
    EXPECT_FALSE(LoadAnimatedImage(folder.Write(std::string("cut_") + name, whole.substr(0, 30))));
  }
}

TEST_F(AnimatedImageTest, ShowsAFileThatWasWrittenAnew) {
  const TemporaryFolder folder;
  const std::string file = folder.Write("sticker.gif", *ReadWholeFile(TestPicture("disposal.gif")));
  const auto image = LoadAnimatedImage(file);
  ASSERT_EQ(FrameAt(*image, 0), kFrames[0]);
  folder.Write("sticker.gif", *ReadWholeFile(TestPicture("plain.gif")));
  BitmapCache::Get().OnFileChanged(file);
  // The image handed out earlier follows its file, and has no frame once the file can't be read.
  EXPECT_EQ(image->GetFrame(ClockSeconds())->size(), (Size{13, 11}));
  folder.Write("sticker.gif", "damaged");
  BitmapCache::Get().OnFileChanged(file);
  EXPECT_EQ(image->GetFrame(ClockSeconds()), nullptr);
}

}  // namespace
}  // namespace quorli
