/*
 * Reads and writes JPEG pictures through the JPEG library, whose errors come out as an ImageError.
 * A reader parses the header as it is made, so size and orientation are known before any pixel is
 * decoded; it then decodes row by row into a PixelBuffer, whose rows run from the bottom up, and
 * turns the result upright. A writer walks the rows the same way into memory that the library
 * allocates. Each reader or writer serves a single call.
 */
#include <cstdio>
// The library's header needs the two above.
#include <jpeglib.h>

#include <csetjmp>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "kit/graphics/formats/exif.h"
#include "kit/graphics/formats/image_formats.h"

namespace quorli {
namespace {

// As in png_file.cpp: the library's errors jump into Guard, and nothing that runs under it may own
// anything.
class JpegErrors {
 public:
  template <typename Calls>
  void Guard(Calls calls) {
    // setjmp returns 0 at first and 1 after the jump, which skips destructors. The message lies in
    // the object, so it outlives the frames that were jumped over.
    if (setjmp(state_.jump)) throw ImageError(state_.message);
    calls();
  }

  jpeg_error_mgr* Install() {
    jpeg_std_error(&state_.manager);
    state_.manager.error_exit = OnError;
    state_.manager.emit_message = [](j_common_ptr, int) {};
    return &state_.manager;
  }

  [[noreturn]] static void Fail(j_common_ptr jpeg, const char* message) {
    auto* state = reinterpret_cast<State*>(jpeg->err);
    std::snprintf(state->message, sizeof state->message, "%s", message);
    std::longjmp(state->jump, 1);
  }

 private:
  struct State {
    jpeg_error_mgr manager;  // first: the library's pointer to it is one to the whole
    std::jmp_buf jump;
    char message[JMSG_LENGTH_MAX];
  };

  // The library expects error_exit not to return, so the formatted text goes to Fail, which jumps.
  static void OnError(j_common_ptr jpeg) {
    char message[JMSG_LENGTH_MAX];
    jpeg->err->format_message(jpeg, message);
    Fail(jpeg, message);
  }

  State state_ = {};
};

// Printing colours, which most programs store inverted.
void ConvertCmykRow(const uint8_t* cmyk, bool inverted, int width, uint8_t* rgb) {
  for (int x = 0; x < width; ++x, cmyk += 4, rgb += 3) {
    // Inverted samples already hold the light that is left: 200 with a black of 128 gives 200 *
    // 128 / 255 = 100. Otherwise 55 and 127 give the same.
    const int black = inverted ? cmyk[3] : 255 - cmyk[3];
    for (int c = 0; c < 3; ++c) {
      rgb[c] = static_cast<uint8_t>((inverted ? cmyk[c] : 255 - cmyk[c]) * black / 255);
    }
  }
}

class JpegReader {
 public:
  explicit JpegReader(ImageBytes file) {
    jpeg_.err = errors_.Install();
    errors_.Guard([this] { jpeg_create_decompress(&jpeg_); });
    try {
      errors_.Guard([this, file] {
        jpeg_mem_src(&jpeg_, file.data(), file.size());
        // Without this, and before the header is read, the library would drop the APP1 segments
        // that ReadOrientation searches.
        jpeg_save_markers(&jpeg_, JPEG_APP0 + 1, 0xFFFF);
        jpeg_read_header(&jpeg_, TRUE);
      });
      // This throws by itself, so it stays outside Guard. The catch destroys the decoder, as a
      // destructor doesn't run for an object whose constructor throws.
      CheckImageSize(jpeg_.image_width, jpeg_.image_height);
    } catch (...) {
      jpeg_destroy_decompress(&jpeg_);
      throw;
    }
    orientation_ = ReadOrientation();
  }
  ~JpegReader() { jpeg_destroy_decompress(&jpeg_); }
  JpegReader(const JpegReader&) = delete;
  JpegReader& operator=(const JpegReader&) = delete;

  ImageInfo info() const {
    const Size size{static_cast<int>(jpeg_.image_width), static_cast<int>(jpeg_.image_height)};
    return {TurnSize(size, orientation_), false, ImageFileType::kJpeg};
  }

  PixelBuffer ReadPixels(Size needed) {
    const bool printing_colors =
        jpeg_.jpeg_color_space == JCS_CMYK || jpeg_.jpeg_color_space == JCS_YCCK;
    // The library converts YCCK to CMYK but neither of them to RGB, so ConvertCmykRow does the
    // rest. Colours and scale must be set after the header is read and before decoding starts.
    jpeg_.out_color_space = printing_colors ? JCS_CMYK : JCS_RGB;
    ChooseScale(needed);
    jpeg_.progress = &progress_;
    // The library calls this while it works under Guard, so Fail can jump out of it.
    progress_.progress_monitor = [](j_common_ptr jpeg) {
      const auto& picture = *reinterpret_cast<j_decompress_ptr>(jpeg);
      const int64_t pixels = int64_t{picture.image_width} * picture.image_height;
      if (HasTooManyScans(pixels, picture.input_scan_number)) {
        JpegErrors::Fail(jpeg, "it has too many passes");
      }
    };
    errors_.Guard([this] { jpeg_start_decompress(&jpeg_); });

    PixelBuffer pixels(jpeg_.output_width, jpeg_.output_height, 3);
    std::vector<uint8_t> cmyk_row(printing_colors ? pixels.width * 4 : 0);
    errors_.Guard([&] {
      while (jpeg_.output_scanline < jpeg_.output_height) {
        // Scanline 0 is the top, so with a height of 100 it lands in row 99.
        uint8_t* const row = pixels.Row(pixels.height - 1 - jpeg_.output_scanline);
        JSAMPROW target = printing_colors ? cmyk_row.data() : row;
        jpeg_read_scanlines(&jpeg_, &target, 1);
        if (printing_colors) ConvertCmykRow(target, jpeg_.saw_Adobe_marker, pixels.width, row);
      }
    });
    MakeUpright(pixels, orientation_);
    return pixels;
  }

 private:
  int ReadOrientation() const {
    constexpr std::string_view kExif("Exif\0\0", 6);
    for (jpeg_saved_marker_ptr marker = jpeg_.marker_list; marker; marker = marker->next) {
      const ImageBytes data(marker->data, marker->data_length);
      if (data.size() > kExif.size() && !std::memcmp(data.data(), kExif.data(), kExif.size())) {
        return ParseExifOrientation(data.subspan(kExif.size()));
      }
    }
    return 0;
  }

  // The library can decode at eighths of the size, which saves most of the work.
  void ChooseScale(Size needed) {
    if (needed.width < 1 || needed.height < 1) return;
    needed = TurnSize(needed, orientation_);
    jpeg_.scale_denom = 8;
    // Takes the smallest scale that still covers `needed`: 4000x3000 for 1000x700 gives 500x375 at
    // 1/8, too small, then 1000x750 at 2/8. When none fits, the loop ends at 8/8, the full size.
    for (jpeg_.scale_num = 1; jpeg_.scale_num < 8; ++jpeg_.scale_num) {
      const uint64_t eighths = jpeg_.scale_num;
      if (jpeg_.image_width * eighths / 8 >= static_cast<uint64_t>(needed.width) &&
          jpeg_.image_height * eighths / 8 >= static_cast<uint64_t>(needed.height)) {
        break;
      }
    }
  }

  JpegErrors errors_;
  jpeg_decompress_struct jpeg_ = {};
  jpeg_progress_mgr progress_ = {};
  int orientation_ = 0;
};

class JpegWriter {
 public:
  JpegWriter() {
    jpeg_.err = errors_.Install();
    errors_.Guard([this] { jpeg_create_compress(&jpeg_); });
  }
  ~JpegWriter() {
    jpeg_destroy_compress(&jpeg_);
    // jpeg_mem_dest leaves a malloc'ed buffer to its caller, so free releases it; it is null until
    // Write.
    std::free(buffer_);
  }
  JpegWriter(const JpegWriter&) = delete;
  JpegWriter& operator=(const JpegWriter&) = delete;

  std::string Write(const PixelBuffer& pixels, int quality) {
    errors_.Guard([&] {
      jpeg_mem_dest(&jpeg_, &buffer_, &size_);
      jpeg_.image_width = pixels.width;
      jpeg_.image_height = pixels.height;
      jpeg_.input_components = pixels.channels;
      // The fourth byte is skipped, so transparency is lost and the colours are written as they
      // stand.
      jpeg_.in_color_space = pixels.HasAlpha() ? JCS_EXT_RGBX : JCS_RGB;
      // The defaults depend on in_color_space and set a quality of their own, so the order of
      // these calls matters.
      jpeg_set_defaults(&jpeg_);
      jpeg_set_quality(&jpeg_, quality, TRUE);
      jpeg_start_compress(&jpeg_, TRUE);
      while (jpeg_.next_scanline < jpeg_.image_height) {
        auto* row = const_cast<uint8_t*>(pixels.Row(pixels.height - 1 - jpeg_.next_scanline));
        jpeg_write_scanlines(&jpeg_, &row, 1);
      }
      jpeg_finish_compress(&jpeg_);
    });
    return {reinterpret_cast<const char*>(buffer_), size_};
  }

 private:
  JpegErrors errors_;
  jpeg_compress_struct jpeg_ = {};
  unsigned char* buffer_ = nullptr;
  unsigned long size_ = 0;
};

}  // namespace

ImageInfo ReadJpegInfo(ImageBytes file) { return JpegReader(file).info(); }

PixelBuffer ReadJpeg(ImageBytes file, Size needed) { return JpegReader(file).ReadPixels(needed); }

std::string WriteJpeg(const PixelBuffer& pixels, int quality) {
  return JpegWriter().Write(pixels, quality);
}

}  // namespace quorli
