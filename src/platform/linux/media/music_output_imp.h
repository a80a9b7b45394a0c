/*
 * Opens music from memory, each time as a track of its own.
 */
#pragma once

#include "platform/music_output.h"

namespace quorli {

class MusicOutputImp final : public MusicOutput {
 public:
  std::unique_ptr<MusicTrack> Open(std::string_view bytes, bool loop) override;
};

}  // namespace quorli
