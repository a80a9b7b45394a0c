/*
 * Plays animations whose frames are bitmaps that get their pixels on demand from one shared
 * composer. Load opens the file and sets up a bitmap per frame without composing any. GetFrame,
 * called for each draw, moves on when the time is up and the next frame is ready, and asks for
 * that one in advance. LoadAnimatedImage finds an image that is already held by its resolved path.
 * Nothing locks the images or their list, so they belong to one thread; the composer has a lock,
 * as a worker may use it too.
 */
#include "kit/graphics/animated_image.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

#include "kit/base/clock.h"
#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/graphics/formats/animation_decoder.h"
#include "kit/graphics/formats/image_formats.h"
#include "kit/graphics/image_costs.h"
#include "kit/graphics/pixel_operations.h"
#include "kit/graphics/remote_image.h"

namespace quorli {
namespace {

// Large enough for a chat, and small enough to be made in time for the next one.
constexpr int kLongestFrame = 1024;

// By path. An image lives as long as somebody holds it.
std::map<std::string, std::weak_ptr<AnimatedImage>>& LoadedImages() {
  static std::map<std::string, std::weak_ptr<AnimatedImage>> images;
  return images;
}

std::unique_ptr<AnimationDecoder> OpenAnimation(ImageBytes file) {
  switch (DetectImageType(file)) {
    case ImageFileType::kGif:
      return OpenGif(file);
    case ImageFileType::kPng:
      return OpenApng(file);
    default:
      throw ImageError("it is no animation");
  }
}

// The file with its decoder, for one thread at a time.
class FrameComposer {
 public:
  explicit FrameComposer(std::string file)
      : file_(std::move(file)), decoder_(OpenAnimation(AsImageBytes(file_))) {
    // Multiplied in 64 bits, as the product of two large sides can overflow an int.
    if (int64_t{size().width} * size().height > kMaxAnimationPixels)
      throw ImageError("it is too large to play");
  }

  Size size() const { return decoder_->size(); }
  const std::vector<AnimationDecoder::Frame>& frames() const { return decoder_->frames(); }

  std::optional<PixelBuffer> Compose(size_t index) {
    // The frames of an image share one decoder, so a worker and a draw must take turns. The clock
    // starts after the wait for the lock, which would otherwise count as cost.
    const std::lock_guard lock(mutex_);
    const double start = ClockSeconds();
    std::optional<PixelBuffer> frame = TryToCompose(index);
    seconds_ = ClockSeconds() - start;
    return frame;
  }

  // What the last frame took.
  double seconds() const { return seconds_; }

 private:
  std::optional<PixelBuffer> TryToCompose(size_t index) {
    try {
      const PixelBuffer& frame = decoder_->Compose(index);
      const int longest_side = std::max(frame.width, frame.height);
      // Returns a copy, made while the lock is held, because the decoder's own buffer is only
      // referred to here.
      if (longest_side <= kLongestFrame) return frame;
      const auto shrink = [&](int side) {
        // A frame of 2048 by 512 becomes 1024 by 256. For 4096 by 2 the short side would come out
        // as 0, so it is kept at 1.
        return std::max(side * kLongestFrame / longest_side, 1);
      };
      return ScaleImageDown(frame, shrink(frame.width), shrink(frame.height));
    } catch (const std::exception& error) {
      DebugLog("animation: frame %zu can't be shown: %s", index, error.what());
      return std::nullopt;
    }
  }

  // Must stay above decoder_, which is opened on these bytes: members are made in this order and
  // destroyed in reverse.
  const std::string file_;
  const std::unique_ptr<AnimationDecoder> decoder_;
  std::mutex mutex_;
  // Atomic, so that GetSeconds can read it during a draw without waiting for a frame that is being
  // composed.
  std::atomic<double> seconds_ = 0;
};

}  // namespace

AnimatedImage::AnimatedImage(std::string path) : path_(std::move(path)) {}
AnimatedImage::~AnimatedImage() = default;

bool AnimatedImage::Load() {
  const FileStamp stamp = ReadFileStamp(path_);
  if (failed_ == stamp) return false;
  // Set in advance, so that each early return leaves the file marked. It isn't read again until
  // its stamp changes; success takes the mark away.
  failed_ = stamp;
  std::optional<std::string> file = ReadWholeFile(path_);
  if (!file) return false;
  try {
    const auto composer = std::make_shared<FrameComposer>(std::move(*file));
    for (const AnimationDecoder::Frame& frame : composer->frames()) {
      auto bitmap = std::make_unique<Bitmap>();
      // Each source shares ownership of the composer, so it stays alive while a worker still runs
      // one. The size is the animation's own, even where Compose delivers a smaller frame. The
      // index is the place that the push_back below fills.
      bitmap->CreateFromSource(composer->size(), true, [composer, index = frames_.size()] {
        return composer->Compose(index);
      });
      frames_.push_back({frame.seconds, std::move(bitmap)});
    }
    get_cost_ = [composer] { return composer->seconds(); };
  } catch (const std::exception& error) {
    DebugLog("animation %s refused: %s", path_.c_str(), error.what());
    ReleaseFrames();
    return false;
  }
  failed_.reset();
  is_moving_ = frames_.size() > 1;
  return true;
}

// The bitmap belongs to the image, so the pointer is good only until ReleaseFrames.
Bitmap* AnimatedImage::GetFrame(double now) {
  if (frames_.empty() && !Load()) return nullptr;
  drawn_at_ = now;
  if (!HasTexture(shown_)) {
    // Not there yet, or released; a later frame can't be had without composing all before it.
    shown_ = 0;
    shown_until_.reset();
    if (!Prepare(0)) return nullptr;
  }
  if (!shown_until_) shown_until_ = now + GetSeconds(shown_);
  const size_t next = (shown_ + 1) % frames_.size();
  // Prepare comes first so that it runs on each draw, long before the time is up. While the next
  // frame isn't ready, the shown one stays.
  if (Prepare(next) && now >= shown_until_) {
    shown_ = next;
    const double seconds = GetSeconds(next);
    *shown_until_ += seconds;
    // Time counts from when the frame was due, so small delays don't add up: due at 5.0 and drawn
    // at 5.03, a frame of 0.1 seconds stays until 5.1. Drawn at 5.25, it stays until 5.35 instead
    // of rushing to catch up.
    if (shown_until_ <= now) shown_until_ = now + seconds;  // late by a whole frame
    // A single frame is its own successor, so it too counts a play whenever its time is up.
    if (next == 0) ++finished_plays_;
  }
  return frames_[shown_].bitmap.get();
}

double AnimatedImage::GetSeconds(size_t frame) const {
  constexpr double kInView = 1;  // since it was drawn
  const auto count = std::ranges::count_if(LoadedImages(), [this](const auto& entry) {
    const auto image = entry.second.lock();
    return image && drawn_at_ - image->drawn_at_ < kInView;
  });
  // The more images are in view, the longer each frame stays, which leaves time to compose for all
  // of them. With a cost of 0.01 seconds and three images, the least is 0.03 times
  // kRestAfterFrame. The count includes this image.
  return std::max(frames_[frame].seconds, get_cost_() * kRestAfterFrame * count);
}

bool AnimatedImage::HasTexture(size_t frame) {
  Bitmap& bitmap = *frames_[frame].bitmap;
  bitmap.restore_callback = [](Bitmap&) {};  // without it, a missing one would be made at once
  return bitmap.GetTexture() != nullptr;
}

bool AnimatedImage::Prepare(size_t frame) {
  Bitmap& bitmap = *frames_[frame].bitmap;
  // The empty callback from HasTexture has to go, or GetTexture could call it and get nothing.
  bitmap.restore_callback = nullptr;
  BuildTexturesOnWorker(bitmap);
  return bitmap.GetTexture() != nullptr;
}

void AnimatedImage::ReleaseFrames() {
  frames_.clear();
  // This holds the composer too, and with it the whole file in memory. The path and the finished
  // plays stay, and the next GetFrame loads the file again.
  get_cost_ = nullptr;
  shown_ = 0;
  shown_until_.reset();
}

std::shared_ptr<AnimatedImage> LoadAnimatedImage(const std::string& file_name) {
  auto& images = LoadedImages();
  const std::string path = ResolvePath(file_name);
  if (const auto known = images.find(path); known != images.end()) {
    if (auto image = known->second.lock()) return image;
  }
  std::erase_if(images, [](const auto& entry) { return entry.second.expired(); });
  // Not make_shared, which can't reach the private constructor.
  std::shared_ptr<AnimatedImage> image(new AnimatedImage(path));
  // A failure isn't listed, so the next call tries the file again.
  if (!image->Load()) return nullptr;
  images[path] = image;
  return image;
}

void FlushAnimatedImageCache() {
  for (const auto& [path, known] : LoadedImages()) {
    if (const auto image = known.lock()) image->ReleaseFrames();
  }
}

// Looks the path up as it is, so it must already be in the form that ResolvePath gives.
void ReleaseAnimatedImage(const std::string& path) {
  const auto known = LoadedImages().find(path);
  if (known == LoadedImages().end()) return;
  if (const auto image = known->second.lock()) image->ReleaseFrames();
}

}  // namespace quorli
