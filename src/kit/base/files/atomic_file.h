#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace quorli {

// A file that arrives piece by piece. It is written beside its target and takes the target's place
// only with Commit; until then, and after any failure, the old file stands untouched. Failures are
// logged.
class AtomicFile {
 public:
  AtomicFile() = default;
  ~AtomicFile();
  AtomicFile(const AtomicFile&) = delete;
  AtomicFile& operator=(const AtomicFile&) = delete;

  bool Create(const std::string& path);
  bool Write(std::string_view content);
  bool Commit();
  bool has_failed() const { return has_failed_; }

 private:
  bool CreateBesideTarget();
  bool WriteAll(std::string_view content);
  bool SyncAndMove();
  bool Report(bool succeeded);

  std::string target_;
  std::string path_;  // the temporary file
  int descriptor_ = -1;
  bool has_failed_ = false;
};

// Called on any thread with each file that could not be saved.
void SetSaveFailureHandler(std::function<void(const std::string& path)> handler);

}  // namespace quorli
