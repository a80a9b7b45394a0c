// Every reader of picture files: what the bytes hold decides which one gets them.
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <string>

#include "kit/graphics/formats/animation_decoder.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/image_file.h"

namespace {

// Larger pictures take long and find nothing more.
constexpr int64_t kMaxPixels = 256 * 1024;

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  // One memory file serves the whole process, so its path stays the same for every input.
  static const int file = memfd_create("picture", 0);
  static const std::string path = "/proc/self/fd/" + std::to_string(file);
  // Without the truncation, a short input would keep the tail of a longer one before it.
  if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != static_cast<ssize_t>(size))
    return 0;

  const auto info = ReadImageInfo(path);
  // Multiplied in 64 bits, since 100000 by 100000 wouldn't fit an int. 512 by 512 is just allowed.
  if (info && static_cast<int64_t>(info->size.width) * info->size.height > kMaxPixels) return 0;
  const auto pixels = LoadImageFile(path);
  // A picture that loads must also have had its info read, with the same size.
  if (pixels && (!info || Size{pixels->width, pixels->height} != info->size)) __builtin_trap();
  LoadImageFile(path, {1, 1});
  const std::string content(reinterpret_cast<const char*>(data), size);
  const ImageBytes bytes = AsImageBytes(content);
  try {
    const bool is_gif = DetectImageType(bytes) == ImageFileType::kGif;
    const auto animation = is_gif ? OpenGif(bytes) : OpenApng(bytes);
    // Composes four frames at most, however many the file claims.
    for (size_t i = 0; i < std::min<size_t>(animation->frames().size(), 4); ++i) {
      animation->Compose(i);
    }
  } catch (const std::exception&) {
  }
  return 0;
}
