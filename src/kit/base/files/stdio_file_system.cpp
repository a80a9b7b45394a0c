#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "kit/base/files/current_directory.h"
#include "kit/base/files/file_system.h"

namespace quorli {
namespace {

// The absolute path without links and ".."; empty when there is no such file.
std::string CanonicalPath(const std::string& path) {
  std::error_code missing;
  return std::filesystem::canonical(path, missing).string();
}

struct CloseStream {
  void operator()(std::FILE* stream) const { std::fclose(stream); }
};

struct RealFile : FileHandle {
  std::unique_ptr<std::FILE, CloseStream> stream;
  bool writable = false;

  int64_t Size() const {
    if (writable) std::fflush(stream.get());
    struct stat status = {};
    return fstat(fileno(stream.get()), &status) == 0 ? status.st_size : 0;
  }
};

std::FILE* StreamOf(FileHandle& file) { return static_cast<RealFile&>(file).stream.get(); }

class StdioFileSystem : public IFileSystem {
 public:
  std::unique_ptr<FileHandle> Open(const std::string& path, const char* mode) override {
    // 'e': programs that we start don't inherit the file.
    const std::string real_mode = std::string(mode) + 'e';
    const std::string real_path = RealPath(path);
    if (*mode == 'r' && !IsRegularFile(real_path)) return nullptr;
    auto file = std::make_unique<RealFile>();
    file->stream.reset(std::fopen(real_path.c_str(), real_mode.c_str()));
    file->writable = std::strpbrk(mode, "wa+") != nullptr;
    if (!file->stream) return nullptr;
    return file;
  }

  int64_t Tell(FileHandle& file) override { return ftello(StreamOf(file)); }

  bool Seek(FileHandle& file, int64_t offset, SeekOrigin origin) override {
    const auto target = SeekTarget(offset, origin, Tell(file), static_cast<RealFile&>(file).Size());
    return target && fseeko(StreamOf(file), *target, SEEK_SET) == 0;
  }

  size_t Read(FileHandle& file, void* buffer, size_t size) override {
    return std::fread(buffer, 1, size, StreamOf(file));
  }

  size_t Write(FileHandle& file, const void* buffer, size_t size) override {
    return std::fwrite(buffer, 1, size, StreamOf(file));
  }

  bool Eof(FileHandle& file) override {
    std::FILE* stream = StreamOf(file);
    const int next = std::getc(stream);
    return next == EOF || std::ungetc(next, stream) == EOF;
  }

  bool Close(std::unique_ptr<FileHandle> file) override {
    std::FILE* stream = static_cast<RealFile&>(*file).stream.release();
    const bool failed_before = std::ferror(stream) != 0;
    return std::fclose(stream) == 0 && !failed_before;
  }

  bool ChangeDirectory(const std::string& path) override {
    std::string directory = CanonicalPath(RealPath(path));
    std::error_code missing;
    if (!std::filesystem::is_directory(directory, missing)) return false;
    directory_.Set(std::move(directory));
    return true;
  }

  std::string GetDirectory() override { return directory_.Get(); }

  std::string RealPath(const std::string& path) override {
    std::string real = path;
    std::replace(real.begin(), real.end(), '\\', '/');
    return real.starts_with('/') ? real : directory_.Get() + '/' + real;
  }

 private:
  // The operating system opens folders like files, and only reading them fails.
  // A pipe or a terminal could keep its reader waiting forever, and the names of pictures come with
  // other people's messages.
  static bool IsRegularFile(const std::string& path) {
    struct stat status = {};
    return stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode);
  }

  CurrentDirectory directory_{CanonicalPath(".")};
};

}  // namespace

IFileSystem& GetStdioFileSystem() {
  // Never destroyed: files are saved until the very end.
  static IFileSystem& file_system = *new StdioFileSystem;
  return file_system;
}

}  // namespace quorli
