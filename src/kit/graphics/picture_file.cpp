#include "kit/graphics/picture_file.h"

#include <sys/stat.h>

#include "kit/base/files/file_system.h"

namespace quorli {

bool IsWholePath(const std::string& name) {
  return name.starts_with('/') || name.starts_with('\\');
}

std::string ResolvePath(const std::string& name) {
  return IsWholePath(name) ? name : GetWorkingDirectory() + name;
}

FileStamp ReadFileStamp(const std::string& path) {
  struct stat status;
  if (path.empty() || stat(GetFileSystem().RealPath(path).c_str(), &status) != 0) return {};
  return {status.st_size, status.st_mtim.tv_sec * INT64_C(1000000000) + status.st_mtim.tv_nsec};
}

}  // namespace quorli
