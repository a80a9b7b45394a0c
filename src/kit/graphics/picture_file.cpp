/*
 * Sorts names of picture files into whole paths and names of the program's own, and stamps files
 * by size and time.
 */
#include "kit/graphics/picture_file.h"

#include <sys/stat.h>

#include "kit/base/files/file_system.h"

namespace quorli {

bool IsWholePath(const std::string& name) {
  return name.starts_with('/') || name.starts_with('\\');
}

bool IsAssetName(const std::string& name) {
  // The length 3 makes the zero byte one of the characters searched for.
  const bool leads_away = IsWholePath(name) || name.find("..") != name.npos ||
                          name.find_first_of(std::string_view("\\:\0", 3)) != name.npos;
  return !name.empty() && !leads_away;
}

std::string ResolvePath(const std::string& name) {
  return IsWholePath(name) ? name : GetWorkingDirectory() + name;
}

FileStamp ReadFileStamp(const std::string& path) {
  struct stat status;
  // On failure the size stays -1, which no real file has.
  if (path.empty() || stat(GetFileSystem().RealPath(path).c_str(), &status) != 0) return {};
  return {status.st_size, status.st_mtim.tv_sec * INT64_C(1000000000) + status.st_mtim.tv_nsec};
}

}  // namespace quorli
