#pragma once

#include <string>
#include <vector>

#include "kit/base/http_request.h"

namespace quorli {

// Whether it is an MP4 or QuickTime film, whatever it is called. Only of these is known what tells
// about their maker.
bool IsKnownFilm(const std::string& path);

// The parts of such a film that do: the place, the camera, and tracks that are neither pictures nor
// sound. Without them it plays as before.
std::vector<HTTPRequest::FileRange> FindFilmMetadata(const std::string& path);

}  // namespace quorli
