#include "kit/graphics/animated_image.h"

#include <algorithm>
#include <map>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/graphics/formats/animation_decoder.h"
#include "kit/graphics/formats/image_formats.h"

namespace quorli {
namespace {

// Frames are kept at their full size. Anything larger can still be shown as a still picture.
constexpr int64_t kMaxFramePixels = 2048 * 2048;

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

}  // namespace

AnimatedImage::AnimatedImage(std::string path) : path_(std::move(path)) {}
AnimatedImage::~AnimatedImage() = default;

bool AnimatedImage::Load() {
  const FileStamp stamp = ReadFileStamp(path_);
  if (failed_ == stamp) return false;
  failed_ = stamp;
  std::optional<std::string> file = ReadWholeFile(path_);
  if (!file) return false;
  file_ = std::move(*file);
  try {
    decoder_ = OpenAnimation(AsImageBytes(file_));
    const Size size = decoder_->size();
    if (int64_t{size.width} * size.height > kMaxFramePixels)
      throw ImageError("it is too large to play");
    decoder_->Compose(0);
  } catch (const std::exception& error) {
    DebugLog("animation %s refused: %s", path_.c_str(), error.what());
    ReleaseFrames();
    return false;
  }
  failed_.reset();
  total_seconds_ = 0;
  for (const AnimationDecoder::Frame& frame : decoder_->frames()) {
    total_seconds_ += frame.seconds;
    frames_.push_back({total_seconds_, nullptr});
  }
  return true;
}

Bitmap* AnimatedImage::GetFrameAt(float seconds) {
  if (frames_.empty() && !Load()) return nullptr;
  auto frame = std::upper_bound(frames_.begin(), frames_.end() - 1, seconds,
                                [](float time, const Frame& frame) { return time < frame.end; });
  if (!frame->bitmap) {
    frame->bitmap = std::make_unique<Bitmap>();
    const size_t index = frame - frames_.begin();
    frame->bitmap->CreateFromSource(decoder_->size(), true,
                                    [this, index] { return decoder_->Compose(index); });
  }
  return frame->bitmap.get();
}

void AnimatedImage::ReleaseFrames() {
  frames_.clear();
  decoder_.reset();
  file_ = {};
}

std::shared_ptr<AnimatedImage> LoadAnimatedImage(const std::string& file_name) {
  auto& images = LoadedImages();
  const std::string path = ResolvePath(file_name);
  if (const auto known = images.find(path); known != images.end()) {
    if (auto image = known->second.lock()) return image;
  }
  std::erase_if(images, [](const auto& entry) { return entry.second.expired(); });
  std::shared_ptr<AnimatedImage> image(new AnimatedImage(path));
  if (!image->Load()) return nullptr;
  images[path] = image;
  return image;
}

void FlushAnimatedImageCache() {
  for (const auto& [path, known] : LoadedImages()) {
    if (const auto image = known.lock()) image->ReleaseFrames();
  }
}

void ReleaseAnimatedImage(const std::string& path) {
  const auto known = LoadedImages().find(path);
  if (known == LoadedImages().end()) return;
  if (const auto image = known->second.lock()) image->ReleaseFrames();
}

}  // namespace quorli
