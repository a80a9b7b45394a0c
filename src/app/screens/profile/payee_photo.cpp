/*
 * Shows either a newly chosen picture or the stored one, and follows the new one through its
 * upload. Choose puts it in place, StartUpload sends its file, and TakeUpload keeps the address
 * once that upload has ended well. ForgetNew undoes all of this and deletes the file, so it runs
 * before a new choice is taken and when the photo is forgotten.
 */
#include "app/screens/profile/payee_photo.h"

#include <cstdio>
#include <utility>

#include "app/backend/game_center.h"
#include "app/core/drawing.h"
#include "app/screens/profile/chosen_photo.h"
#include "kit/graphics/remote_image.h"
#include "kit/ui/control.h"

namespace quorli {

void PayeePhoto::Bind(KW_Control& panel) {
  panel.on_after_draw = [this, &panel] { Draw(panel); };
}

void PayeePhoto::Draw(const KW_Control& panel) {
  Bitmap* const picture = picture_ ? picture_.get() : stored_ ? stored_->bitmap : nullptr;
  if (!picture) return;
  DrawRoundImage(panel.bounds(), 0, picture, {1, 1, 1, panel.opacity()}, kCardCorner);
}

bool PayeePhoto::Choose(const std::string& path) {
  auto picture = CopyChosenPhoto(path);
  if (!picture) return false;
  // Only now that the new picture could be read, so a failed choice leaves the earlier one and its
  // upload untouched.
  ForgetNew();
  picture_ = std::move(picture);
  return true;
}

RefPtr<UploadState> PayeePhoto::StartUpload() {
  // Needs a new picture: picture_ is used without a check, so NeedsUpload has to hold first.
  upload_ = GetGameCenter()->uploadFiles(picture_->path(), "", /*is_temporary=*/false,
                                         /*busy=*/true);
  return upload_;
}

bool PayeePhoto::TakeUpload(const RefPtr<UploadState>& upload) {
  // An upload begun for a photo that has since been replaced no longer equals upload_, so its late
  // end changes nothing here.
  if (!upload_ || upload != upload_) return false;
  upload_ = nullptr;
  if (!upload->failed) address_ = upload->image_url;
  return true;
}

void PayeePhoto::ForgetNew() {
  if (picture_) std::remove(picture_->path().c_str());
  picture_ = nullptr;
  upload_ = nullptr;
  address_.clear();
}

void PayeePhoto::Forget() {
  ForgetNew();
  if (!stored_) return;
  stored_->ReleaseImage();
  RemoveRemoteImage(stored_->image_path);
}

}  // namespace quorli
