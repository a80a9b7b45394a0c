#pragma once

#include <cstdint>
#include <istream>
#include <memory>
#include <string>
#include <vector>

namespace quorli {

// Real files and texts, read one after the other as if they were one stream.
class StreamChain {
 public:
  // False when the file can't be opened.
  bool AddFile(const std::string& real_path);
  void AddText(std::string text);
  void Clear() { *this = StreamChain(); }

  // Returns how many bytes were read: fewer than asked for at the end, or after an error.
  int64_t Read(char* buffer, int64_t count);
  // Both speak of the stream that is being read; before the first Read there is none.
  bool IsEnd() const { return !current_ || current_->eof(); }
  bool IsGood() const { return current_ && current_->good(); }

  int64_t size() const { return size_; }
  int64_t bytes_read() const { return bytes_read_; }

 private:
  std::vector<std::unique_ptr<std::istream>> streams_;
  std::istream* current_ = nullptr;
  size_t next_ = 0;
  int64_t size_ = 0;
  int64_t bytes_read_ = 0;
};

}  // namespace quorli
