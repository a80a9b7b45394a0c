#pragma once

#include "app/screens/photo/media_paths.h"
#include "kit/base/geometry.h"
#include "kit/base/http_request.h"

namespace quorli {

class Bitmap;

// A page of the picture viewer while it is shown, or lies next to the one that is.
class PageSlot {
 public:
  // Takes the page's local picture.
  void Load(const MediaPaths& page);
  void Reset();
  // Starts or finishes the download of the full picture. Returns whether that has now come.
  bool LoadRemotePicture();
  // Textures are no larger than the window, until somebody zooms in.
  void UseAllPixels();

  Bitmap* bitmap() const { return bitmap_; }
  // The bitmap, or its preview until it can be drawn.
  Bitmap* GetDrawable() const;
  // Nothing of it can be drawn yet.
  bool IsOnItsWay() const;
  // The download has failed. LoadRemotePicture begins it again when it is time.
  bool HasBrokenOff() const;
  // The server has it, and there is nothing to show: it is too long, or only others can read it.
  bool IsUnreadable() const;
  // In the picture's own pixels; empty without one.
  Size GetSize() const;
  bool IsVideo() const { return !page_.videoUrl.empty(); }
  const MediaPaths& page() const { return page_; }

 private:
  void SetBitmap(Bitmap* bitmap);

  MediaPaths page_;
  // Owned by the BitmapCache.
  Bitmap* bitmap_ = nullptr;
  Bitmap* preview_ = nullptr;
  RefPtr<HTTPRequest> download_;
};

}  // namespace quorli
