// Records load their pictures when somebody first wants to see them.

#include "app/backend/game_center.h"
#include "app/backend/video_link.h"
#include "kit/base/clock.h"
#include "kit/graphics/bitmap_cache.h"
#include "kit/graphics/remote_image.h"

namespace quorli {
namespace {

// A null request counts as not loading, so the loaders can ask before any download has begun.
bool IsLoading(const RefPtr<HTTPRequest>& request) { return request && request->IsPending(); }

}  // namespace

Bitmap* GetDefaultAvatar() { return BitmapCache::Get().Find("img/avatar_319px.png"); }
Bitmap* GetDefaultAvatarLite() { return BitmapCache::Get().Find("img/avatar_100px.png"); }

// Only the path is copied, never the bitmap or the request, so the copy loads its picture on its
// own LoadImage. With equal paths, and so on self-assignment, what is already loaded here stays.
ImageData& ImageData::operator=(const ImageData& other) {
  SetImagePath(other.image_path);
  return *this;
}

bool ImageData::LoadImage() {
  if (IsLoading(request)) return true;
  if (bitmap || image_path.empty()) return false;
  GetRemoteImage(image_path, RemoteImageCachePath(image_path), &bitmap, &request);
  return IsLoading(request);
}

void ImageData::ReleaseImage() {
  bitmap = nullptr;
  request = nullptr;
}

void ImageData::SetImagePath(const std::string& path) {
  if (path == image_path) return;
  ReleaseImage();
  image_path = path;
}

bool ContentData::LoadImage() {
  if (type == ContentType::kVideo && image_path.empty() && !bitmap) {
    const std::string video = YoutubeVideoId(content);
    if (video.empty()) {
      bitmap = BitmapCache::Get().Find("img/movie_bk.png");
      return false;
    }
    image_path = YoutubeThumbnailUrl(video);
  }
  return ImageData::LoadImage();
}

bool UserData::LoadAvatar(bool again) {
  // This has to come before the check for a pending request, or a download of the former photo
  // would pass for that of the new one.
  if (again || photo != loaded_photo_) ReleaseAvatar();
  // Noted even when photo is empty: once a photo arrives, the difference makes the next call drop
  // the default avatar.
  loaded_photo_ = photo;
  if (IsLoading(avatar_request)) return true;
  if (avatar) return false;
  if (photo.empty()) {
    avatar = GetDefaultAvatar();
    return false;
  }
  GetRemoteImage(photo, RemoteImageCachePath(photo), &avatar, &avatar_request,
                 again ? RemoteImageMode::kAlwaysLoad : RemoteImageMode::kCached);
  return IsLoading(avatar_request);
}

void UserData::ReleaseAvatar() {
  avatar = nullptr;
  avatar_request = nullptr;
}

// People change their picture without changing its address, so it is fetched anew from time to
// time: once for all records of the same person.
bool UserDataLite::LoadAvatar(bool again) {
  constexpr int64_t kFreshFor = 60'000;
  if (again || thumbnail != loaded_thumbnail_) ReleaseAvatar();
  loaded_thumbnail_ = thumbnail;
  if (IsLoading(avatar_request)) return true;
  if (avatar) return false;
  if (thumbnail.empty()) {
    avatar = GetDefaultAvatarLite();
    return false;
  }
  // A reference into the record that the game center gives for this uid and channel, so the time
  // written below is shared by other copies of that person.
  std::optional<int64_t>& fetched_at = GetGameCenter()->GetUserLite(uid, channel_id)->fetched_at_;
  const int64_t now = ClockMilliseconds();
  // With a download begun at 100000, the cache will do up to 160000; from 160001 on, or with no
  // time noted, the picture is refreshed.
  const bool is_fresh = fetched_at && now - *fetched_at <= kFreshFor;
  // Taken before the call, which may set avatar_request. Only a request that is new moves the
  // time; otherwise repeated calls with an old one would keep the picture fresh for ever.
  const bool was_asked = avatar_request.IsSet();
  GetRemoteImage(thumbnail, RemoteImageCachePath(thumbnail), &avatar, &avatar_request,
                 again      ? RemoteImageMode::kAlwaysLoad
                 : is_fresh ? RemoteImageMode::kCached
                            : RemoteImageMode::kRefresh);
  if (!was_asked && avatar_request) fetched_at = now;
  return IsLoading(avatar_request);
}

void UserDataLite::ReleaseAvatar() {
  avatar = nullptr;
  avatar_request = nullptr;
}

}  // namespace quorli
