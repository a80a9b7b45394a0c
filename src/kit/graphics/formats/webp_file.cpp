#include <webp/decode.h>
#include <webp/demux.h>
#include <webp/encode.h>

#include <cmath>
#include <cstring>
#include <memory>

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

PixelBuffer ReadFirstFrame(ImageBytes file) {
  const WebPData data{file.data(), file.size()};
  const std::unique_ptr<WebPAnimDecoder, decltype(&WebPAnimDecoderDelete)> decoder(
      WebPAnimDecoderNew(&data, nullptr), WebPAnimDecoderDelete);
  WebPAnimInfo info;
  uint8_t* canvas = nullptr;
  int milliseconds = 0;
  if (!decoder || !WebPAnimDecoderGetInfo(decoder.get(), &info) ||
      !WebPAnimDecoderGetNext(decoder.get(), &canvas, &milliseconds)) {
    throw ImageError("its first frame is damaged");
  }
  PixelBuffer pixels(info.canvas_width, info.canvas_height, 4);
  std::memcpy(pixels.bytes.data(), canvas, pixels.bytes.size());
  MirrorPixels(pixels, false, true);
  return pixels;
}

}  // namespace

ImageInfo ReadWebpInfo(ImageBytes file) {
  const WebPBitstreamFeatures features = ReadFeatures(file);
  return {{features.width, features.height},
          features.has_alpha || features.has_animation,
          ImageFileType::kWebp};
}

PixelBuffer ReadWebp(ImageBytes file, Size needed) {
  const WebPBitstreamFeatures features = ReadFeatures(file);
  if (features.has_animation) return ReadFirstFrame(file);

  Size size{features.width, features.height};
  if (needed.width > 0 && needed.height > 0) {
    const double scale = std::max(static_cast<double>(needed.width) / size.width,
                                  static_cast<double>(needed.height) / size.height);
    if (scale < 0.75) {
      size.width = static_cast<int>(std::ceil(size.width * scale));
      size.height = static_cast<int>(std::ceil(size.height * scale));
    }
  }

  WebPDecoderConfig config;
  if (!WebPInitDecoderConfig(&config)) throw ImageError("the library has another version");
  config.options.use_scaling = size.width != features.width || size.height != features.height;
  config.options.scaled_width = size.width;
  config.options.scaled_height = size.height;
  config.options.flip = 1;
  PixelBuffer pixels(size.width, size.height, features.has_alpha ? 4 : 3);
  config.output.colorspace = features.has_alpha ? MODE_RGBA : MODE_RGB;
  config.output.is_external_memory = 1;
  config.output.u.RGBA = {pixels.bytes.data(), static_cast<int>(pixels.RowSize()),
                          pixels.bytes.size()};
  const VP8StatusCode status = WebPDecode(file.data(), file.size(), &config);
  WebPFreeDecBuffer(&config.output);
  if (status != VP8_STATUS_OK) throw ImageError("its picture data is damaged");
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
  config.lossless = quality > 99;
  config.quality = static_cast<float>(std::min(quality, 100));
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
  std::string file(reinterpret_cast<const char*>(writer.mem), writer.size);
  WebPMemoryWriterClear(&writer);
  WebPPictureFree(&picture);
  if (!written) throw ImageError("the encoder failed");
  return file;
}

}  // namespace quorli
