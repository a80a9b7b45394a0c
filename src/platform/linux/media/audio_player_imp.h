/*
 * Plays one sound at a time, through a pipeline that lives from Start to Stop.
 */
#pragma once

#include <memory>

#include "platform/audio_player.h"
#include "platform/linux/media/media_pipeline.h"

namespace quorli {

class AudioPlayerImp final : public AudioPlayer {
 private:
  bool Start(const std::string& source, double speed) override;
  void Stop() override { pipeline_.reset(); }
  // Needs a pipeline, so it may only be called between a Start that succeeded and Stop.
  int64_t ReadPosition() const override { return pipeline_->GetPosition(); }

  std::unique_ptr<MediaPipeline> pipeline_;
};

}  // namespace quorli
