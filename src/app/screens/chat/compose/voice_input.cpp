/*
 * Switches between the line for text and a record button, and runs the shared recorder from it.
 * The microphone button opens and closes the offer, or finishes a running recording; Record starts
 * it and, called again, hands the file to on_recorded. OfferRecording is the one place that stops
 * the recorder and swaps the controls.
 */
#include "app/screens/chat/compose/voice_input.h"

#include "app/core/microphone.h"
#include "app/core/screen/custom_ui.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/button.h"
#include "platform/audio_recorder.h"
#include "texts/chat.h"

namespace quorli {

VoiceInput::VoiceInput(CustomUI& screen)
    : screen_(screen),
      microphone_(*screen.Require<KW_Button>("MicButton")),
      record_(*screen.Require<KW_Button>("RecordButton")),
      line_(*screen.Require("ChatPanel")) {
  microphone_.on_click = [this] {
    if (IsRecording()) return Record();
    if (IsOffered() || CheckMicrophone(screen_)) OfferRecording(!IsOffered());
  };
  record_.on_click = [this] { Record(); };
}

void VoiceInput::Show(bool shown) {
  microphone_.SetVisible(shown);
  if (!shown && IsOffered()) OfferRecording(false);
}

bool VoiceInput::IsOffered() const { return record_.visible(); }

bool VoiceInput::IsRecording() const {
  // The recorder is shared, so a recording counts only while the button is offered here.
  return IsOffered() && AudioRecorder::GetInstance().IsRecording();
}

void VoiceInput::OfferRecording(bool offered) {
  AudioRecorder& recorder = AudioRecorder::GetInstance();
  // Nothing is handed on here, so closing the offer through Show drops the recording.
  if (recorder.IsRecording()) recorder.Stop();
  screen_.RememberInput();
  record_.SetCaption(GetText(Text::StartRecording));
  record_.SetVisible(offered);
  line_.SetVisible(!offered);
}

void VoiceInput::Record() {
  AudioRecorder& recorder = AudioRecorder::GetInstance();
  if (!recorder.IsRecording()) {
    if (recorder.Start()) record_.SetCaption(GetText(Text::SendRecording));
    return;
  }
  // This stops the recorder, so path and length are read from the finished recording.
  OfferRecording(false);
  if (on_recorded) on_recorded(recorder.GetFilePath(), static_cast<int>(recorder.GetLength()));
}

}  // namespace quorli
