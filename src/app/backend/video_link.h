#pragma once

#include <string>
#include <string_view>

namespace quorli {

// The id of the video that a link of the video site leads to; empty for any other link.
std::string YoutubeVideoId(std::string_view link);
std::string YoutubeThumbnailUrl(std::string_view id);

}  // namespace quorli
