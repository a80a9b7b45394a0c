#pragma once

#include <string>
#include <vector>

#include "kit/base/http_request.h"

namespace quorli {

// The parts of an MP4 or QuickTime film that tell about its maker: the place, the camera, and
// tracks that are neither pictures nor sound. Without them it plays as before. None for other
// files.
std::vector<HTTPRequest::FileRange> FindFilmMetadata(const std::string& path);

}  // namespace quorli
