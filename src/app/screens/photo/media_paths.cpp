/*
 * Makes a viewer page of a picture or film record from its local bitmap and those of its addresses
 * that are web addresses, and nothing at all if that leaves no picture to show.
 */
#include "app/screens/photo/media_paths.h"

#include "app/backend/records/content.h"
#include "kit/graphics/bitmap.h"
#include "platform/web_address.h"

namespace quorli {

// A picture that the user hasn't scrolled to yet is fetched by the viewer.
std::optional<MediaPaths> GetMediaPaths(const ContentData& record) {
  const bool is_film = record.type == ContentType::kVideo;
  if (!is_film && record.type != ContentType::kPicture) return std::nullopt;
  const auto if_web = [](const std::string& address) {
    return IsWebAddress(address) ? address : "";
  };
  MediaPaths page{.picture = record.bitmap ? record.bitmap->path() : ""};
  (is_film ? page.videoUrl : page.pictureUrl) = if_web(record.content);
  // A film gets this far without a local bitmap; its videoUrl alone doesn't make a page.
  if (page.picture.empty() && page.pictureUrl.empty()) page.pictureUrl = if_web(record.image_path);
  if (page.picture.empty() && page.pictureUrl.empty()) return std::nullopt;
  return page;
}

}  // namespace quorli
