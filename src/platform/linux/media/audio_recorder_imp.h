/*
 * Ties a microphone to an MP3 file for as long as a recording runs; both are gone between
 * recordings, while the path and length of the last one stay.
 */
#pragma once

#include <memory>
#include <optional>

#include "platform/audio_recorder.h"
#include "platform/linux/media/microphone.h"
#include "platform/linux/media/mp3_file.h"

namespace quorli {

class AudioRecorderImp final : public AudioRecorder {
 public:
  // Drops a recording that still runs.
  ~AudioRecorderImp() override;

  bool IsRecording() const override { return microphone_ != nullptr; }
  const std::string& GetFilePath() const override { return path_; }
  // It is 0 while recording, and after a recording that couldn't be saved.
  int64_t GetLength() const override { return length_; }

  bool NeedsPermission() const override { return false; }
  bool RequestPermission() override { return false; }

 private:
  bool StartRecording() override;
  bool StopRecording() override;

  std::string path_;
  int64_t length_ = 0;
  std::optional<Mp3File> file_;  // while recording, the microphone writes it
  // Declared after file_ and so destroyed before it, since its callback writes there. Its presence
  // is what counts as recording.
  std::unique_ptr<Microphone> microphone_;
};

}  // namespace quorli
