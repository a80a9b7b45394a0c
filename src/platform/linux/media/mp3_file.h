#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "kit/base/files/file_system.h"

struct lame_global_struct;

namespace quorli {

// Sound that is written as an MP3 file while it comes in.
class Mp3File {
 public:
  static constexpr int kSampleRate = 44100;
  static constexpr int kChannels = 2;

  explicit Mp3File(const std::string& path);

  // Whole frames, a sample for each channel.
  void Write(std::span<const int16_t> samples);
  // The end; nothing follows. False when not all of it could be saved, which is in the log.
  bool Finish();

  // Milliseconds.
  int64_t GetLength() const { return frames_ * 1000 / kSampleRate; }

 private:
  struct LameClose {
    void operator()(lame_global_struct* lame) const;
  };

  void Save(int size);

  const std::string path_;
  File file_;
  const std::unique_ptr<lame_global_struct, LameClose> lame_;
  std::string buffer_;
  int64_t frames_ = 0;
  bool is_whole_ = true;
};

}  // namespace quorli
