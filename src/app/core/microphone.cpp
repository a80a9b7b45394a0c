/*
 * Says at once whether recording is allowed; if not, the system's request follows only after the
 * user has confirmed.
 */
#include "app/core/microphone.h"

#include "app/core/screen/handler_ui.h"
#include "platform/audio_recorder.h"
#include "texts/talks.h"

namespace quorli {

bool CheckMicrophone(HandlerUI& screen) {
  if (!AudioRecorder::GetInstance().NeedsPermission()) return true;
  screen.Confirm(Text::AskAllowMicrophone,
                 [] { AudioRecorder::GetInstance().RequestPermission(); });
  return false;
}

}  // namespace quorli
