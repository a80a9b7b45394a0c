#pragma once

#include <cstdint>
#include <string>

#include "platform/service.h"

namespace quorli {

// Records voice messages from the microphone, each to an MP3 file of its own.
class AudioRecorder : public Service<AudioRecorder> {
 public:
  // False, and the user is told, when there is no microphone.
  bool Start();
  // File and length are final when this returns.
  void Stop();
  virtual bool IsRecording() const = 0;

  // The last recording and its milliseconds, which are 0 when it could not be saved.
  virtual const std::string& GetFilePath() const = 0;
  virtual int64_t GetLength() const = 0;

  // Some systems let the user decide who may listen.
  virtual bool NeedsPermission() const = 0;
  virtual bool RequestPermission() = 0;

 protected:
  virtual bool StartRecording() = 0;
  // False when the recording could not be saved.
  virtual bool StopRecording() = 0;
};

}  // namespace quorli
