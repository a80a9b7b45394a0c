#include "app/screens/profile/payee_photo.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "kit/graphics/remote_image.h"
#include "kit/ui/control.h"

namespace quorli {
namespace {

// Large enough to read what is written on a document.
bool ShrinkToFit(Bitmap& picture) {
  constexpr int kLongestSide = 1024;
  const Size size = picture.size();
  const int longest = std::max(size.width, size.height);
  if (longest <= kLongestSide) return true;
  const auto shrink = [&](int side) { return std::max(side * kLongestSide / longest, 1); };
  return picture.Resample(shrink(size.width), shrink(size.height));
}

}  // namespace

void PayeePhoto::Bind(KW_Control& panel, std::string name) {
  name_ = std::move(name);
  panel.on_after_draw = [this, &panel] { Draw(panel); };
}

void PayeePhoto::Draw(const KW_Control& panel) {
  Bitmap* const picture = picture_ ? picture_.get() : stored_ ? stored_->bitmap : nullptr;
  if (!picture) return;
  DrawRoundImage(panel.bounds(), 0, picture, {1, 1, 1, panel.opacity()}, kCardCorner);
}

bool PayeePhoto::Choose(const std::string& path) {
  auto picture = std::make_unique<Bitmap>();
  if (!picture->LoadFromFile(path) || !ShrinkToFit(*picture) ||
      !picture->SaveToFile(RemoteImageCachePath(name_))) {
    return false;
  }
  picture_ = std::move(picture);
  address_.clear();
  return true;
}

bool PayeePhoto::StartUpload() {
  upload_ = GetGameCenter()->uploadFiles(picture_->path(), "", /*is_temporary=*/false,
                                         /*busy=*/true);
  return IsUploading();
}

bool PayeePhoto::TakeUpload(const RefPtr<UploadState>& upload) {
  if (!upload_ || upload != upload_) return false;
  upload_ = nullptr;
  if (!upload->failed) address_ = upload->image_url;
  return true;
}

void PayeePhoto::Forget() {
  if (picture_) std::remove(picture_->path().c_str());
  picture_ = nullptr;
  upload_ = nullptr;
  address_.clear();
  if (!stored_ || stored_->image_path.empty()) return;
  stored_->ReleaseImage();
  std::remove(RemoteImageCachePath(stored_->image_path).c_str());
}

}  // namespace quorli
