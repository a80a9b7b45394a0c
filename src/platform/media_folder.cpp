/*
 * Names new files in the media folder and empties that folder. Each name joins a prefix, a number
 * from UniqueTime and an ending. Clearing removes the folder with all its content, so it has to
 * come before the first path of a run is handed out.
 */
#include "platform/media_folder.h"

#include <atomic>
#include <chrono>
#include <filesystem>
#include <system_error>

#include "kit/base/debug_log.h"
#include "platform/user_folders.h"

namespace quorli {
namespace {

std::filesystem::path MediaFolder() { return std::filesystem::path(GetWritablePath()) / "media"; }

// Milliseconds since 1970, but never the same twice.
int64_t UniqueTime() {
  static std::atomic<int64_t> last = 0;
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  const int64_t time = std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
  // With 1000 stored and the clock also at 1000, this call takes 1001. If another thread stores a
  // number first, the exchange fails, loads that number into previous and tries again.
  int64_t previous = last;
  while (!last.compare_exchange_weak(previous, std::max(time, previous + 1))) {
  }
  return std::max(time, previous + 1);
}

}  // namespace

std::string MakeMediaPath(std::string_view prefix, std::string_view ending) {
  const std::filesystem::path folder = MediaFolder();
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  // The path is returned all the same; whoever writes to it meets the failure.
  if (error) DebugLog("%s can't be made: %s", folder.c_str(), error.message().c_str());
  std::string name(prefix);
  name.append("_").append(std::to_string(UniqueTime())).append(ending);
  return folder / name;
}

void ClearMediaFolder() {
  std::error_code error;
  std::filesystem::remove_all(MediaFolder(), error);
  // Snapshots had their place beside it, and were never deleted.
  for (const auto& file : std::filesystem::directory_iterator(GetWritablePath(), error)) {
    if (file.path().filename().string().starts_with("snapshot")) std::filesystem::remove(file);
  }
  if (error) DebugLog("%s can't be emptied: %s", MediaFolder().c_str(), error.message().c_str());
}

}  // namespace quorli
