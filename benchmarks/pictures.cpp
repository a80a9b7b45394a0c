/*
 * Times the loading of JPEG and PNG files, the shrinking of an image and the decoding of a GIF,
 * all from pictures made here. PictureFile keeps a picture on disk for as long as Load reads it,
 * and MakeGif writes its animation byte by byte in memory. A picture that can't be saved or loaded
 * ends the program.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>

#include "kit/graphics/formats/animation_decoder.h"
#include "kit/graphics/image_file.h"

namespace quorli {
namespace {

constexpr Size kWindow = {563, 1000};

// Something between a photo and noise, so that files have the sizes of real ones.
PixelBuffer MakePhoto(int width, int height) {
  PixelBuffer photo(width, height, 3);
  for (int y = 0; y < height; ++y) {
    uint8_t* pixel = photo.Row(y);
    for (int x = 0; x < width; ++x, pixel += 3) {
      const int shade = (x / 7 ^ y / 5) & 63;
      // Shade is at most 63 and the slope at most 189, so the sum of 252 fits a byte.
      pixel[0] = static_cast<uint8_t>(shade + x * 190 / width);
      pixel[1] = static_cast<uint8_t>(shade + y * 190 / height);
      pixel[2] = static_cast<uint8_t>(shade * 3);
    }
  }
  return photo;
}

class PictureFile {
 public:
  PictureFile(const std::string& name, int width, int height)
      : path_(std::filesystem::temp_directory_path() / ("quorli-benchmark-" + name)) {
    if (!SaveImageFile(path_, MakePhoto(width, height))) std::abort();
  }
  ~PictureFile() { std::filesystem::remove(path_); }

  const std::string& path() const { return path_; }

 private:
  const std::string path_;
};

void Load(benchmark::State& state, const PictureFile& file, Size needed) {
  for (auto _ : state) {
    const auto pixels = LoadImageFile(file.path(), needed);
    if (!pixels) std::abort();
    benchmark::DoNotOptimize(pixels->bytes.data());
  }
}

void JpegOf12MegapixelsForTheWindow(benchmark::State& state) {
  // The file is a temporary that lives until Load returns; its destructor then removes it.
  Load(state, PictureFile("photo.jpg", 4000, 3000), kWindow);
}
BENCHMARK(JpegOf12MegapixelsForTheWindow)->Unit(benchmark::kMillisecond);

void JpegOf12MegapixelsWhole(benchmark::State& state) {
  Load(state, PictureFile("photo.jpg", 4000, 3000), {});
}
BENCHMARK(JpegOf12MegapixelsWhole)->Unit(benchmark::kMillisecond);

void PngOf4Megapixels(benchmark::State& state) {
  Load(state, PictureFile("screen.png", 2500, 1600), {});
}
BENCHMARK(PngOf4Megapixels)->Unit(benchmark::kMillisecond);

void ScaleDown12Megapixels(benchmark::State& state) {
  const PixelBuffer photo = MakePhoto(4000, 3000);
  for (auto _ : state) benchmark::DoNotOptimize(ScaleImageDown(photo, 1024, 768));
}
BENCHMARK(ScaleDown12Megapixels)->Unit(benchmark::kMillisecond);

// A GIF of 480 x 270 pixels whose LZW codes are as plain as they come.
std::string MakeGif(int frames) {
  constexpr int kWidth = 480;
  constexpr int kHeight = 270;
  const auto u16 = [](int value) {
    return std::string{static_cast<char>(value), static_cast<char>(value >> 8)};
  };
  // The length is given because a literal with zero bytes would otherwise end at the first.
  std::string gif = "GIF89a" + u16(kWidth) + u16(kHeight) + std::string("\xF6\0\0", 3);
  for (int i = 0; i < 128 * 3; ++i) gif += static_cast<char>(i * 2);
  for (int frame = 0; frame < frames; ++frame) {
    gif += std::string("\x21\xF9\x04\x04\x05\0\0\0,\0\0\0\0", 13) + u16(kWidth) + u16(kHeight);
    gif += std::string("\0\x07", 2);
    // Codes of 8 bits; the table starts anew before they would grow.
    std::string codes;
    for (int i = 0; i < kWidth * kHeight; ++i) {
      // 128 clears the table and 129 ends the data, so new entries start at 130. The 120 pixels up
      // to the next clear add at most 119, the last at 248. Codes stay below 256, and each is
      // exactly one byte.
      if (i % 120 == 0) codes += '\x80';
      codes += static_cast<char>((i / kWidth + i % kWidth + frame * 3) / 4 & 127);
    }
    codes += '\x81';
    // GIF data comes in blocks of at most 255 bytes, each after its length. A frame has 129,600
    // pixels, 1,080 clears and one end code: 512 full blocks and one of 121.
    for (size_t at = 0; at < codes.size(); at += 255) {
      const std::string block = codes.substr(at, 255);
      gif += static_cast<char>(block.size()) + block;
    }
    gif += '\0';
  }
  return gif + ';';
}

void GifOf30Frames(benchmark::State& state) {
  constexpr int kFrames = 30;
  const std::string gif = MakeGif(kFrames);
  for (auto _ : state) {
    const auto decoder = OpenGif(AsImageBytes(gif));
    for (int frame = 0; frame < kFrames; ++frame) {
      benchmark::DoNotOptimize(decoder->Compose(frame).bytes.data());
    }
  }
}
BENCHMARK(GifOf30Frames)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorli
