/*
 * Reads and writes PNG pictures through libpng, with the file in memory on either side. Reading
 * starts with the header and then goes one of two ways: the whole picture at its own size, or row
 * by row through a RowShrinker when less is needed; the result is turned upright last. PixelBuffer
 * rows run from the bottom up, so both directions count them backwards. libpng takes the file as a
 * stream, so the header must be read before the pixels, and each reader or writer serves once.
 */
#include <png.h>

#include <csetjmp>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "kit/graphics/formats/exif.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/formats/row_shrinker.h"

namespace quorli {
namespace {

// The library reports errors by a jump. It lands in Guard, which turns it into an ImageError: what
// runs under the guard must own nothing.
class PngErrors {
 public:
  template <typename Calls>
  void Guard(Calls calls) {
    // setjmp returns 0 at first and 1 after the jump, which skips destructors. The message is a
    // member, so it outlives the frames that were jumped over.
    if (setjmp(jump_)) throw ImageError(message_);
    calls();
  }

  static void OnError(png_structp png, png_const_charp message) {
    auto* errors = static_cast<PngErrors*>(png_get_error_ptr(png));
    std::snprintf(errors->message_, sizeof errors->message_, "%s", message);
    std::longjmp(errors->jump_, 1);
  }
  static void OnWarning(png_structp, png_const_charp) {}

 private:
  std::jmp_buf jump_;
  char message_[120] = {};
};

class PngReader {
 public:
  explicit PngReader(ImageBytes file) : file_(file), rest_(file) {
    png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, &errors_, PngErrors::OnError,
                                  PngErrors::OnWarning);
    info_ = png_ ? png_create_info_struct(png_) : nullptr;
    // The calls above report failure by a null. The destructor won't run when the constructor
    // throws, so what was made so far is freed here.
    if (!info_) {
      png_destroy_read_struct(&png_, nullptr, nullptr);
      throw ImageError("out of memory");
    }
  }
  ~PngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }
  PngReader(const PngReader&) = delete;
  PngReader& operator=(const PngReader&) = delete;

  ImageInfo ReadInfo() {
    errors_.Guard([this] {
      png_set_read_fn(png_, this, OnRead);
      png_read_info(png_, info_);
    });
    // Throws by itself, so it stays outside the guard.
    size_ = CheckImageSize(png_get_image_width(png_, info_), png_get_image_height(png_, info_));
    orientation_ = ReadOrientation();
    ImageInfo info;
    info.size = TurnSize(size_, orientation_);
    // A tRNS chunk gives transparency to pictures without an alpha channel, and AskForRgb expands
    // it to one.
    info.has_alpha = (png_get_color_type(png_, info_) & PNG_COLOR_MASK_ALPHA) ||
                     png_get_valid(png_, info_, PNG_INFO_tRNS);
    info.type = ImageFileType::kPng;
    return info;
  }

  PixelBuffer ReadPixels(Size needed) {
    const ImageInfo info = ReadInfo();
    const int channels = info.has_alpha ? 4 : 3;
    // `needed` is meant for the upright picture, so the shrunk size is turned back to compare it
    // with the stored one.
    const Size kept = TurnSize(ShrinkToNeeded(info.size, needed), orientation_);
    PixelBuffer pixels = kept == size_ ? ReadAll(channels) : ReadShrunk(kept, channels);
    MakeUpright(pixels, orientation_);
    return pixels;
  }

 private:
  // Under the guard.
  void AskForRgb(int channels) {
    // Palettes, greys, low depths and 16 bits all become 8-bit RGB, with alpha where the file has
    // any.
    png_set_expand(png_);
    png_set_scale_16(png_);
    png_set_gray_to_rgb(png_);
    png_read_update_info(png_, info_);
    const size_t row_size = static_cast<size_t>(size_.width) * channels;
    // The buffers were sized from `channels`: 100 pixels with alpha must give 400 bytes, or libpng
    // could write past the end of a row.
    if (png_get_rowbytes(png_, info_) != row_size) png_error(png_, "odd row size");
  }

  PixelBuffer ReadAll(int channels) {
    PixelBuffer pixels(size_.width, size_.height, channels);
    std::vector<png_bytep> rows(pixels.height);
    for (int y = 0; y < pixels.height; ++y) rows[y] = pixels.Row(pixels.height - 1 - y);
    errors_.Guard([&] {
      // Asks libpng to merge the passes; it has to come before AskForRgb, which fixes the row
      // layout.
      png_set_interlace_handling(png_);
      AskForRgb(channels);
      png_read_image(png_, rows.data());
    });
    return pixels;
  }

  // A few kilobytes can hold a picture of 256 MB, so no more than a row of it is kept at a time. An
  // interlaced file holds seven sparse pictures, one after the other.
  PixelBuffer ReadShrunk(Size kept, int channels) {
    RowShrinker shrinker(size_, kept, channels);
    std::vector<uint8_t> row(static_cast<size_t>(size_.width) * channels);
    const auto read_rows = [&](Point first, Point step) {
      // libpng leaves out passes without columns, so reading here would take a row of the next
      // one. At a width of 4 the second pass, which starts at column 4, is such a pass.
      if (first.x >= size_.width) return;
      for (int y = first.y; y < size_.height; y += step.y) {
        // Interlace handling isn't switched on here, so a row holds just the pixels of its pass,
        // packed together.
        png_read_row(png_, row.data(), nullptr);
        shrinker.AddRow(row.data(), y, first.x, step.x);
      }
    };
    errors_.Guard([&] {
      AskForRgb(channels);
      if (png_get_interlace_type(png_, info_) == PNG_INTERLACE_NONE)
        return read_rows({0, 0}, {1, 1});
      for (int pass = 0; pass < PNG_INTERLACE_ADAM7_PASSES; ++pass) {
        read_rows({PNG_PASS_START_COL(pass), PNG_PASS_START_ROW(pass)},
                  {PNG_PASS_COL_OFFSET(pass), PNG_PASS_ROW_OFFSET(pass)});
      }
    });
    return shrinker.GetPixels();
  }

  // The frames of an animation are placed as they are stored, so it isn't turned.
  int ReadOrientation() const {
    png_uint_32 size = 0;
    png_bytep exif = nullptr;
    if (!png_get_eXIf_1(png_, info_, &size, &exif)) return 0;
    // The bytes consumed so far reach to the first IDAT chunk, and acTL has to stand before it, so
    // this must run before pixels are read.
    const std::string_view header(reinterpret_cast<const char*>(file_.data()),
                                  file_.size() - rest_.size());
    return header.find("acTL") == header.npos ? ParseExifOrientation({exif, size}) : 0;
  }

  static void OnRead(png_structp png, png_bytep buffer, size_t size) {
    auto* reader = static_cast<PngReader*>(png_get_io_ptr(png));
    // png_error doesn't return, so the copy can't run past the end of the file.
    if (size > reader->rest_.size()) png_error(png, "it ends early");
    std::memcpy(buffer, reader->rest_.data(), size);
    reader->rest_ = reader->rest_.subspan(size);
  }

  const ImageBytes file_;
  ImageBytes rest_;
  Size size_;  // as it is stored
  int orientation_ = 0;
  PngErrors errors_;
  png_structp png_ = nullptr;
  png_infop info_ = nullptr;
};

class PngWriter {
 public:
  PngWriter() {
    png_ = png_create_write_struct(PNG_LIBPNG_VER_STRING, &errors_, PngErrors::OnError,
                                   PngErrors::OnWarning);
    info_ = png_ ? png_create_info_struct(png_) : nullptr;
    if (!info_) {
      png_destroy_write_struct(&png_, nullptr);
      throw ImageError("out of memory");
    }
  }
  ~PngWriter() { png_destroy_write_struct(&png_, &info_); }
  PngWriter(const PngWriter&) = delete;
  PngWriter& operator=(const PngWriter&) = delete;

  std::string Write(const PixelBuffer& pixels) {
    std::vector<png_bytep> rows(pixels.height);
    for (int y = 0; y < pixels.height; ++y) {
      // libpng wants rows without const but only reads them here.
      rows[y] = const_cast<png_bytep>(pixels.Row(pixels.height - 1 - y));
    }
    errors_.Guard([this, &pixels, &rows] {
      png_set_write_fn(png_, this, OnWrite, nullptr);
      png_set_IHDR(png_, info_, pixels.width, pixels.height, 8,
                   pixels.HasAlpha()      ? PNG_COLOR_TYPE_RGB_ALPHA
                   : pixels.channels == 1 ? PNG_COLOR_TYPE_GRAY
                                          : PNG_COLOR_TYPE_RGB,
                   PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
      png_write_info(png_, info_);
      png_write_image(png_, rows.data());
      png_write_end(png_, info_);
    });
    // Moves the file out, so a writer can be used once.
    return std::move(file_);
  }

 private:
  static void OnWrite(png_structp png, png_bytep bytes, size_t size) {
    auto* writer = static_cast<PngWriter*>(png_get_io_ptr(png));
    writer->file_.append(reinterpret_cast<const char*>(bytes), size);
  }

  std::string file_;
  PngErrors errors_;
  png_structp png_ = nullptr;
  png_infop info_ = nullptr;
};

}  // namespace

ImageInfo ReadPngInfo(ImageBytes file) { return PngReader(file).ReadInfo(); }

PixelBuffer ReadPng(ImageBytes file, Size needed) { return PngReader(file).ReadPixels(needed); }

std::string WritePng(const PixelBuffer& pixels) { return PngWriter().Write(pixels); }

}  // namespace quorli
