#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace quorli {

// A folder of files that can be had again. Above its limit, those that were used longest ago give
// way to new ones. Any thread.
class CacheFolder {
 public:
  // The path ends in a separator.
  CacheFolder(std::string path, int64_t max_size) : path_(std::move(path)), max_size_(max_size) {}

  const std::string& path() const { return path_; }
  // False when the disk doesn't take it, which is logged.
  bool Save(const std::string& name, std::string_view content);
  // Lets a file stay longer than those that weren't used since.
  static void MarkUsed(const std::string& file);

 private:
  void MakeRoom(int64_t size);

  const std::string path_;
  const int64_t max_size_;
  std::mutex mutex_;
  std::optional<int64_t> size_;  // of all files; unknown until something is saved
};

}  // namespace quorli
