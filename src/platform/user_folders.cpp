/*
 * Finds the program's folders from environment variables, with fallbacks, and makes them private
 * to the user. The writable, memory and settings paths are worked out at the first call and then
 * stay, whatever happens to the environment later. The shared settings folders are listed anew
 * each time and are neither made nor changed.
 */
#include "platform/user_folders.h"

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <ranges>
#include <string_view>
#include <system_error>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

namespace fs = std::filesystem;

fs::path FromEnvironment(const char* variable) {
  const char* value = std::getenv(variable);
  return value ? value : "";
}

// A base folder of the desktop's conventions, which ignore relative paths.
fs::path BaseFolder(const char* variable, const char* below_home) {
  const fs::path folder = FromEnvironment(variable);
  // An unset variable gives an empty path, which isn't absolute either, so it leads below HOME
  // too.
  return folder.is_absolute() ? folder : FromEnvironment("HOME") / below_home;
}

// False also for a folder that belongs to somebody else: it can't be closed to them.
bool MakePrivate(const fs::path& folder) {
  std::error_code error;
  fs::create_directories(folder, error);
  // Doesn't follow links: a link is refused even if it points to a folder. This check also catches
  // a folder that couldn't be made.
  if (fs::symlink_status(folder, error).type() != fs::file_type::directory) return false;
  // Only the owner, or root, may change the rights, so this fails for a folder of another user.
  fs::permissions(folder, fs::perms::owner_all, error);
  return !error;
}

std::string WritablePath() {
  const fs::path temp = FromEnvironment("TEMP");
  if (temp.is_absolute()) {
    if (MakePrivate(temp / "quorle")) return temp / "quorle";
    DebugLog("%s can't be used for our files", (temp / "quorle").c_str());
  }
  const fs::path folder = BaseFolder("XDG_STATE_HOME", ".local/state") / "quorle";
  if (!MakePrivate(folder)) DebugLog("%s can't be made or closed to others", folder.c_str());
  // Returned even after a failure, which is only logged. MemoryPath returns an empty string
  // instead.
  return folder;
}

std::string MemoryPath() {
  const fs::path session = FromEnvironment("XDG_RUNTIME_DIR");
  // All users share /dev/shm, so the user's number keeps their folders apart.
  const fs::path folder = (session.is_absolute() ? session : "/dev/shm") /
                          fs::path("quorli-" + std::to_string(getuid()));
  return MakePrivate(folder) ? folder.string() : "";
}

std::string SettingsPath() {
  const fs::path folder = BaseFolder("XDG_CONFIG_HOME", ".config") / "quorli";
  if (!MakePrivate(folder)) DebugLog("%s can't be made or closed to others", folder.c_str());
  return folder;
}

}  // namespace

const std::string& GetWritablePath() {
  static const std::string path = WritablePath();
  return path;
}

const std::string& GetMemoryPath() {
  static const std::string path = MemoryPath();
  return path;
}

const std::string& GetSettingsPath() {
  static const std::string path = SettingsPath();
  return path;
}

std::vector<std::string> GetSharedSettingsPaths() {
  const char* const folders = std::getenv("XDG_CONFIG_DIRS");
  std::vector<std::string> paths;
  // An empty variable means the same as an unset one. The order of the folders is kept, as the
  // first one that knows a setting wins.
  for (const auto part :
       std::views::split(std::string_view(folders && *folders ? folders : "/etc/xdg"), ':')) {
    const fs::path folder = std::string_view(part.begin(), part.end());
    if (folder.is_absolute()) paths.push_back(folder / "quorli");
  }
  return paths;
}

}  // namespace quorli
