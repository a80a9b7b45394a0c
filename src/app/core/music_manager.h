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

  // Plays a file of the asset archive, unless it is already looping. Returns false, and keeps the
  // current track, when there is no such file.
  bool Play(const std::string& file, float fade_seconds, bool loop);
  void Stop(float fade_seconds);
  void Update(float seconds);

 private:
  struct Piece {
    std::unique_ptr<MusicTrack> track;
    float volume = 0;
    float change = 0;  // volume per second
  };

  std::vector<Piece> pieces_;
  std::string looping_file_;
};

// The program's music; null before the program has made it.
CMusicManager* GetMusicManager();

}  // namespace quorli
