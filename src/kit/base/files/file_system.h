#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace quorli {

// An open file of some file system; only that file system knows what is behind it.
class FileHandle {
 public:
  virtual ~FileHandle() = default;
};

enum class SeekOrigin { kStart, kCurrent, kEnd };

// The position that a seek leads to, or nothing when it lies outside the file.
std::optional<int64_t> SeekTarget(int64_t offset, SeekOrigin origin, int64_t position,
                                  int64_t size);

// Every file access of the program goes through the current file system: real files at first, the
// asset archive with real files behind it once that is mounted. Code uses File below; a file system
// implements this. '\' and '/' both separate folders, also in names of real files.
class IFileSystem {
 public:
  virtual ~IFileSystem() = default;

  // Modes are those of fopen. Null when the file can't be opened.
  virtual std::unique_ptr<FileHandle> Open(const std::string& path, const char* mode) = 0;
  virtual int64_t Tell(FileHandle& file) = 0;
  // A position outside the file leaves the old one, and the answer is false.
  virtual bool Seek(FileHandle& file, int64_t offset, SeekOrigin origin) = 0;
  // Bytes read or written; fewer than asked for at the end or after an error.
  virtual size_t Read(FileHandle& file, void* buffer, size_t size) = 0;
  virtual size_t Write(FileHandle& file, const void* buffer, size_t size) = 0;
  // Whether nothing is left to read.
  virtual bool Eof(FileHandle& file) = 0;
  // False when buffered bytes could not be written; the handle is gone either way.
  virtual bool Close(std::unique_ptr<FileHandle> file) = 0;

  // Relative names are looked up here. This never changes the working folder of the process.
  virtual bool ChangeDirectory(const std::string& path) = 0;
  virtual std::string GetDirectory() = 0;

  // Where a file of this name would be written: a path that the operating system understands.
  virtual std::string RealPath(const std::string& path) = 0;
};

IFileSystem& GetFileSystem();
IFileSystem& GetStdioFileSystem();
void SetFileSystem(IFileSystem* file_system);
// Makes real files current again.
void ResetFileSystem();

// An open file of the file system that was current when it was opened.
class File {
 public:
  File() = default;
  File(const std::string& path, const char* mode);
  File(File&& other) noexcept = default;
  File& operator=(File&& other) noexcept;
  ~File() { Close(); }

  explicit operator bool() const { return handle_ != nullptr; }

  int64_t Tell() const;
  bool Seek(int64_t offset, SeekOrigin origin = SeekOrigin::kStart);
  size_t Read(void* buffer, size_t size);
  size_t Write(const void* buffer, size_t size);
  bool WriteAll(std::string_view bytes) {
    return Write(bytes.data(), bytes.size()) == bytes.size();
  }
  // The next byte, or -1 at the end.
  int GetChar();
  // One line without its line end; nothing at the end of the file.
  std::optional<std::string> GetLine();
  bool Eof() const;
  int64_t Size();
  // Everything from the present position on.
  std::string ReadRest();
  bool Close();

 private:
  IFileSystem* file_system_ = nullptr;
  std::unique_ptr<FileHandle> handle_;
};

// The whole file, or nothing when it can't be opened or read to its end.
std::optional<std::string> ReadWholeFile(const std::string& path);

// The one way to save: writes a temporary file beside the target, checks every write, syncs it and
// puts it in the target's place. After a failure, which is logged, the old file stands untouched.
bool SaveFileAtomically(const std::string& path, std::string_view content);

// Reads files that are named relative to another file. While it lives, the current folder is the
// one of `path`, for this thread only.
//
//   FileDirectoryScope scope(path);
//   File file(scope.file_name(), "rb");
class FileDirectoryScope {
 public:
  explicit FileDirectoryScope(const std::string& path);
  ~FileDirectoryScope();
  FileDirectoryScope(const FileDirectoryScope&) = delete;
  FileDirectoryScope& operator=(const FileDirectoryScope&) = delete;

  const std::string& file_name() const { return file_name_; }

 private:
  std::string file_name_;
};

// What the scope above is made of: between the two, changes of the current folder hold for the
// calling thread only, and end with the second.
void PushDirectory();
void PopDirectory();
// Changes to the folder of `path` and answers its file name; the whole path when that folder is
// missing.
std::string ChangeToFileDirectory(const std::string& path);

struct PathParts {
  std::string directory;  // without the separator that ends it
  std::string file;
};
PathParts SplitPath(std::string_view path);

// The current folder, ending in a separator.
std::string GetWorkingDirectory();
// `directory` as seen from `base`: with '/', and ending in one unless it is empty.
std::string MakeRelativePath(std::string_view directory, std::string_view base);
// A file's name as seen from the current folder, for storing it in another file.
std::string MakeWorkingRelativePath(const std::string& path);

}  // namespace quorli
