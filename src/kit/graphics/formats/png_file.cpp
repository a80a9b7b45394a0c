#include <png.h>

#include <csetjmp>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "kit/graphics/formats/image_formats.h"

namespace quorli {
namespace {

// The library reports errors by a jump. It lands in Guard, which turns it into an ImageError: what
// runs under the guard must own nothing.
class PngErrors {
 public:
  template <typename Calls>
  void Guard(Calls calls) {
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
  explicit PngReader(ImageBytes file) : rest_(file) {
    png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, &errors_, PngErrors::OnError,
                                  PngErrors::OnWarning);
    info_ = png_ ? png_create_info_struct(png_) : nullptr;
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
    ImageInfo info;
    info.size = CheckImageSize(png_get_image_width(png_, info_), png_get_image_height(png_, info_));
    info.has_alpha = (png_get_color_type(png_, info_) & PNG_COLOR_MASK_ALPHA) ||
                     png_get_valid(png_, info_, PNG_INFO_tRNS);
    info.type = ImageFileType::kPng;
    return info;
  }

  PixelBuffer ReadPixels() {
    const ImageInfo info = ReadInfo();
    PixelBuffer pixels(info.size.width, info.size.height, info.has_alpha ? 4 : 3);
    std::vector<png_bytep> rows(pixels.height);
    for (int y = 0; y < pixels.height; ++y) rows[y] = pixels.Row(pixels.height - 1 - y);
    errors_.Guard([this, &pixels, &rows] {
      png_set_expand(png_);
      png_set_scale_16(png_);
      png_set_gray_to_rgb(png_);
      png_set_interlace_handling(png_);
      png_read_update_info(png_, info_);
      if (png_get_rowbytes(png_, info_) != pixels.RowSize()) png_error(png_, "odd row size");
      png_read_image(png_, rows.data());
    });
    return pixels;
  }

 private:
  static void OnRead(png_structp png, png_bytep buffer, size_t size) {
    auto* reader = static_cast<PngReader*>(png_get_io_ptr(png));
    if (size > reader->rest_.size()) png_error(png, "it ends early");
    std::memcpy(buffer, reader->rest_.data(), size);
    reader->rest_ = reader->rest_.subspan(size);
  }

  ImageBytes rest_;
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
      rows[y] = const_cast<png_bytep>(pixels.Row(pixels.height - 1 - y));
    }
    errors_.Guard([this, &pixels, &rows] {
      png_set_write_fn(png_, this, OnWrite, nullptr);
      png_set_IHDR(png_, info_, pixels.width, pixels.height, 8,
                   pixels.HasAlpha() ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB,
                   PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
      png_write_info(png_, info_);
      png_write_image(png_, rows.data());
      png_write_end(png_, info_);
    });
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

PixelBuffer ReadPng(ImageBytes file) { return PngReader(file).ReadPixels(); }

std::string WritePng(const PixelBuffer& pixels) { return PngWriter().Write(pixels); }

}  // namespace quorli
