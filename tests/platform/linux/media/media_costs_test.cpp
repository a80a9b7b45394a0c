/*
 * Holds MediaPipeline to limits on memory with films that are small as files but costly to decode.
 * GStreamer makes the films, and some are then patched to claim far larger pictures. The peak
 * memory of the process is reset before a pipeline is created and read after it is gone, so the
 * work of its decoders is counted. The last test makes sure that common formats still give a
 * picture under these limits.
 */
#include "platform/linux/media/media_costs.h"

#include <gtest/gtest.h>

#include <fstream>

#include "kit/base/files/file_system.h"
#include "platform/linux/media/media_pipeline.h"
#include "platform/linux/media/video_frame.h"
#include "tests/platform/linux/test_media.h"
#include "tests/support/event_recorder.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

// Overwrites as many bytes as the new text has, not as many as were searched for. So three bytes
// can mark the place for seven new ones, and the file keeps its length, without which the sizes
// and offsets stored in it would no longer fit. Only the first match changes.
void Replace(std::string& bytes, std::string_view from, std::string_view to) {
  const size_t at = bytes.find(from);
  ASSERT_NE(at, bytes.npos);
  bytes.replace(at, to.size(), to);
}

// The most memory that this process has had since the function ran, in megabytes.
std::function<int()> WatchMemory() {
  // On Linux, writing 5 here sets the recorded peak back to the present use. Without it, a peak
  // from an earlier case would hide the growth in a later one.
  std::ofstream("/proc/self/clear_refs") << 5;
  return [] {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
      // The kernel gives this figure in kilobytes: 204800 becomes 200.
      if (line.starts_with("VmHWM:")) return std::stoi(line.substr(6)) / 1024;
    }
    return 0;
  };
}

// A film of a few kilobytes whose pictures would take gigabytes.
TEST(MediaCostsTest, RefusesAFilmWithHugePicturesAlsoWhenItLies) {
  const TemporaryFolder folder;
  EventRecorder recorder;
  const std::string path = folder / "film.webm";
  const auto make_film = [&](const std::string& format) {
    EXPECT_TRUE(RunGStreamer("videotestsrc num-buffers=3 ! video/x-raw,width=320,height=320 ! " +
                             format + " ! filesink location=" + path));
    return *ReadWholeFile(path);
  };
  std::string film = make_film("vp8enc ! webmmux");
  // What the pictures say, and then the film.
  Replace(film, "\x9D\x01\x2A", "\x9D\x01\x2A\x80\x3E\x80\x3E");
  // Copied between the two steps: here the pictures claim to be huge while the container still
  // gives the old size, so a check of the container alone would let it through.
  const std::string lying_film = film;
  // 0x0140 is the 320 that the film was made with, and 0x3E80 is 16000.
  Replace(film, "\xB0\x82\x01\x40", "\xB0\x82\x3E\x80");
  Replace(film, "\xBA\x82\x01\x40", "\xBA\x82\x3E\x80");
  using namespace std::string_literals;
  std::string theora_film = make_film("theoraenc ! matroskamux");
  // Theora counts its size in blocks of 16 pixels: 0x14 is 20, for 320, and 0x3E8 is 1000, for
  // 16000. The s suffix keeps the zero bytes, which would otherwise end the text.
  Replace(theora_film, "\x80theora\3\2\1\0\x14\0\x14"s, "\x80theora\3\2\1\3\xE8\3\xE8"s);
  for (const std::string& content : {film, lying_film, theora_film}) {
    ASSERT_TRUE(SaveFileAtomically(path, content));
    // Begun anew for each film and after the film was written, so that making it isn't counted.
    const auto measure = WatchMemory();
    const int before = measure();
    auto pipeline =
        MediaPipeline::Create(path, {.video_sink = gst_element_factory_make("fakesink", nullptr)});
    bool has_failed = false;
    pipeline->on_failure = [&] { has_failed = true; };
    pipeline->SetPlaying(true);
    EXPECT_TRUE(recorder.WaitUntil([&] { return has_failed; }));
    pipeline.reset();  // waits for its decoder
    EXPECT_LT(measure() - before, 200);
  }
}

// A film of a few megabytes may have a hundred, and each takes as much memory as the first.
TEST(MediaCostsTest, DecodesOnlyAFewTracks) {
  const TemporaryFolder folder;
  EventRecorder recorder;
  const std::string path = folder / "film.mkv";
  std::string film = "matroskamux name=film ! filesink location=" + path;
  // The muxer is named film, and each branch ends in "film.", which adds it as one more track to
  // the same file.
  for (int i = 0; i < 20; ++i) {
    film +=
        " videotestsrc num-buffers=3 ! video/x-raw,width=1280,height=1280 ! vp8enc deadline=1 ! "
        "film.";
  }
  ASSERT_TRUE(RunGStreamer(film));
  const auto measure = WatchMemory();
  const int before = measure();
  auto pipeline =
      MediaPipeline::Create(path, {.video_sink = gst_element_factory_make("fakesink", nullptr)});
  bool has_ended = false;
  // Either outcome will do, since only the memory matters here.
  pipeline->on_end = pipeline->on_failure = [&] { has_ended = true; };
  pipeline->SetPlaying(true);
  EXPECT_TRUE(recorder.WaitUntil([&] { return has_ended; }));
  // Destroyed before measuring, so that nothing is still decoding when the peak is read.
  pipeline.reset();
  EXPECT_LT(measure() - before, 150);
}

// What limits films leaves a decoder for each kind that people send.
TEST(MediaCostsTest, OrdinaryFilmsHaveAPicture) {
  const TemporaryFolder folder;
  // Without an extension, so the kind of film has to be found from its content. Each round
  // overwrites the last file.
  const std::string path = folder / "film";
  for (const std::string format :
       {"openh264enc ! h264parse ! mp4mux", "openh264enc ! h264parse ! mpegtsmux",
        "x265enc ! h265parse ! qtmux", "vp8enc ! webmmux", "vp9enc ! webmmux",
        "av1enc cpu-used=8 ! av1parse ! webmmux", "avenc_mpeg4 ! avimux", "jpegenc ! qtmux",
        "theoraenc ! oggmux", "theoraenc ! matroskamux"}) {
    ASSERT_TRUE(RunGStreamer(
        "videotestsrc num-buffers=5 ! video/x-raw,width=176,height=144,framerate=25/1 ! "
        "videoconvert ! " +
        format + " ! filesink location=" + path));
    EXPECT_TRUE(GrabVideoFrame(path)) << format;
  }
}

}  // namespace
}  // namespace quorli
