// Every reader of picture files: what the bytes hold decides which one gets them.
#include <sys/mman.h>
#include <unistd.h>

#include <cstddef>
#include <cstdint>
#include <string>

#include "kit/graphics/animated_image.h"
#include "kit/graphics/image_file.h"

namespace {

// Larger pictures take long and find nothing more.
constexpr int64_t kMaxPixels = 256 * 1024;

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  static const int file = memfd_create("picture", 0);
  static const std::string path = "/proc/self/fd/" + std::to_string(file);
  if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != static_cast<ssize_t>(size))
    return 0;

  const auto info = ReadImageInfo(path);
  if (info && static_cast<int64_t>(info->size.width) * info->size.height > kMaxPixels) return 0;
  const auto pixels = LoadImageFile(path);
  if (pixels && (!info || Size{pixels->width, pixels->height} != info->size)) __builtin_trap();
  LoadImageFile(path, {1, 1});
  if (const auto image = LoadAnimatedImage(path)) {
    for (const float share : {0.0f, 0.5f, 0.1f, 1.0f}) {
      Bitmap* frame = image->GetFrameAt(image->total_seconds() * share);
      if (!frame || !frame->LoadPixels()) __builtin_trap();
    }
  }
  return 0;
}
