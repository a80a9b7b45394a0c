#pragma once

#include <string>

namespace quorli {

// One page of the picture viewer.
struct MediaPaths {
  std::string picture = {};     // a local file, shown at once
  std::string pictureUrl = {};  // the picture in its full size, which takes its place
  std::string videoUrl = {};    // the film that the picture stands for
};

}  // namespace quorli
