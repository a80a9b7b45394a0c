#pragma once

#include <cstdint>
#include <string>

namespace quorli {

// Whether a name says where its file is, whatever the current folder.
bool IsWholePath(const std::string& name);
// Whether a name can only mean one of the program's own files. Names that other people wrote are
// opened only then.
bool IsAssetName(const std::string& name);
// The whole path that a name means now.
std::string ResolvePath(const std::string& name);

// Tells whether a file was written since. All files that can't change, those of the asset archive,
// have the same.
struct FileStamp {
  int64_t size = -1;
  int64_t time = 0;

  friend bool operator==(const FileStamp&, const FileStamp&) = default;
};

FileStamp ReadFileStamp(const std::string& path);

}  // namespace quorli
