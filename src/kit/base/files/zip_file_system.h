#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace quorli {

// Mounts the asset archive: from now on names are looked up in it first, under `root_folder`, in
// lower case. Paths below `writable_prefix`, other absolute paths, files opened for writing and
// names that the archive lacks are real files. False, changing nothing, when the archive can't be
// read or is empty.
bool MountArchive(const std::string& archive_path, const std::string& root_folder,
                  const std::string& writable_prefix);

// Whether the path lies in the writable folder that was given to MountArchive.
bool IsWritablePath(const std::string& path);

// Whether an archive is mounted that lacks the name, so that opening it would try a real file.
bool IsMissingFromArchive(const std::string& path);

// Where the bytes of a file lie, for a library that reads through a descriptor. Those of a deflated
// entry are the packed ones.
struct FileLocation {
  int descriptor = -1;  // a new one, which the caller closes
  uint64_t offset = 0;
  uint64_t size = 0;
};
// In the archive, or else among the real files.
std::optional<FileLocation> LocateArchiveEntry(const std::string& path);

}  // namespace quorli
