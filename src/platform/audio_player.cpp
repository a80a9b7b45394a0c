/*
 * Sees to it that a sound which is announced as started is also announced as stopped or ended. A
 * source_ that isn't empty marks the present sound, and Finish clears it.
 */
#include "platform/audio_player.h"

#include "kit/base/text_table.h"
#include "platform/web_address.h"

namespace quorli {

bool AudioPlayer::PlayFile(std::string source, double speed) {
  StopPlayback();
  if (source.empty()) return false;
  source_ = std::move(source);
  // Posted before Start, so that the kAudioStopped of a failed start comes after it.
  PostServiceEvent(UIEventId::kAudioStarted, 0, source_);
  if (Start(source_, speed)) return true;
  OnFailure();
  return false;
}

bool AudioPlayer::PlayAddress(std::string address) {
  if (address.empty() || IsWebAddress(address)) return PlayFile(std::move(address));
  StopPlayback();
  PostNotice(Text::CannotPlay);
  return false;
}

void AudioPlayer::StopPlayback() {
  if (!source_.empty()) Finish(UIEventId::kAudioStopped);
}

void AudioPlayer::OnEnd() { Finish(UIEventId::kAudioEnded); }

void AudioPlayer::OnFailure(bool has_lost_line) {
  Finish(UIEventId::kAudioStopped);
  PostNotice(has_lost_line ? Text::FileNotFetched : Text::CannotPlay);
}

void AudioPlayer::Finish(UIEventId how) {
  Stop();
  PostServiceEvent(how, 0, std::exchange(source_, {}));
}

}  // namespace quorli
