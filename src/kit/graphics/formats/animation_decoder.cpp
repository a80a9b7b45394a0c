/*
 * Builds the picture that an animation shows at a given frame, by drawing frames over each other
 * on a canvas that is kept between calls. Playing forwards therefore decodes just the new frames,
 * while a step back starts again from the nearest frame that replaces the whole picture. Before a
 * frame is drawn, the one before it is disposed of.
 */
#include "kit/graphics/formats/animation_decoder.h"

#include <cstring>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

void BlendPixel(const uint8_t* from, uint8_t* to) {
  const int alpha = from[3];
  if (alpha == 0) return;
  if (alpha == 255 || to[3] == 0) {
    std::memcpy(to, from, 4);
    return;
  }
  // Colours here are not multiplied by their alpha. 200 at alpha 128 over an opaque 100 gives 150.
  const int over = alpha * 255;
  const int under = (255 - alpha) * to[3];
  const int total = over + under;
  for (int c = 0; c < 3; ++c) {
    to[c] = static_cast<uint8_t>((from[c] * over + to[c] * under) / total);
  }
  to[3] = static_cast<uint8_t>(total / 255);
}

}  // namespace

float FrameSeconds(float stored) { return stored < 0.015f ? 0.1f : stored; }

const PixelBuffer& AnimationDecoder::Compose(size_t index) {
  const size_t first = FirstNeeded(index);
  // With 5 frames composed, index 4 is ready and index 3 starts anew; index 9 also does if frame 7
  // replaces everything, which skips 5 and 6.
  if (first > composed_count_ || index + 1 < composed_count_ || composed_count_ == 0) {
    canvas_ = PixelBuffer(size_.width, size_.height, 4);
    composed_count_ = first;
  }
  while (composed_count_ <= index) {
    const Frame& frame = frames_[composed_count_];
    if (composed_count_ > 0) Dispose(frames_[composed_count_ - 1]);
    // Saved after the last frame's disposal and before this one is drawn, as that is the state to
    // return to.
    if (frame.disposal == Disposal::kRestore) restore_ = canvas_;
    try {
      Draw(frame, DecodeFrame(composed_count_));
    } catch (const ImageError& error) {
      // Without the first frame there is nothing to show; a later one that fails leaves the canvas
      // as it was.
      if (composed_count_ == 0) throw;
      DebugLog("animation: frame %zu is left out: %s", composed_count_, error.what());
    }
    ++composed_count_;
  }
  return canvas_;
}

// What comes before a frame that replaces the whole picture for good doesn't matter.
size_t AnimationDecoder::FirstNeeded(size_t index) const {
  while (index > 0 && !ReplacesAll(frames_[index])) --index;
  return index;
}

bool AnimationDecoder::ReplacesAll(const Frame& frame) const {
  // A frame that is undone afterwards doesn't count, because the picture beneath it is needed
  // again.
  return frame.area == Rect{0, 0, size_.width, size_.height} && !frame.blend &&
         frame.disposal != Disposal::kRestore;
}

void AnimationDecoder::Dispose(const Frame& frame) {
  if (frame.disposal == Disposal::kRestore && !restore_.IsEmpty()) {
    canvas_ = std::move(restore_);
    restore_ = {};
  } else if (frame.disposal == Disposal::kClear) {
    const Rect area = frame.area.Intersect({0, 0, size_.width, size_.height});
    if (area.IsEmpty()) return;
    for (int y = area.top; y < area.bottom; ++y) {
      std::memset(canvas_.Row(size_.height - 1 - y) + area.left * 4, 0, area.width() * 4);
    }
  }
}

void AnimationDecoder::Draw(const Frame& frame, const PixelBuffer& pixels) {
  const Rect area = frame.area.Intersect({0, 0, size_.width, size_.height});
  if (area.IsEmpty()) return;
  for (int y = area.top; y < area.bottom; ++y) {
    const uint8_t* from = pixels.Row(frame.area.bottom - 1 - y);
    uint8_t* to = canvas_.Row(size_.height - 1 - y) + area.left * 4;
    if (!frame.blend) {
      std::memcpy(to, from, area.width() * 4);
      continue;
    }
    for (int x = 0; x < area.width(); ++x) BlendPixel(from + x * 4, to + x * 4);
  }
}

}  // namespace quorli
