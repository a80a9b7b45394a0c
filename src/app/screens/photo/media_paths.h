#pragma once

#include <optional>
#include <string>

namespace quorli {

// One page of the picture viewer.
struct MediaPaths {
  std::string picture = {};     // a local file, shown at once
  std::string pictureUrl = {};  // the picture in its full size, which takes its place
  std::string videoUrl = {};    // the film that the picture stands for
};

class ContentData;

// Returns nothing unless the record is a picture or a film.
std::optional<MediaPaths> GetMediaPaths(const ContentData& record);

}  // namespace quorli
