#include <string>
#include <vector>

#include "kit/graphics/formats/animation_decoder.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/formats/png_chunk.h"
#include "kit/graphics/pixel_operations.h"

namespace quorli {
namespace {

// Every frame is stored like a PNG picture of its own, without the header. It gets one, and the
// reader of still pictures does the rest.
class ApngDecoder : public AnimationDecoder {
 public:
  explicit ApngDecoder(ImageBytes file) : file_(file) {
    size_ = ReadPngInfo(file).size;
    ImageByteReader reader(file);
    reader.Skip(kPngMark.size());
    try {
      while (!HasTooManyFrames() && AddChunk(ReadPngChunk(reader))) {
      }
    } catch (const ImageError&) {
      // What came before a damage still plays.
    }
    if (HasTooManyFrames()) KeepFirstFrame();
    if (frames_.empty()) {
      frames_.push_back({{0, 0, size_.width, size_.height}, FrameSeconds(0)});
    } else if (frames_[0].disposal == Disposal::kRestore) {
      frames_[0].disposal = Disposal::kClear;  // there is nothing to go back to
    }
  }

 protected:
  PixelBuffer DecodeFrame(size_t index) override {
    if (frame_data_.empty()) return WithAlpha(ReadPng(file_));
    const Rect& area = frames_[index].area;
    std::string size;
    AppendU32BE(size, area.width());
    AppendU32BE(size, area.height());

    std::string png(kPngMark);
    AppendPngChunk(png, "IHDR", size.append(AsText(header_).substr(size.size())));
    for (const PngChunk& chunk : colors_) AppendPngChunk(png, chunk.type, AsText(chunk.data));
    for (const ImageBytes& data : frame_data_[index]) AppendPngChunk(png, "IDAT", AsText(data));
    AppendPngChunk(png, "IEND", {});
    return WithAlpha(ReadPng(AsImageBytes(png)));
  }

 private:
  // False when nothing useful follows.
  bool AddChunk(const PngChunk& chunk) {
    if (chunk.type == "IHDR") {
      header_ = chunk.data;
    } else if (chunk.type == "PLTE" || chunk.type == "tRNS") {
      colors_.push_back(chunk);
    } else if (chunk.type == "acTL") {
      is_animated_ = true;
    } else if (chunk.type == "fcTL" && is_animated_) {
      AddFrame(chunk.data);
    } else if (chunk.type == "IDAT") {
      // Before the first frame it is the picture for programs that know no animations.
      if (!is_animated_) return false;
      if (!frames_.empty()) frame_data_.back().push_back(chunk.data);
    } else if (chunk.type == "fdAT" && !frames_.empty()) {
      constexpr size_t kSequenceNumberSize = 4;
      if (chunk.data.size() < kSequenceNumberSize) throw ImageError("a frame is damaged");
      frame_data_.back().push_back(chunk.data.subspan(kSequenceNumberSize));
    }
    return chunk.type != "IEND";
  }

  void AddFrame(ImageBytes control) {
    ImageByteReader reader(control);
    reader.Skip(4);  // its sequence number
    const uint32_t width = reader.U32BE();
    const uint32_t height = reader.U32BE();
    const uint32_t left = reader.U32BE();
    const uint32_t top = reader.U32BE();
    const float numerator = reader.U16BE();
    const uint16_t denominator = reader.U16BE();
    const uint8_t disposal = reader.U8();
    const uint8_t blend = reader.U8();
    CheckImageSize(width, height);
    if (left > static_cast<uint32_t>(size_.width) || width > size_.width - left ||
        top > static_cast<uint32_t>(size_.height) || height > size_.height - top || disposal > 2 ||
        blend > 1) {
      throw ImageError("a frame is damaged");
    }
    Frame frame;
    frame.area = Rect::At(left, top, width, height);
    frame.seconds = FrameSeconds(numerator / (denominator ? denominator : 100));
    frame.disposal = static_cast<Disposal>(disposal);
    frame.blend = blend == 1;
    frames_.push_back(frame);
    frame_data_.emplace_back();
  }

  const ImageBytes file_;
  ImageBytes header_;
  std::vector<PngChunk> colors_;
  bool is_animated_ = false;
  std::vector<std::vector<ImageBytes>> frame_data_;  // one for each frame, none for a still picture
};

}  // namespace

std::unique_ptr<AnimationDecoder> OpenApng(ImageBytes file) {
  return std::make_unique<ApngDecoder>(file);
}

}  // namespace quorli
