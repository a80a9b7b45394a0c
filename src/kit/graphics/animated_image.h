#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kit/graphics/bitmap.h"
#include "kit/graphics/picture_file.h"

namespace quorli {

class AnimationDecoder;

// A GIF or an animated PNG: full-size frames with their times. Holders of the same file share one.
// It keeps the file in memory and decodes each frame when it is drawn and has no texture.
class AnimatedImage {
 public:
  ~AnimatedImage();

  // The frame to show at a time in seconds. After the end it stays the last one: callers restart
  // their clock when it passes the total. Null when the file can't be read any more.
  Bitmap* GetFrameAt(float seconds);
  // 0 for a still picture that has no time.
  float total_seconds() const { return total_seconds_; }
  const std::string& path() const { return path_; }
  // Saves memory; they come back on demand.
  void ReleaseFrames();

 private:
  friend std::shared_ptr<AnimatedImage> LoadAnimatedImage(const std::string& file_name);

  struct Frame {
    float end = 0;                   // seconds
    std::unique_ptr<Bitmap> bitmap;  // once it was shown
  };

  explicit AnimatedImage(std::string path);
  bool Load();

  const std::string path_;
  std::string file_;
  std::unique_ptr<AnimationDecoder> decoder_;
  std::vector<Frame> frames_;
  float total_seconds_ = 0;
  std::optional<FileStamp> failed_;  // the file that could not be read
};

// Null for a file that is neither, or is damaged from the start.
std::shared_ptr<AnimatedImage> LoadAnimatedImage(const std::string& file_name);

// Releases the frames of all of them; holders get them back on demand.
void FlushAnimatedImageCache();
// The same for the one of that file, which has changed.
void ReleaseAnimatedImage(const std::string& path);

}  // namespace quorli
