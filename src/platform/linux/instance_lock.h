#pragma once

#include <string>

namespace quorli {

// Lets the program run once for each writable folder. The first start holds a locked file as long
// as it lives; a later one finds it locked and leaves a byte in it, which asks the first to show
// itself.
class InstanceLock {
 public:
  explicit InstanceLock(const std::string& writable_folder);
  ~InstanceLock();
  InstanceLock(const InstanceLock&) = delete;
  InstanceLock& operator=(const InstanceLock&) = delete;

  bool is_first() const { return is_first_; }

  void AskFirstToShow();
  // Whether a later start has asked since the last call.
  bool TakeShowRequest();

 private:
  int file_;
  bool is_first_;
};

}  // namespace quorli
