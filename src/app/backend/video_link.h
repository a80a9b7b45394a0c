#pragma once

#include <string>
#include <string_view>

namespace quorli {

// The id of the video that a link of the video site leads to; empty for any other link.
std::string YoutubeVideoId(std::string_view link);
std::string YoutubeThumbnailUrl(std::string_view id);
// The page that plays the video of such a link; empty for any other.
std::string GetVideoPage(const std::string& link);

}  // namespace quorli
