/*
 * Gets the first picture of a film as RGB pixels. A short-lived pipeline is paused, which makes it
 * decode just far enough to have a picture, and CopyPixels copies that into a buffer. The caller
 * is blocked meanwhile, and every failure ends as an empty result with a line in the log.
 */
#include "platform/linux/media/video_frame.h"

#include <gst/app/gstappsink.h>
#include <gst/video/video.h>

#include <cstring>

#include "kit/base/debug_log.h"
#include "kit/graphics/image_file.h"
#include "platform/linux/media/media_costs.h"
#include "platform/linux/media/media_pipeline.h"
#include "platform/linux/media/media_sources.h"

namespace quorli {
namespace {

constexpr char kPipeline[] =
    "uridecodebin name=source ! videoconvert ! videoflip video-direction=auto ! videoscale ! "
    "appsink name=sink sync=false max-buffers=1 caps=video/x-raw,format=RGB,pixel-aspect-ratio=1/1";
constexpr GstClockTime kTimeLimit = 5 * GST_SECOND;

struct SampleUnref {
  void operator()(GstSample* sample) const { gst_sample_unref(sample); }
};
using SamplePtr = std::unique_ptr<GstSample, SampleUnref>;

SamplePtr PullFirstSample(const std::string& path) {
  if (!StartGStreamer()) return nullptr;
  const GstPtr<GstElement> pipeline(gst_parse_launch(kPipeline, nullptr));
  const GstPtr<GstElement> source(gst_bin_get_by_name(GST_BIN(pipeline.get()), "source"));
  const GstPtr<GstElement> sink(gst_bin_get_by_name(GST_BIN(pipeline.get()), "sink"));
  LimitMediaCosts(pipeline.get());
  SetMediaSource(source.get(), path);

  SamplePtr sample;
  gst_element_set_state(pipeline.get(), GST_STATE_PAUSED);
  // Waits for the change to finish, for at most five seconds. An error, a timeout or a live
  // source, which has no picture while paused, gives another result and so no sample.
  if (gst_element_get_state(pipeline.get(), nullptr, nullptr, kTimeLimit) ==
      GST_STATE_CHANGE_SUCCESS) {
    sample.reset(gst_app_sink_try_pull_preroll(GST_APP_SINK(sink.get()), kTimeLimit));
  }
  // An element must be back in this state before its last reference goes. The sample has its own
  // reference and stays valid.
  gst_element_set_state(pipeline.get(), GST_STATE_NULL);
  return sample;
}

std::optional<PixelBuffer> CopyPixels(GstSample& sample) {
  GstVideoInfo info;
  GstVideoFrame frame;
  if (!gst_video_info_from_caps(&info, gst_sample_get_caps(&sample))) return std::nullopt;
  // Multiplied in 64 bits, since 100,000 by 100,000 would overflow an int.
  if (int64_t{info.width} * info.height > kMaxImagePixels) return std::nullopt;
  if (!gst_video_frame_map(&frame, &info, gst_sample_get_buffer(&sample), GST_MAP_READ)) {
    return std::nullopt;
  }
  PixelBuffer pixels(info.width, info.height, 3);
  const auto* top = static_cast<const uint8_t*>(GST_VIDEO_FRAME_PLANE_DATA(&frame, 0));
  for (int y = 0; y < info.height; ++y) {
    // The lines are turned over: of 480, the top one goes to Row(479). They are copied singly
    // because GStreamer may pad them: 5 RGB pixels are 15 bytes, but the stride is 16.
    std::memcpy(pixels.Row(info.height - 1 - y), top + y * GST_VIDEO_FRAME_PLANE_STRIDE(&frame, 0),
                pixels.RowSize());
  }
  gst_video_frame_unmap(&frame);
  return pixels;
}

}  // namespace

std::optional<PixelBuffer> GrabVideoFrame(const std::string& path) {
  const SamplePtr sample = PullFirstSample(path);
  std::optional<PixelBuffer> pixels = sample ? CopyPixels(*sample) : std::nullopt;
  if (!pixels) DebugLog("%s has no picture to show", path.c_str());
  return pixels;
}

}  // namespace quorli
