#include "server/net/live_stream.h"

#include "server/build_tools/film.h"

namespace quorli {

// Players freeze when the time stamps jump back unannounced, so each round of the lesson is marked
// as a discontinuity, and the playlist counts those that have left it.
std::string MakeLivePlaylist(const std::string& key, int64_t time) {
  constexpr int kListed = 5;
  const int64_t first = time / kSlideSeconds;
  const std::string seconds = std::to_string(kSlideSeconds);
  std::string playlist =
      "#EXTM3U\n#EXT-X-VERSION:3\n#EXT-X-TARGETDURATION:" + seconds +
      "\n#EXT-X-MEDIA-SEQUENCE:" + std::to_string(first) +
      "\n#EXT-X-DISCONTINUITY-SEQUENCE:" + std::to_string((first - 1) / kLessonSlides) + "\n";
  for (int64_t number = first; number < first + kListed; ++number) {
    if (number % kLessonSlides == 0) playlist += "#EXT-X-DISCONTINUITY\n";
    playlist += "#EXTINF:" + seconds + ",\n" + key + "/" + std::to_string(number) + ".ts\n";
  }
  return playlist;
}

std::string GetSegmentFile(int64_t number) {
  return "lesson/segment" + std::to_string(number % kLessonSlides) + ".ts";
}

}  // namespace quorli
