/*
 * Reads and writes WebP pictures through libwebp. Reading takes the features and the orientation
 * from the file, settles the size to keep, and lets the decoder scale while it decodes; of an
 * animation only the first frame is read and placed on a canvas of the whole picture. The result
 * is turned upright last. The decoder flips rows into the bottom-up order of PixelBuffer, and the
 * writer mirrors a copy back before encoding.
 */
#include <webp/decode.h>
#include <webp/demux.h>
#include <webp/encode.h>

#include <cstring>
#include <memory>
#include <string_view>

#include "kit/graphics/formats/exif.h"
#include "kit/graphics/formats/image_byte_reader.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/pixel_operations.h"

namespace quorli {
namespace {

WebPBitstreamFeatures ReadFeatures(ImageBytes file) {
  WebPBitstreamFeatures features;
  if (WebPGetFeatures(file.data(), file.size(), &features) != VP8_STATUS_OK) {
    throw ImageError("its header is damaged");
  }
  CheckImageSize(features.width, features.height);
  return features;
}

// The block follows the picture, so it takes the whole file when the first chunk announces one.
int ReadOrientation(ImageBytes file) {
  constexpr size_t kFirstChunk = 12;
  constexpr size_t kFlags = 20;
  constexpr uint8_t kHasExif = 0x08;
  constexpr std::string_view kOptionalMark("Exif\0\0", 6);
  const auto begins_with = [](ImageBytes bytes, std::string_view text) {
    return bytes.size() >= text.size() && !std::memcmp(bytes.data(), text.data(), text.size());
  };
  // Only the extended header, VP8X, has flags. They lie behind the 12 bytes of the file header and
  // the chunk's name and size: 12 + 8 = 20.
  if (file.size() <= kFlags || !begins_with(file.subspan(kFirstChunk), "VP8X")) return 0;
  if (!(file[kFlags] & kHasExif)) return 0;

  ImageByteReader reader(file);
  reader.Skip(4);
  // The size counts what follows the first 8 bytes.
  const size_t end = size_t{8} + reader.U32();
  for (reader.Seek(kFirstChunk); reader.position() < end;) {
    const ImageBytes name = reader.Take(4);
    const ImageBytes data = reader.Take(reader.U32());
    if (begins_with(name, "EXIF")) {
      return ParseExifOrientation(data.subspan(begins_with(data, kOptionalMark) ? 6 : 0));
    }
    // Chunks are padded to an even length, which their size doesn't count.
    reader.Skip(data.size() % 2);
  }
  return 0;
}

PixelBuffer DecodeAt(Size size, ImageBytes file, bool has_alpha) {
  WebPDecoderConfig config;
  if (!WebPInitDecoderConfig(&config)) throw ImageError("the library has another version");
  // `file` may be a single frame, whose size needn't be that of the whole picture.
  const WebPBitstreamFeatures stored = ReadFeatures(file);
  config.options.use_scaling = size != Size{stored.width, stored.height};
  config.options.scaled_width = size.width;
  config.options.scaled_height = size.height;
  config.options.flip = 1;
  PixelBuffer pixels(size.width, size.height, has_alpha ? 4 : 3);
  config.output.colorspace = has_alpha ? MODE_RGBA : MODE_RGB;
  // The decoder writes straight into `pixels`, so freeing its output buffer below leaves them
  // alone.
  config.output.is_external_memory = 1;
  config.output.u.RGBA = {pixels.bytes.data(), static_cast<int>(pixels.RowSize()),
                          pixels.bytes.size()};
  const VP8StatusCode status = WebPDecode(file.data(), file.size(), &config);
  WebPFreeDecBuffer(&config.output);
  if (status != VP8_STATUS_OK) throw ImageError("its picture data is damaged");
  return pixels;
}

// It may cover only a part of the picture.
PixelBuffer ReadFirstFrame(ImageBytes file, Size whole, Size kept) {
  const WebPData data{file.data(), file.size()};
  const std::unique_ptr<WebPDemuxer, decltype(&WebPDemuxDelete)> demuxer(WebPDemux(&data),
                                                                         WebPDemuxDelete);
  WebPIterator frame;
  if (!demuxer || !WebPDemuxGetFrame(demuxer.get(), 1, &frame)) {
    throw ImageError("its first frame is damaged");
  }
  // Declared after the demuxer, so the iterator is released before the demuxer is deleted.
  const std::unique_ptr<WebPIterator, decltype(&WebPDemuxReleaseIterator)> release(
      &frame, WebPDemuxReleaseIterator);
  const auto across = [&](int64_t x) { return static_cast<int>(x * kept.width / whole.width); };
  const auto down = [&](int64_t y) { return static_cast<int>(y * kept.height / whole.height); };
  // The edges are scaled, not the width: a frame at 100 that is 300 wide, in a picture shrunk from
  // 1000 to 250, spans 25 to 100.
  const Rect area = {across(frame.x_offset), down(frame.y_offset),
                     across(int64_t{frame.x_offset} + frame.width),
                     down(int64_t{frame.y_offset} + frame.height)};
  PixelBuffer pixels(kept.width, kept.height, 4);
  // A small frame can round to nothing: 3 pixels at the left edge shrunk to a quarter end at 0.
  if (area.IsEmpty()) return pixels;
  const PixelBuffer part =
      DecodeAt({area.width(), area.height()}, {frame.fragment.bytes, frame.fragment.size}, true);
  for (int y = 0; y < part.height; ++y) {
    // Rows count from the bottom: with a height of 100 and an area that ends 80 below the top, its
    // lowest row goes to row 20.
    std::memcpy(pixels.Row(pixels.height - area.bottom + y) + area.left * 4, part.Row(y),
                part.RowSize());
  }
  return pixels;
}

}  // namespace

ImageInfo ReadWebpInfo(ImageBytes file) {
  const WebPBitstreamFeatures features = ReadFeatures(file);
  // An animation counts as transparent because its first frame may leave parts of the picture
  // uncovered.
  return {TurnSize({features.width, features.height}, ReadOrientation(file)),
          features.has_alpha || features.has_animation, ImageFileType::kWebp};
}

PixelBuffer ReadWebp(ImageBytes file, Size needed) {
  const WebPBitstreamFeatures features = ReadFeatures(file);
  const int orientation = ReadOrientation(file);
  const Size whole{features.width, features.height};
  const Size kept = ShrinkToNeeded(whole, TurnSize(needed, orientation));
  PixelBuffer pixels = features.has_animation ? ReadFirstFrame(file, whole, kept)
                                              : DecodeAt(kept, file, features.has_alpha);
  MakeUpright(pixels, orientation);
  return pixels;
}

std::string WriteWebp(const PixelBuffer& pixels, int quality) {
  PixelBuffer top_down = pixels;
  MirrorPixels(top_down, false, true);

  WebPConfig config;
  WebPPicture picture;
  if (!WebPConfigInit(&config) || !WebPPictureInit(&picture)) {
    throw ImageError("the library has another version");
  }
  // From 100 on the file is lossless, and the quality then sets the effort instead.
  config.lossless = quality > 99;
  config.quality = static_cast<float>(std::min(quality, 100));
  // Keeps the colours of fully transparent pixels, which the encoder may otherwise change.
  config.exact = 1;
  WebPMemoryWriter writer;
  WebPMemoryWriterInit(&writer);
  picture.use_argb = 1;
  picture.width = pixels.width;
  picture.height = pixels.height;
  picture.writer = WebPMemoryWrite;
  picture.custom_ptr = &writer;
  const auto import = pixels.HasAlpha() ? WebPPictureImportRGBA : WebPPictureImportRGB;
  const bool written =
      import(&picture, top_down.bytes.data(), static_cast<int>(pixels.RowSize())) &&
      WebPEncode(&config, &picture);
  // Copied before the writer's memory is cleared; a failure is reported only after the writer and
  // the picture are freed.
  std::string file(reinterpret_cast<const char*>(writer.mem), writer.size);
  WebPMemoryWriterClear(&writer);
  WebPPictureFree(&picture);
  if (!written) throw ImageError("the encoder failed");
  return file;
}

}  // namespace quorli
