/*
 * Ends a running recording before it starts another, and tells the user when either fails.
 */
#include "platform/audio_recorder.h"

#include "kit/base/text_table.h"

namespace quorli {

bool AudioRecorder::Start() {
  Stop();
  if (StartRecording()) return true;
  PostNotice(Text::NoMicrophone);
  return false;
}

void AudioRecorder::Stop() {
  if (IsRecording() && !StopRecording()) PostNotice(Text::FileNotSaved);
}

}  // namespace quorli
