#include "kit/graphics/animated_image.h"

#include <gmock/gmock.h>

#include "kit/base/files/file_system.h"
#include "kit/graphics/bitmap_cache.h"
#include "tests/kit/graphics/test_picture.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// A letter for each pixel: red, green, blue, yellow, white, or a dot where it is transparent.
std::string Draw(const PixelBuffer& pixels) {
  std::string drawing;
  for (int y = pixels.height - 1; y >= 0; --y) {
    for (int x = 0; x < pixels.width; ++x) {
      const uint8_t* p = pixels.Row(y) + x * 4;
      drawing += p[3] == 0 ? '.' : ".RGYB..W"[(p[0] > 127) + 2 * (p[1] > 127) + 4 * (p[2] > 127)];
    }
    drawing += '\n';
  }
  return drawing;
}

std::string FrameAt(AnimatedImage& image, float seconds) {
  Bitmap* frame = image.GetFrameAt(seconds);
  return frame && frame->LoadPixels() ? Draw(frame->pixels()) : "nothing";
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

TEST(AnimatedImageTest, ComposesItsFrames) {
  for (const char* file : {"disposal.gif", "disposal.png", "hidden_picture.png"}) {
    SCOPED_TRACE(file);
    const auto image = LoadAnimatedImage(TestPicture(file));
    ASSERT_TRUE(image);
    EXPECT_FLOAT_EQ(image->total_seconds(), 1.0f);
    // Also backwards, and past the end.
    constexpr std::pair<float, int> kTimes[] = {{0, 0},     {0.15f, 1}, {0.29f, 1}, {0.35f, 2},
                                                {0.65f, 3}, {5, 3},     {0.05f, 0}, {0.5f, 2}};
    for (const auto& [seconds, frame] : kTimes) {
      EXPECT_EQ(FrameAt(*image, seconds), kFrames[frame]) << seconds;
    }
  }
}

TEST(AnimatedImageTest, IsSharedAndComesBackAfterARelease) {
  const std::string file = TestPicture("disposal.gif");
  const auto image = LoadAnimatedImage(file);
  EXPECT_EQ(LoadAnimatedImage(file), image);
  FlushAnimatedImageCache();
  EXPECT_EQ(FrameAt(*image, 0.35f), kFrames[2]);
}

TEST(AnimatedImageTest, AStillPictureHasOneFrame) {
  const auto png = LoadAnimatedImage(TestPicture("color.png"));
  ASSERT_TRUE(png);
  EXPECT_FLOAT_EQ(png->total_seconds(), 0.1f);
  EXPECT_EQ(png->GetFrameAt(3)->size(), (Size{13, 11}));
  EXPECT_EQ(LoadAnimatedImage(TestPicture("plain.gif"))->total_seconds(), 0);
  EXPECT_FALSE(LoadAnimatedImage(TestPicture("color.jpg")));
  EXPECT_FALSE(LoadAnimatedImage(TestPicture("missing.gif")));
}

TEST(AnimatedImageTest, PlaysWhatADamagedFileStillHolds) {
  const TemporaryFolder folder;
  for (const char* name : {"disposal.gif", "disposal.png"}) {
    SCOPED_TRACE(name);
    const std::string whole = *ReadWholeFile(TestPicture(name));
    // Cut in the third frame.
    const size_t third = whole.rfind(name[9] == 'g' ? "\x21\xF9" : "fcTL");
    const auto image = LoadAnimatedImage(folder.Write(name, whole.substr(0, third - 8)));
    ASSERT_TRUE(image);
    EXPECT_EQ(FrameAt(*image, 0.15f), kFrames[1]);
    EXPECT_NE(FrameAt(*image, 9), "nothing");
    EXPECT_FALSE(LoadAnimatedImage(folder.Write(std::string("cut_") + name, whole.substr(0, 30))));
  }
}

TEST(AnimatedImageTest, ShowsAFileThatWasWrittenAnew) {
  const TemporaryFolder folder;
  const std::string file = folder.Write("sticker.gif", *ReadWholeFile(TestPicture("disposal.gif")));
  const auto image = LoadAnimatedImage(file);
  ASSERT_EQ(FrameAt(*image, 0), kFrames[0]);
  folder.Write("sticker.gif", *ReadWholeFile(TestPicture("plain.gif")));
  BitmapCache::Get().OnFileChanged(file);
  EXPECT_EQ(image->GetFrameAt(0)->size(), (Size{13, 11}));
  folder.Write("sticker.gif", "damaged");
  BitmapCache::Get().OnFileChanged(file);
  EXPECT_EQ(image->GetFrameAt(0), nullptr);
}

}  // namespace
}  // namespace quorli
