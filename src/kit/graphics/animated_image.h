#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kit/graphics/bitmap.h"
#include "kit/graphics/picture_file.h"

namespace quorli {

// A GIF or an animated PNG, which plays for as long as it is drawn. Holders of the same file share
// one and show the same frame, so that each is composed only once, and after the one before. The
// image worker composes it ahead: a large animation plays slowly, but never holds up a draw.
class AnimatedImage {
 public:
  ~AnimatedImage();

  // The frame to show at that time; null until the first one is ready, and when the file can't be
  // read any more.
  Bitmap* GetFrame(double now);
  // How often it has played to its end.
  int finished_plays() const { return finished_plays_; }
  // False for a still picture.
  bool IsMoving() const { return is_moving_; }
  const std::string& path() const { return path_; }
  // Saves memory; they come back on demand.
  void ReleaseFrames();

 private:
  friend std::shared_ptr<AnimatedImage> LoadAnimatedImage(const std::string& file_name);

  struct Frame {
    double seconds = 0;
    std::unique_ptr<Bitmap> bitmap;
  };

  explicit AnimatedImage(std::string path);
  bool Load();
  // How long it stays.
  double GetSeconds(size_t frame) const;
  bool HasTexture(size_t frame);
  // Has it composed, by the image worker if there is one. False until it can be drawn.
  bool Prepare(size_t frame);

  const std::string path_;
  std::vector<Frame> frames_;
  std::function<double()> get_cost_;  // seconds that it took to compose the last one
  size_t shown_ = 0;
  std::optional<double> shown_until_;  // in ClockSeconds
  double drawn_at_ = 0;
  int finished_plays_ = 0;
  bool is_moving_ = false;
  std::optional<FileStamp> failed_;  // the file that could not be read
};

// Null for a file that is neither, or is damaged from the start.
std::shared_ptr<AnimatedImage> LoadAnimatedImage(const std::string& file_name);

// Releases the frames of all of them; holders get them back on demand.
void FlushAnimatedImageCache();
// The same for the one of that file, which has changed.
void ReleaseAnimatedImage(const std::string& path);

}  // namespace quorli
