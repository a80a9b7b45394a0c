#pragma once

#include <memory>

namespace quorli {

class AnimatedImage;
class Bitmap;

// Plays a sticker or a GIF. A picture that turns out to be still is read only once.
class PictureAnimation {
 public:
  static constexpr int kForever = -1;

  explicit PictureAnimation(int plays) : plays_(plays), plays_left_(plays) {}

  // Loads the picture's file when needed, and keeps the window drawing while it runs.
  void Advance(const Bitmap& picture);
  // Plays it again after it has ended. Returns false for one that is running or still.
  bool Restart();
  // Frees the file and its frames until the next Advance.
  void Release() { image_ = nullptr; }

  bool IsRunning() const { return image_ && plays_left_ != 0; }
  // Null unless it is running.
  Bitmap* GetFrame() const;

 private:
  std::shared_ptr<AnimatedImage> image_;
  int plays_;
  int plays_left_;
  int finished_plays_ = 0;  // of the image, when they were last counted
  bool is_still_ = false;
};

}  // namespace quorli
