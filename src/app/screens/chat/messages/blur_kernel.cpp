/*
 * Blurs pictures by averaging each pixel with its neighbours under bell-shaped weights.
 * MakeBlurredPreview shrinks a picture first, so a small kernel is enough to blur it strongly and
 * cheaply.
 */
#include "app/screens/chat/messages/blur_kernel.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "kit/graphics/bitmap.h"

namespace quorli {

BlurKernel BlurKernel::Build(int width, int height, float sigma) {
  BlurKernel kernel;
  kernel.width_ = width;
  kernel.height_ = height;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // With sigma 2 the weight is 1 at (0, 0), about 0.61 at (2, 0) and 0.02 at (4, 4).
      kernel.weights_.push_back(std::exp(-static_cast<float>(x * x + y * y) / (2 * sigma * sigma)));
    }
  }
  const float sum = std::reduce(kernel.weights_.begin(), kernel.weights_.end());
  // The weights must add up to one, or the picture would get brighter or darker.
  for (float& weight : kernel.weights_) weight /= sum;
  return kernel;
}

bool BlurKernel::Apply(PixelBuffer& pixels) const {
  if (pixels.width < width_ || pixels.height < height_) return false;
  PixelBuffer result(pixels.width - width_ + 1, pixels.height - height_ + 1, pixels.channels);
  for (int y = 0; y < result.height; ++y) {
    // Goes byte by byte; the steps of pixels.channels below keep each sum within one colour
    // channel.
    for (size_t byte = 0; byte < result.RowSize(); ++byte) {
      float sum = 0;
      for (int i = 0; i < height_; ++i) {
        const uint8_t* const source = pixels.Row(y + i) + byte;
        for (int j = 0; j < width_; ++j) {
          sum += source[j * pixels.channels] * weights_[i * width_ + j];
        }
      }
      // Rounding may lift the sum a little above 255, which a byte can't hold.
      result.Row(y)[byte] = static_cast<uint8_t>(std::min(sum, 255.0f));
    }
  }
  pixels = std::move(result);
  return true;
}

std::unique_ptr<Bitmap> MakeBlurredPreview(const Bitmap& picture) {
  constexpr int kWidth = 36;
  constexpr int kMaxHeight = 10 * kWidth;
  static const BlurKernel kernel = BlurKernel::Build(5, 5, 2);

  Bitmap small;
  if (!small.LoadFromFile(picture.path())) return nullptr;
  // A picture of 1200 x 800 becomes 36 x 24; one of 100 x 2000 would be 720 high and is cut to
  // 360.
  const int height = std::clamp(small.height() * kWidth / small.width(), 1, kMaxHeight);
  if (!small.Resample(kWidth, height)) return nullptr;
  PixelBuffer pixels = small.pixels();
  kernel.Apply(pixels);
  auto preview = std::make_unique<Bitmap>();
  return preview->CreateFromPixels(std::move(pixels)) ? std::move(preview) : nullptr;
}

}  // namespace quorli
