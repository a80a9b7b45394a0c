#pragma once

#include <cstddef>
#include <vector>

#include "kit/graphics/formats/image_formats.h"

namespace quorli {

// Composes the pictures of an animation, whose file stores only what changes from one to the next.
// It works forward at the cost of one frame each; going back starts again from an earlier frame.
class AnimationDecoder {
 public:
  enum class Disposal { kKeep, kClear, kRestore };
  struct Frame {
    Rect area;  // the part of the picture that it changes, from the top left
    float seconds = 0;
    Disposal disposal = Disposal::kKeep;  // what becomes of that part before the next frame
    bool blend = false;                   // drawn over what is there; otherwise takes its place
  };

  virtual ~AnimationDecoder() = default;

  Size size() const { return size_; }
  const std::vector<Frame>& frames() const { return frames_; }

  // The whole picture, with alpha, while that frame is shown. Throws an ImageError when the first
  // frame is damaged; a later one that is shows the picture before it.
  const PixelBuffer& Compose(size_t index);

 protected:
  // It is then shown as a still picture.
  bool HasTooManyFrames() const { return frames_.size() > kMaxAnimationFrames; }
  void KeepFirstFrame() { frames_.resize(1); }

  // The pixels of the frame's area, with alpha.
  virtual PixelBuffer DecodeFrame(size_t index) = 0;

  Size size_;
  std::vector<Frame> frames_;

 private:
  size_t FirstNeeded(size_t index) const;
  void Dispose(const Frame& frame);
  void Draw(const Frame& frame, const PixelBuffer& pixels);
  bool ReplacesAll(const Frame& frame) const;

  PixelBuffer canvas_;
  PixelBuffer restore_;        // the canvas before a frame that has to vanish again
  size_t composed_count_ = 0;  // the canvas shows the frame before this one
};

// Some programs store no time, or one that nobody can see, and count on this.
float FrameSeconds(float stored);

}  // namespace quorli
