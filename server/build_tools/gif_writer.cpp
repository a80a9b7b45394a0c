/*
 * Encodes square RGB frames as one looping GIF. Palette counts the colours of all frames, and
 * Compress turns each pixel into the index of its nearest palette colour and packs the indices
 * with LZW. The palette has to be complete first, since it is written ahead of the frames and
 * shared by them. Each frame needs at least one pixel.
 */
#include "server/build_tools/gif_writer.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace quorli {
namespace {

using Rgb = GifFrame::value_type;

constexpr int kPaletteSize = 256;
constexpr int kClearCode = 256;
constexpr int kEndCode = 257;
constexpr int kCodeLimit = 4096;

int Key(const Rgb& color) { return color[0] << 16 | color[1] << 8 | color[2]; }

class Palette {
 public:
  explicit Palette(const std::vector<GifFrame>& frames) {
    std::unordered_map<int, int> counts;
    for (const GifFrame& frame : frames) {
      for (const Rgb& pixel : frame) ++counts[Key(pixel)];
    }
    std::vector<std::pair<int, int>> ranking;
    // Negative counts make the ascending sort begin with the most frequent colour. Ties are
    // ordered by key, so the result doesn't depend on the hash map's order.
    for (const auto& [key, count] : counts) ranking.emplace_back(-count, key);
    std::ranges::sort(ranking);
    // With fewer than 256 colours this fills up with black, because the table in the file has a
    // fixed size.
    ranking.resize(kPaletteSize);
    for (const auto& [count, key] : ranking) {
      colors_.push_back({uint8_t(key >> 16), uint8_t(key >> 8), uint8_t(key)});
    }
  }

  const std::vector<Rgb>& colors() const { return colors_; }

  int FindNearest(const Rgb& pixel) {
    const auto [known, is_new] = nearest_.try_emplace(Key(pixel));
    if (!is_new) return known->second;
    const auto distance = [&](const Rgb& color) {
      int sum = 0;
      for (int i = 0; i < 3; ++i) sum += (color[i] - pixel[i]) * (color[i] - pixel[i]);
      return sum;
    };
    known->second = std::ranges::min_element(colors_, {}, distance) - colors_.begin();
    return known->second;
  }

 private:
  std::vector<Rgb> colors_;
  std::unordered_map<int, int> nearest_;
};

// LZW, with codes of 9 to 12 bits.
std::string Compress(const GifFrame& frame, Palette& palette) {
  std::string bytes;
  uint32_t bits = 0;
  int bit_count = 0;
  int code_size = 9;
  const auto put = [&](int code) {
    // Codes are packed from the lowest bit up, and a rest of less than a byte waits for the next
    // code.
    bits |= static_cast<uint32_t>(code) << bit_count;
    for (bit_count += code_size; bit_count >= 8; bit_count -= 8, bits >>= 8) bytes += char(bits);
  };

  std::unordered_map<int, int> codes;  // of a known run with one more index
  int next_code = kEndCode + 1;
  int run = palette.FindNearest(frame.front());
  put(kClearCode);
  for (size_t i = 1; i < frame.size(); ++i) {
    const int index = palette.FindNearest(frame[i]);
    const auto [longer, is_new] = codes.try_emplace(run << 8 | index, next_code);
    if (!is_new) {
      run = longer->second;
      continue;
    }
    put(std::exchange(run, index));
    // The reader learns each code one step after the writer. So 9 bits last until code 512 is
    // given out here, when the reader has just learned 511.
    if (next_code++ == 1 << code_size) ++code_size;
    if (next_code == kCodeLimit) {
      // The 12-bit codes are used up. The clear code, still written in the old size, makes the
      // reader start afresh as well.
      put(kClearCode);
      codes.clear();
      next_code = kEndCode + 1;
      code_size = 9;
    }
  }
  put(run);
  // The reader learns one more code from the last run, which can make the end code a bit longer.
  if (next_code == 1 << code_size) ++code_size;
  put(kEndCode);
  if (bit_count > 0) bytes += char(bits);
  return bytes;
}

std::string Word(int number) { return {char(number), char(number >> 8)}; }

std::string CutIntoBlocks(const std::string& data) {
  std::string blocks;
  // 600 bytes become blocks of 255, 255 and 90, each after its length, and a zero length ends
  // them.
  for (size_t at = 0; at < data.size(); at += 255) {
    const std::string block = data.substr(at, 255);
    blocks += char(block.size()) + block;
  }
  return blocks + '\0';
}

}  // namespace

std::string WriteGif(const std::vector<GifFrame>& frames, int side, int frame_milliseconds) {
  Palette palette(frames);
  const std::string size = Word(side) + Word(side);
  std::string file = "GIF89a" + size + '\xF7' + Word(0);
  for (const Rgb& color : palette.colors()) file.append(color.begin(), color.end());
  file +=
      "\x21\xFF\x0BNETSCAPE2.0" + CutIntoBlocks('\1' + Word(0));  // the format's "loop for ever"
  for (const GifFrame& frame : frames) {
    // GIF counts delays in hundredths of a second, so 80 milliseconds are stored as 8.
    file += "\x21\xF9" + CutIntoBlocks('\4' + Word(frame_milliseconds / 10) + '\0');
    file += '\x2C' + Word(0) + Word(0) + size + '\0';
    file += '\x08' + CutIntoBlocks(Compress(frame, palette));
  }
  return file + '\x3B';
}

}  // namespace quorli
