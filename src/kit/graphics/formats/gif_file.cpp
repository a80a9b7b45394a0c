#include <algorithm>
#include <array>
#include <cstring>
#include <utility>
#include <vector>

#include "kit/graphics/formats/animation_decoder.h"
#include "kit/graphics/formats/image_byte_reader.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/formats/row_shrinker.h"
#include "kit/graphics/pixel_operations.h"

namespace quorli {
namespace {

constexpr int kMaxCodeBits = 12;
constexpr int kMaxCodes = 1 << kMaxCodeBits;

// Colours with alpha; what a table doesn't define is transparent.
using Palette = std::array<std::array<uint8_t, 4>, 256>;

// Hands out the palette indexes of each row as they are decoded from LZW codes. They end early when
// the codes do, or when one makes no sense.
template <typename TakeRow>
void DecodeLzw(ImageBytes codes, int root_bits, Size size, const TakeRow& take_row) {
  const int clear_code = 1 << root_bits;
  const int end_code = clear_code + 1;

  // Each code stands for the string of another one and a last pixel.
  struct Code {
    uint16_t prefix;
    uint16_t length;
    uint8_t first;
    uint8_t last;
  };
  std::array<Code, kMaxCodes> table;
  for (int i = 0; i < clear_code; ++i) {
    table[i] = {0, 1, static_cast<uint8_t>(i), static_cast<uint8_t>(i)};
  }

  const size_t row_size = size.width;
  std::vector<uint8_t> pixels(row_size + kMaxCodes);  // what is left of a row, and a string
  size_t written = 0;
  int code_count = end_code + 1;
  int code_bits = root_bits + 1;
  int previous = -1;
  uint32_t buffer = 0;
  int buffered_bits = 0;
  size_t position = 0;
  for (int rows_left = size.height; rows_left > 0;) {
    while (buffered_bits < code_bits && position < codes.size()) {
      buffer |= static_cast<uint32_t>(codes[position++]) << buffered_bits;
      buffered_bits += 8;
    }
    if (buffered_bits < code_bits) break;
    const int code = static_cast<int>(buffer & ((1u << code_bits) - 1));
    buffer >>= code_bits;
    buffered_bits -= code_bits;

    if (code == clear_code) {
      code_count = end_code + 1;
      code_bits = root_bits + 1;
      previous = -1;
      continue;
    }
    if (code == end_code) break;
    // The newest code may be used while it is being made: it then ends with its own first pixel.
    const bool is_next = code == code_count && code_count < kMaxCodes && previous >= 0;
    if (code >= code_count && !is_next) break;
    if (previous >= 0 && code_count < kMaxCodes) {
      const Code& prefix = table[previous];
      const uint8_t last = table[is_next ? previous : code].first;
      table[code_count++] = {static_cast<uint16_t>(previous),
                             static_cast<uint16_t>(prefix.length + 1), prefix.first, last};
      if (code_count == 1 << code_bits && code_bits < kMaxCodeBits) ++code_bits;
    }
    previous = code;

    const size_t length = table[code].length;
    for (size_t at = written + length, walk = code; at > written; walk = table[walk].prefix) {
      pixels[--at] = table[walk].last;
    }
    written += length;

    size_t taken = 0;
    for (; written - taken >= row_size && rows_left > 0; taken += row_size, --rows_left) {
      take_row(ImageBytes(&pixels[taken], row_size));
    }
    if (rows_left == 0) return;
    if (taken > 0) std::memmove(pixels.data(), &pixels[taken], written -= taken);
  }
  if (written > 0) take_row(ImageBytes(pixels.data(), written));
}

// The picture rows in the order in which they are stored.
class RowOrder {
 public:
  RowOrder(int height, bool interlaced)
      : height_(height), pass_(interlaced ? kInterlaced : &kStraight) {}

  // To be called once for each row.
  int Next() {
    while (row_ >= height_) row_ = (++pass_)->start;
    return std::exchange(row_, row_ + pass_->step);
  }

 private:
  struct Pass {
    int start;
    int step;
  };
  static constexpr Pass kStraight = {0, 1};
  static constexpr Pass kInterlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};

  const int height_;
  const Pass* pass_;
  int row_ = 0;
};

// A length byte and that many bytes, until the length is 0 or the file ends.
std::vector<uint8_t> ReadSubBlocks(ImageByteReader& reader) {
  std::vector<uint8_t> data;
  while (reader.remaining() > 0) {
    const size_t size = reader.U8();
    if (size == 0) break;
    const ImageBytes block = reader.Take(std::min(size, reader.remaining()));
    data.insert(data.end(), block.begin(), block.end());
  }
  return data;
}

void SkipSubBlocks(ImageByteReader& reader) {
  while (const size_t size = reader.U8()) reader.Skip(size);
}

class GifDecoder : public AnimationDecoder {
 public:
  // Finds the frames; their pixels are decoded when they are needed.
  explicit GifDecoder(ImageBytes file) : file_(file) {
    ImageByteReader reader(file);
    reader.Skip(6);  // "GIF87a" or "GIF89a"
    int width = reader.U16();
    int height = reader.U16();
    const uint8_t flags = reader.U8();
    reader.Skip(2);  // background colour and pixel aspect, which nobody heeds
    if (flags & 0x80) {
      global_palette_ = ReadPalette(reader, flags);
    } else {
      global_palette_[0] = {0, 0, 0, 255};
      global_palette_[1] = {255, 255, 255, 255};
    }
    try {
      while (!HasTooManyFrames() && ReadBlock(reader)) {
      }
    } catch (const ImageError&) {
      // What came before a damage still plays.
    }
    if (frames_.empty()) throw ImageError("it holds no picture");
    if (HasTooManyFrames()) KeepFirstFrame();
    if (frames_.size() > 1) {
      for (Frame& frame : frames_) frame.seconds = FrameSeconds(frame.seconds);
    }
    // Some programs store a screen that is too small, or none.
    width = std::max(width, frames_[0].area.right);
    height = std::max(height, frames_[0].area.bottom);
    size_ = CheckImageSize(width, height);
    // Later ones may stick out a little, but none is worth decoding that lies far outside.
    frames_.erase(std::find_if(frames_.begin(), frames_.end(),
                               [&](const Frame& frame) {
                                 return frame.area.right > 2 * width ||
                                        frame.area.bottom > 2 * height;
                               }),
                  frames_.end());
  }

  bool first_frame_has_alpha() const {
    return frames_[0].blend || frames_[0].area != Rect{0, 0, size_.width, size_.height};
  }

  // The first frame. A few kilobytes can hold one of 256 MB, so of a picture that is shrunk no more
  // than a row is kept.
  PixelBuffer ReadStill(Size needed) {
    const Size kept = ShrinkToNeeded(size_, needed);
    if (kept == size_) return Compose(0);
    const Rect& area = frames_[0].area;
    RowShrinker shrinker(size_, kept, 4);
    std::vector<uint8_t> row(size_t{4} * size_.width);
    for (int y = 0; y < size_.height; ++y) {
      if (y < area.top || y >= area.bottom) shrinker.AddRow(row.data(), y, 0, 1);
    }
    DecodeRows(0, [&](int y, const std::vector<uint8_t>& colors) {
      std::ranges::copy(colors, row.begin() + 4 * area.left);
      shrinker.AddRow(row.data(), area.top + y, 0, 1);
    });
    return shrinker.GetPixels();
  }

 protected:
  PixelBuffer DecodeFrame(size_t index) override {
    const Rect& area = frames_[index].area;
    PixelBuffer pixels(area.width(), area.height(), 4);
    DecodeRows(index, [&](int y, const std::vector<uint8_t>& colors) {
      std::ranges::copy(colors, pixels.Row(pixels.height - 1 - y));
    });
    return pixels;
  }

 private:
  struct Picture {
    size_t position = 0;  // of its palette, or else its pixels
    uint8_t flags = 0;
    int transparent_index = -1;
  };

  // Hands out each row of a frame with its distance from the frame's top.
  template <typename TakeRow>
  void DecodeRows(size_t index, const TakeRow& take_row) {
    const Picture& picture = pictures_[index];
    const Size size{frames_[index].area.width(), frames_[index].area.height()};
    ImageByteReader reader(file_);
    reader.Seek(picture.position);
    const Palette local_palette =
        picture.flags & 0x80 ? ReadPalette(reader, picture.flags) : Palette{};
    const Palette& palette = picture.flags & 0x80 ? local_palette : global_palette_;

    const int root_bits = reader.U8();
    if (root_bits < 1 || root_bits > 8) throw ImageError("its code size is odd");
    const std::vector<uint8_t> codes = ReadSubBlocks(reader);
    RowOrder order(size.height, picture.flags & 0x40);
    std::vector<uint8_t> colors;
    DecodeLzw(codes, root_bits, size, [&](ImageBytes indexes) {
      colors.assign(size_t{4} * size.width, 0);
      uint8_t* to = colors.data();
      for (const uint8_t index : indexes) {
        if (index != picture.transparent_index) std::memcpy(to, palette[index].data(), 4);
        to += 4;
      }
      take_row(order.Next(), colors);
    });
  }

  static Palette ReadPalette(ImageByteReader& reader, uint8_t flags) {
    Palette palette = {};
    const int size = 2 << (flags & 7);
    for (int i = 0; i < size; ++i) {
      const ImageBytes color = reader.Take(3);
      palette[i] = {color[0], color[1], color[2], 255};
    }
    return palette;
  }

  // False at the end.
  bool ReadBlock(ImageByteReader& reader) {
    switch (reader.U8()) {
      case 0x21:
        ReadExtension(reader);
        return true;
      case 0x2C:
        ReadPicture(reader);
        return true;
      case 0:  // left over from the block before
        return true;
      default:
        return false;
    }
  }

  void ReadExtension(ImageByteReader& reader) {
    constexpr uint8_t kGraphicControl = 0xF9;
    if (reader.U8() == kGraphicControl) {
      const size_t size = reader.U8();
      ImageByteReader control(reader.Take(size));
      const uint8_t flags = control.U8();
      const uint16_t hundredths = control.U16();
      const uint8_t transparent_index = control.U8();
      next_frame_ = {};
      next_frame_.seconds = hundredths * 0.01f;
      const int disposal = flags >> 2 & 7;
      if (disposal == 2) next_frame_.disposal = Disposal::kClear;
      // The fourth value comes from programs that counted wrong.
      if (disposal == 3 || disposal == 4) next_frame_.disposal = Disposal::kRestore;
      next_frame_.blend = flags & 1;
      next_picture_.transparent_index = flags & 1 ? transparent_index : -1;
    }
    SkipSubBlocks(reader);
  }

  void ReadPicture(ImageByteReader& reader) {
    const int left = reader.U16();
    const int top = reader.U16();
    const int width = reader.U16();
    const int height = reader.U16();
    CheckImageSize(width, height);
    next_frame_.area = Rect::At(left, top, width, height);
    next_picture_.flags = reader.U8();
    next_picture_.position = reader.position();
    frames_.push_back(next_frame_);
    pictures_.push_back(next_picture_);
    // What a graphic control says holds for one picture.
    next_frame_ = {};
    next_picture_ = {};

    if (pictures_.back().flags & 0x80) ReadPalette(reader, pictures_.back().flags);
    reader.Skip(1);
    SkipSubBlocks(reader);
  }

  const ImageBytes file_;
  Palette global_palette_ = {};
  std::vector<Picture> pictures_;  // one for each frame
  Frame next_frame_;
  Picture next_picture_;
};

}  // namespace

ImageInfo ReadGifInfo(ImageBytes file) {
  const GifDecoder gif(file);
  return {gif.size(), gif.first_frame_has_alpha(), ImageFileType::kGif};
}

PixelBuffer ReadGif(ImageBytes file, Size needed) {
  GifDecoder gif(file);
  PixelBuffer pixels = gif.ReadStill(needed);
  return gif.first_frame_has_alpha() ? pixels : WithoutAlpha(pixels);
}

std::unique_ptr<AnimationDecoder> OpenGif(ImageBytes file) {
  return std::make_unique<GifDecoder>(file);
}

}  // namespace quorli
