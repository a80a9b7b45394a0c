#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kit/graphics/bitmap.h"

namespace quorli {

// A GIF or an animated PNG: full-size frames with their times. Holders of the same file share one;
// the frames may be released to save memory and are decoded again when they are needed.
class AnimatedImage {
 public:
  struct Frame {
    std::unique_ptr<Bitmap> bitmap;
    float delay = 0;  // seconds
  };

  ~AnimatedImage();

  // The frame to show at a time in seconds. After the end it stays the last one: callers restart
  // their clock when it passes the total. Null when the file can't be read any more.
  Bitmap* GetFrameAt(float seconds);
  float total_seconds() const { return total_seconds_; }
  const std::string& file_name() const { return file_name_; }
  void ReleaseFrames();

 private:
  friend std::shared_ptr<AnimatedImage> LoadAnimatedImage(const std::string& file_name);
  AnimatedImage() = default;
  bool Load();

  std::string file_name_;
  std::vector<Frame> frames_;
  float total_seconds_ = 0;
};

// Null for a file that is neither, or is damaged from the start.
std::shared_ptr<AnimatedImage> LoadAnimatedImage(const std::string& file_name);

// Releases the frames of all of them; holders get them back on demand.
void FlushAnimatedImageCache();

}  // namespace quorli
