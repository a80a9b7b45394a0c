// Makes a short silent film that pans down a square picture:
//   make_film PICTURE.png FILM.webm
// Or makes the slides in a folder into a lesson, as one film and as the segments of a live stream:
//   make_film FOLDER

#include <fcntl.h>
#include <gst/app/gstappsrc.h>
#include <gst/gst.h>
#include <png.h>
#include <unistd.h>

#include <cstdint>
#include <functional>
#include <iostream>
#include <string>
#include <vector>

#include "server/build_tools/film.h"

namespace {

constexpr int kFramesPerSecond = 25;
// 6000 milliseconds at 25 frames a second make 150 frames.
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
  // Whatever the file holds, libpng converts it to four bytes a pixel, which is what Encode counts
  // on.
  image.format = PNG_FORMAT_RGBA;
  Picture picture{image.width, image.height, std::vector<uint8_t>(PNG_IMAGE_SIZE(image))};
  return png_image_finish_read(&image, nullptr, picture.rgba.data(), 0, nullptr) ? picture
                                                                                 : Picture();
}

// Returns the first pixel of a frame.
using FrameSource = std::function<const uint8_t*(int frame)>;

struct Film {
  size_t width;
  size_t height;
  int frames;
  FrameSource get_frame;
};

// `encoder` is the rest of the pipeline; its element "file" writes to the path.
bool Encode(const Film& film, const std::string& encoder, const std::string& path) {
  // The fourth byte of RGBx is ignored, so RGBA pixels fit without conversion and their
  // transparency is lost.
  const std::string description =
      "appsrc name=source format=time caps=video/x-raw,format=RGBx,width=" +
      std::to_string(film.width) + ",height=" + std::to_string(film.height) +
      ",framerate=" + std::to_string(kFramesPerSecond) + "/1 ! videoconvert ! " + encoder;
  GstElement* pipeline =
      gst_parse_launch_full(description.c_str(), nullptr, GST_PARSE_FLAG_FATAL_ERRORS, nullptr);
  if (!pipeline) return false;
  // Set as a property and not in the description, so the path needs no quoting for the pipeline's
  // parser.
  g_object_set(gst_bin_get_by_name(GST_BIN(pipeline), "file"), "location", path.c_str(), nullptr);
  if (gst_element_set_state(pipeline, GST_STATE_PLAYING) == GST_STATE_CHANGE_FAILURE) return false;

  GstAppSrc* source = GST_APP_SRC(gst_bin_get_by_name(GST_BIN(pipeline), "source"));
  const size_t size = film.width * film.height * 4;
  for (int i = 0; i < film.frames; ++i) {
    // The buffer only points to the pixels and doesn't copy them. They have to stay unchanged
    // until the pipeline has ended, which is why this function waits for that before it returns.
    GstBuffer* frame = gst_buffer_new_wrapped_full(GST_MEMORY_FLAG_READONLY,
                                                   const_cast<uint8_t*>(film.get_frame(i)), size, 0,
                                                   size, nullptr, nullptr);
    // Multiplied before it is divided, so rounding doesn't add up. Frame 3 starts at 120
    // milliseconds.
    GST_BUFFER_PTS(frame) = i * GST_SECOND / kFramesPerSecond;
    GST_BUFFER_DURATION(frame) = GST_SECOND / kFramesPerSecond;
    gst_app_src_push_buffer(source, frame);
  }
  gst_app_src_end_of_stream(source);
  // Frames are encoded in other threads, so the film is complete only when the end of the stream
  // has come through. An error ends the wait too.
  const GstMessage* end =
      gst_bus_timed_pop_filtered(gst_element_get_bus(pipeline), GST_CLOCK_TIME_NONE,
                                 GstMessageType(GST_MESSAGE_EOS | GST_MESSAGE_ERROR));
  gst_element_set_state(pipeline, GST_STATE_NULL);  // closes the file
  return end->type == GST_MESSAGE_EOS;
}

bool WritePan(const char* picture_path, const char* path) {
  const Picture picture = ReadPicture(picture_path);
  // For a square picture this gives a film of 16:9, such as 1600 by 900.
  const size_t height = picture.height * 9 / 16;
  const auto get_frame = [&](int frame) {
    // The division yields a whole row before it is multiplied by the row's bytes, so each frame
    // starts at the left edge. With 1600 rows and a height of 900, frame 1 starts at row 4 and
    // frame 149 at row 700, whose last row is the picture's last.
    return &picture.rgba[(picture.height - height) * frame / (kFrames - 1) * picture.width * 4];
  };
  return !picture.rgba.empty() &&
         Encode({picture.width, height, kFrames, get_frame},
                "vp8enc deadline=1 target-bitrate=600000 ! webmmux ! filesink name=file", path);
}

// The H.264 encoder prints an error when it is flushed, although the film is whole. Real failures
// are known by the pipeline's result.
class QuietErrors {
 public:
  QuietErrors() {
    const int nowhere = open("/dev/null", O_WRONLY);
    dup2(nowhere, STDERR_FILENO);
    close(nowhere);
  }
  ~QuietErrors() {
    dup2(saved_, STDERR_FILENO);
    close(saved_);
  }

 private:
  // Initialized before the constructor's body runs, so it still refers to the real error output.
  const int saved_ = dup(STDERR_FILENO);
};

bool WriteLesson(const std::string& folder) {
  constexpr int kSlideFrames = quorli::kSlideSeconds * kFramesPerSecond;
  std::vector<Picture> slides;
  for (int i = 1; i <= quorli::kLessonSlides; ++i) {
    slides.push_back(ReadPicture((folder + "/slide" + std::to_string(i) + ".png").c_str()));
    // Encode reads as many bytes from each slide as the first one has, so a slide of another size
    // would be read beyond its end.
    if (slides.back().rgba.empty() || slides.back().rgba.size() != slides[0].rgba.size()) {
      return false;
    }
  }
  // Each slide stands for 50 frames: 0 to 49 show the first, 50 to 99 the second, and 250 to 299
  // the sixth.
  const Film film{slides[0].width, slides[0].height, quorli::kLessonSlides * kSlideFrames,
                  [&](int frame) { return slides[frame / kSlideFrames].rgba.data(); }};
  // A key frame every 50 frames falls on each change of slide. A segment can only be cut at a key
  // frame, so this is what makes one slide one segment.
  const std::string video =
      "openh264enc bitrate=1500000 qp-max=22 scene-change-detection=false gop-size=" +
      std::to_string(kSlideFrames) + " ! h264parse ! ";
  // Lasts until the function returns, so main can print its own error again.
  const QuietErrors quiet;
  // The segments are only made when the single film has succeeded.
  return Encode(film, video + "mp4mux faststart=true ! filesink name=file",
                folder + "/lesson.mp4") &&
         Encode(film,
                video + "hlssink2 name=file playlist-location=\"" + folder + "/segments.m3u8\" " +
                    "max-files=0 target-duration=" + std::to_string(quorli::kSlideSeconds),
                folder + "/segment%d.ts");
}

}  // namespace

// GStreamer's objects live until the process ends.
int main(int argc, char** argv) {
  if (argc != 2 && argc != 3) {
    std::cerr << "make_film PICTURE.png FILM.webm\nmake_film FOLDER\n";
    return 2;
  }
  gst_init(nullptr, nullptr);
  if (argc == 2 ? WriteLesson(argv[1]) : WritePan(argv[1], argv[2])) return 0;
  // The last argument is the film's path or the lesson's folder.
  std::cerr << argv[argc - 1] << ": can't be made\n";
  return 1;
}
