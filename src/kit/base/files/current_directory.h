#pragma once

#include <mutex>
#include <string>

namespace quorli {

// Where a file system looks up relative names. The whole program shares one folder, but between
// PushDirectory and PopDirectory a thread has its own: a worker that loads what lies beside a file
// neither waits for the frame nor changes what the frame's names mean.
class CurrentDirectory {
 public:
  explicit CurrentDirectory(std::string directory) : shared_(std::move(directory)) {}

  std::string Get() const;
  void Set(std::string directory);

 private:
  mutable std::mutex mutex_;
  std::string shared_;
};

}  // namespace quorli
