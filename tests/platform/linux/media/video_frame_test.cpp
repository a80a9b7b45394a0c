/*
 * Checks the picture that GrabVideoFrame takes from a film: its size, its colors and which way is
 * up. A film with red above blue is read once as it was made and once after its header asks for a
 * turn. Files without a picture have to give nothing.
 */
#include "platform/linux/media/video_frame.h"

#include <gtest/gtest.h>

#include "kit/base/files/file_system.h"
#include "kit/base/geometry.h"
#include "tests/platform/linux/test_media.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// Says in an MP4 file that its pictures are to be turned clockwise, as telephones do.
void TurnFilm(const std::string& path) {
  // The length is given because the first byte is already zero and would end the text.
  constexpr std::string_view kMatrix(
      "\0\0\0\0"
      "\0\1\0\0"
      "\0\0\0\0"
      "\xFF\xFF\0\0"
      "\0\0\0\0"
      "\0\0\0\0",
      24);
  std::string bytes = *ReadWholeFile(path);
  // The matrix lies 44 bytes after the start of the name in the short form of this header. The
  // bytes are replaced one for one, so the offsets elsewhere in the file stay right.
  bytes.replace(bytes.find("tkhd") + 44, kMatrix.size(), kMatrix);
  ASSERT_TRUE(SaveFileAtomically(path, bytes));
}

TEST(GrabVideoFrameTest, ShowsTheFirstPictureUpright) {
  const TemporaryFolder folder;
  const std::string path = folder / "film.mp4";
  // Red above blue. Rows of this width have gaps between them in GStreamer.
  ASSERT_TRUE(RunGStreamer(
      "videotestsrc num-buffers=5 pattern=solid-color foreground-color=0xffff0000 ! "
      "video/x-raw,width=322,height=100 ! videobox bottom=-60 fill=blue ! videoconvert ! "
      "avenc_mpeg4 bitrate=2000000 ! mp4mux ! filesink location=" +
      path));
  const auto expect_colors = [&](Size size, Point red, Point blue) {
    const std::optional<PixelBuffer> frame = GrabVideoFrame(path);
    ASSERT_TRUE(frame);
    ASSERT_EQ(frame->width, size.width);
    ASSERT_EQ(frame->height, size.height);
    const auto color_at = [&](Point point) {
      // The rows are stored from the bottom up, while the points count from the top: with a height
      // of 160, y = 10 is row 149.
      return frame->Row(frame->height - 1 - point.y) + point.x * frame->channels;
    };
    // Encoding changes the colors a little, so wide limits are compared and not exact values.
    EXPECT_GT(color_at(red)[0], 200);
    EXPECT_LT(color_at(red)[2], 50);
    EXPECT_GT(color_at(blue)[2], 200);
    EXPECT_LT(color_at(blue)[0], 50);
  };
  // The box adds 60 blue rows below the 100 red ones, which makes 160: y = 10 is red and y = 150
  // blue.
  expect_colors({322, 160}, {100, 10}, {100, 150});
  TurnFilm(path);
  // Turned clockwise, the top becomes the right side: (100, 10) moves to x = 160 - 1 - 10 = 149, y
  // = 100, and the blue point to x = 9.
  expect_colors({160, 322}, {150, 100}, {10, 100});
}

TEST(GrabVideoFrameTest, RefusesWhatHasNoPicture) {
  const TemporaryFolder folder;
  EXPECT_FALSE(GrabVideoFrame(folder / "missing.mp4"));
  EXPECT_FALSE(GrabVideoFrame(folder.Write("text.mp4", "This is no film at all.")));
  EXPECT_FALSE(GrabVideoFrame(folder.Write("sound.wav", MakeSound(60'000))));
}

}  // namespace
}  // namespace quorli
