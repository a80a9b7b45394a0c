#pragma once

#include <memory>
#include <string_view>

#include "platform/service.h"

namespace quorli {

// A piece of music that plays until it is deleted.
class MusicTrack {
 public:
  virtual ~MusicTrack() = default;

  // 0 is silence, 1 the loudness of the file.
  virtual void SetVolume(double volume) = 0;
};

// Plays music, several tracks at once when they fade into each other.
class MusicOutput : public Service<MusicOutput> {
 public:
  // Starts a track from the content of its file. Null when it can't be played.
  virtual std::unique_ptr<MusicTrack> Open(std::string_view bytes, bool loop) = 0;
};

}  // namespace quorli
