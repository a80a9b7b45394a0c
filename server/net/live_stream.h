#pragma once

#include <cstdint>
#include <string>

namespace quorli {

// The server stands in for a teacher's encoder: every live class shows the example community's
// lesson over and over, and its recording is that lesson once.

// Returns the HLS playlist at that time, in seconds. Its segments are "<key>/<number>.ts".
std::string MakeLivePlaylist(const std::string& key, int64_t time);

// Returns the file of a segment, relative to the folder of the example community.
std::string GetSegmentFile(int64_t number);
inline constexpr char kRecordingFile[] = "lesson/lesson.mp4";

}  // namespace quorli
