#pragma once

#include <cstddef>
#include <cstdint>

#include "kit/base/geometry.h"

namespace quorli {

// What a picture may cost, wherever it comes from, is decided here. A few kilobytes can hold what
// takes gigabytes and minutes, so the limits count pixels, passes and frames.

// No picture may have more pixels than this, whatever its file says.
inline constexpr int64_t kMaxImagePixels = 64 * 1024 * 1024;

// Decoding one that has more pixels than most photos takes long, and a lot of memory.
constexpr bool IsHugePicture(Size size) {
  return int64_t{size.width} * size.height > 16 * 1024 * 1024;
}

// A JPEG file may send its picture in passes, each of which costs time for all of its pixels.
// Cameras and programs make about ten, so only small pictures may have many more.
constexpr bool HasTooManyScans(int64_t pixels, int scans) {
  return scans > 200 || (scans > 16 && scans * pixels > 5 * kMaxImagePixels);
}

// Each frame of an animation costs memory and time, however small it is. What has more frames, or
// larger ones, is shown as a still picture.
inline constexpr size_t kMaxAnimationFrames = 10'000;
inline constexpr int64_t kMaxAnimationPixels = 2048 * 2048;

// A frame stays at least this many times as long as it took to make, and that once for each
// animation in view, so that all together never take more than a small part of a processor.
inline constexpr int kRestAfterFrame = 8;

}  // namespace quorli
