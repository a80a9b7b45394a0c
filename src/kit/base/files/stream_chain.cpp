/*
 * Chains files and texts and reads across their borders: AddFile() and AddText() queue streams,
 * and Read() walks the queue once, front to back.
 */
#include "kit/base/files/stream_chain.h"

#include <filesystem>
#include <fstream>
#include <sstream>

namespace quorli {

bool StreamChain::AddFile(const std::string& real_path) {
  std::error_code error;
  const uintmax_t size = std::filesystem::file_size(real_path, error);
  if (error) return false;
  auto file = std::make_unique<std::ifstream>(real_path, std::ios::binary);
  if (!*file) return false;
  size_ += static_cast<int64_t>(size);
  streams_.push_back(std::move(file));
  return true;
}

void StreamChain::AddText(std::string text) {
  size_ += std::ssize(text);
  streams_.push_back(std::make_unique<std::istringstream>(std::move(text)));
}

int64_t StreamChain::Read(char* buffer, int64_t count) {
  int64_t done = 0;
  while (done < count) {
    // Moves on only after an end of file, so a stream that failed otherwise stays current and
    // stops this and later reads.
    if (IsEnd() && next_ < streams_.size()) current_ = streams_[next_++].get();
    if (!IsGood()) break;
    current_->read(buffer + done, count - done);
    done += current_->gcount();
  }
  bytes_read_ += done;
  return done;
}

}  // namespace quorli
