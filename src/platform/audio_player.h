#pragma once

#include <cstdint>
#include <string>

#include "platform/service.h"

namespace quorli {

// Plays voice messages and other sounds, one at a time. The screens hear of each: it starts, and
// then it is either stopped or comes to its end.
class AudioPlayer : public Service<AudioPlayer> {
 public:
  // Plays a file or a web address in place of the present sound. What can't be played is stopped
  // again, at once or when that turns out.
  bool PlayFile(std::string source, double speed = 1.0);
  // For what other people have sent: anything but a web address is refused, with a notice.
  bool PlayAddress(std::string address);
  void StopPlayback();

  // What plays, as it was given to PlayFile; empty when nothing does.
  const std::string& GetFilePath() const { return source_; }
  // Milliseconds; 0 when nothing plays.
  int64_t GetPosition() const { return source_.empty() ? 0 : ReadPosition(); }

 protected:
  virtual bool Start(const std::string& source, double speed) = 0;
  virtual void Stop() = 0;
  virtual int64_t ReadPosition() const = 0;

  // The present sound has come to its end, or can't be played or fetched.
  void OnEnd();
  void OnFailure(bool has_lost_line = false);

 private:
  void Finish(UIEventId how);

  std::string source_;
};

}  // namespace quorli
