#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/music_output.h"

namespace quorli {

// The music behind a scene. One piece fades into the next.
class CMusicManager {
 public:
  CMusicManager();
  ~CMusicManager();
  CMusicManager(const CMusicManager&) = delete;
  CMusicManager& operator=(const CMusicManager&) = delete;

  // Begins with a file of the asset archive, unless it is in a loop already. When there is no such
  // file, the answer is false and the present piece goes on.
  bool Play(const std::string& file, float fade_seconds, bool loop);
  void Stop(float fade_seconds);
  void Update(float seconds);

 private:
  struct Piece {
    std::unique_ptr<MusicTrack> track;
    float volume = 0;
    float change = 0;  // of the volume in a second
  };

  std::vector<Piece> pieces_;
  std::string looping_file_;
};

// The program's music; null before the program has made it.
CMusicManager* GetMusicManager();

}  // namespace quorli
