/*
 * Records the microphone into an MP3 file, which gets the samples straight from the microphone's
 * callback.
 */
#include "platform/linux/media/audio_recorder_imp.h"

#include <filesystem>
#include <system_error>

#include "platform/media_folder.h"

namespace quorli {

AudioRecorderImp::~AudioRecorderImp() {
  if (!IsRecording()) return;
  StopRecording();
  std::error_code error;
  // With an error code the removal doesn't throw, which would end the program in a destructor.
  std::filesystem::remove(path_, error);
}

bool AudioRecorderImp::StartRecording() {
  // The callback writes to file_, so the microphone is started only once the file is there.
  microphone_ = Microphone::Open(
      Mp3File::kSampleRate, [this](std::span<const int16_t> samples) { file_->Write(samples); });
  if (!microphone_) return false;
  path_ = MakeMediaPath("voice", ".mp3");
  length_ = 0;
  file_.emplace(path_);
  microphone_->Start();
  return true;
}

bool AudioRecorderImp::StopRecording() {
  // The microphone goes first, so that it has no file to write to after Finish.
  microphone_.reset();
  const bool saved = file_->Finish();
  length_ = saved ? file_->GetLength() : 0;
  file_.reset();
  return saved;
}

}  // namespace quorli
