#include "app/screens/profile/chosen_photo.h"

#include <algorithm>

#include "platform/media_folder.h"

namespace quorli {
namespace {

// Large enough to read what is written on a document.
bool ShrinkToFit(Bitmap& photo) {
  constexpr int kLongestSide = 1024;
  const Size size = photo.size();
  const int longest = std::max(size.width, size.height);
  if (longest <= kLongestSide) return photo.LoadPixels();
  const auto shrink = [&](int side) { return std::max(side * kLongestSide / longest, 1); };
  return photo.Resample(shrink(size.width), shrink(size.height));
}

}  // namespace

std::unique_ptr<Bitmap> CopyChosenPhoto(const std::string& path) {
  auto photo = std::make_unique<Bitmap>();
  if (!photo->LoadFromFile(path) || !ShrinkToFit(*photo)) return nullptr;
  const std::string copy = MakeMediaPath("photo", photo->has_alpha() ? ".png" : ".jpg");
  return photo->SaveToFile(copy) ? std::move(photo) : nullptr;
}

}  // namespace quorli
