#pragma once

#include <string>
#include <string_view>

namespace quorli {

// Recordings, previews and other files that services make lie in one folder. They stay while the
// program runs, since they may be shown or on their way to the server.

// A path that no other file has, like ".../voice_1700000000000.mp3". Any thread.
std::string MakeMediaPath(std::string_view prefix, std::string_view ending);
// Deletes the files of earlier runs.
void ClearMediaFolder();

}  // namespace quorli
