/*
 * Takes a page's bitmap through two stages. Load finds the local one in the cache;
 * LoadRemotePicture, called again while the download runs, swaps in the full one and keeps the old
 * for drawing until the new has a texture.
 */
#include "app/screens/photo/page_slot.h"

#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/remote_image.h"

namespace quorli {

void PageSlot::Load(const MediaPaths& page) {
  Reset();
  page_ = page;
  if (!page.picture.empty()) SetBitmap(BitmapCache::Get().Find(page.picture));
}

void PageSlot::Reset() {
  SetBitmap(nullptr);
  page_ = {};
  download_ = nullptr;
}

void PageSlot::SetBitmap(Bitmap* bitmap) {
  // The cache's bitmap outlives its time in this slot, so the request for all pixels is taken back
  // here.
  if (bitmap_) bitmap_->needs_all_pixels = false;
  bitmap_ = bitmap;
  preview_ = nullptr;
  if (!bitmap_) return;
  BuildTexturesOnWorker(*bitmap_);
  bitmap_->GetTexture();  // so that it is there when it is shown
}

bool PageSlot::LoadRemotePicture() {
  const std::string& address = page_.pictureUrl;
  Bitmap* full = nullptr;
  GetRemoteImage(address, RemoteImageCachePath(address), &full, &download_);
  if (!full || full == bitmap_) return false;
  Bitmap* const preview = bitmap_;
  SetBitmap(full);
  // SetBitmap clears preview_, so the old bitmap can be put there only afterwards.
  preview_ = preview;
  return true;
}

void PageSlot::UseAllPixels() {
  if (!bitmap_ || bitmap_->needs_all_pixels) return;
  bitmap_->needs_all_pixels = true;
  RenewTexture(*bitmap_);
}

Bitmap* PageSlot::GetDrawable() const {
  return preview_ && !bitmap_->GetTexture() ? preview_ : bitmap_;
}

bool PageSlot::IsOnItsWay() const {
  if (Bitmap* const picture = GetDrawable()) {
    return !picture->GetTexture() && picture->IsTextureExpected();
  }
  // An answer such as 404 gives 4 and ends the wait; 503 gives 5 and doesn't.
  return download_ && download_->http_code / 100 != 4;
}

bool PageSlot::HasBrokenOff() const {
  return download_ && download_->status() == HTTPRequest::Status::kFailed;
}

bool PageSlot::IsUnreadable() const {
  return !bitmap_ && download_ && download_->status() == HTTPRequest::Status::kDone;
}

Size PageSlot::GetSize() const { return bitmap_ ? bitmap_->pixel_size() : Size(); }

}  // namespace quorli
