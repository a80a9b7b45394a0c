/*
 * Plays a source through a pipeline of its own, whose end and failure are passed on to the base
 * class on the main thread.
 */
#include "platform/linux/media/audio_player_imp.h"

namespace quorli {

bool AudioPlayerImp::Start(const std::string& source, double speed) {
  pipeline_ = MediaPipeline::Create(source, {.speed = speed});
  if (!pipeline_) return false;
  pipeline_->on_end = [this] { OnEnd(); };
  pipeline_->on_failure = [this] { OnFailure(pipeline_->HasLostLine()); };
  pipeline_->SetPlaying(true);
  return true;
}

}  // namespace quorli
