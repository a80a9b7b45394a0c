// Makes a short silent film that pans down a square picture:
//   make_film PICTURE.png FILM.webm

#include <gst/app/gstappsrc.h>
#include <gst/gst.h>
#include <png.h>

#include <cstdint>
#include <iostream>
#include <string>
#include <vector>

#include "server/media/film.h"

namespace {

constexpr int kFramesPerSecond = 25;
// 6000 ms at 25 frames a second make 150 frames.
constexpr int kFrames = quorli::kFilmMilliseconds * kFramesPerSecond / 1000;

struct Picture {
  size_t width = 0;
  size_t height = 0;
  std::vector<uint8_t> rgba;  // empty when the file can't be read
};

Picture ReadPicture(const char* path) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_file(&image, path)) return {};
  // Must be set between the two calls: it makes libpng convert to 4 bytes a pixel, and
  // PNG_IMAGE_SIZE is computed from it.
  image.format = PNG_FORMAT_RGBA;
  Picture picture{image.width, image.height, std::vector<uint8_t>(PNG_IMAGE_SIZE(image))};
  return png_image_finish_read(&image, nullptr, picture.rgba.data(), 0, nullptr) ? picture
                                                                                 : Picture();
}

void PushFrames(const Picture& picture, size_t height, GstAppSrc* source) {
  const size_t row_size = picture.width * 4;
  for (int i = 0; i < kFrames; ++i) {
    // Dividing by kFrames - 1 lets the last frame reach the bottom: with a picture 1600 high and
    // frames of 900, `top` goes from 0 to 700 at i = 149.
    const size_t top = (picture.height - height) * i / (kFrames - 1);
    GstBuffer* frame = gst_buffer_new_memdup(&picture.rgba[top * row_size], height * row_size);
    // Computed from i rather than added up, so no rounding gathers; frames are 40 ms apart.
    GST_BUFFER_PTS(frame) = i * GST_SECOND / kFramesPerSecond;
    GST_BUFFER_DURATION(frame) = GST_SECOND / kFramesPerSecond;
    // Takes over the frame, which is why it isn't released here.
    gst_app_src_push_buffer(source, frame);
  }
  // Without the end of the stream, the wait in WriteFilm wouldn't finish.
  gst_app_src_end_of_stream(source);
}

bool WriteFilm(const Picture& picture, const char* path) {
  // A picture of 1600 by 1600 gives a 16:9 film of 1600 by 900.
  const size_t height = picture.height * 9 / 16;
  const std::string description =
      "appsrc name=source format=time caps=video/x-raw,format=RGBx,width=" +
      std::to_string(picture.width) + ",height=" + std::to_string(height) +
      ",framerate=" + std::to_string(kFramesPerSecond) +
      "/1 ! videoconvert ! vp8enc deadline=1 target-bitrate=600000 ! webmmux ! filesink name=file";
  GstElement* pipeline =
      gst_parse_launch_full(description.c_str(), nullptr, GST_PARSE_FLAG_FATAL_ERRORS, nullptr);
  if (!pipeline) return false;
  // Set as a property, since spaces or quotes of a path would be parsed as syntax within the
  // description.
  g_object_set(gst_bin_get_by_name(GST_BIN(pipeline), "file"), "location", path, nullptr);
  if (gst_element_set_state(pipeline, GST_STATE_PLAYING) == GST_STATE_CHANGE_FAILURE) return false;
  PushFrames(picture, height, GST_APP_SRC(gst_bin_get_by_name(GST_BIN(pipeline), "source")));
  // Pushing only queues the frames, so this waits, without a time limit, until they are written or
  // an element fails.
  const GstMessage* end =
      gst_bus_timed_pop_filtered(gst_element_get_bus(pipeline), GST_CLOCK_TIME_NONE,
                                 GstMessageType(GST_MESSAGE_EOS | GST_MESSAGE_ERROR));
  gst_element_set_state(pipeline, GST_STATE_NULL);  // closes the file
  return end->type == GST_MESSAGE_EOS;
}

}  // namespace

// GStreamer's objects live until the process ends.
int main(int argc, char** argv) {
  if (argc != 3) {
    std::cerr << "make_film PICTURE.png FILM.webm\n";
    return 2;
  }
  gst_init(nullptr, nullptr);
  const Picture picture = ReadPicture(argv[1]);
  if (!picture.rgba.empty() && WriteFilm(picture, argv[2])) return 0;
  std::cerr << argv[2] << ": can't be made\n";
  return 1;
}
