/*
 * Routes file access through one replaceable file system and offers path helpers on top of it. A
 * File remembers the file system that opened it and forwards each operation there, while a File
 * without a handle answers with a harmless default. FileDirectoryScope pairs PushDirectory and
 * PopDirectory around a change of folder, so relative names can be resolved beside another file.
 * The path functions only work on strings, apart from those that ask for or change the current
 * folder.
 */
#include "kit/base/files/file_system.h"

#include <algorithm>
#include <atomic>

#include "kit/base/files/file_count.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

thread_local int t_closed_files = 0;

// Null for real files.
std::atomic<IFileSystem*> current_file_system;

constexpr std::string_view kSeparators = "\\/";

std::string ComparableDirectory(std::string_view directory) {
  std::string result(directory);
  std::replace(result.begin(), result.end(), '\\', '/');
  if (!result.empty() && !result.ends_with('/')) result += '/';
  return result;
}

}  // namespace

std::optional<int64_t> SeekTarget(int64_t offset, SeekOrigin origin, int64_t position,
                                  int64_t size) {
  const int64_t start = origin == SeekOrigin::kStart     ? 0
                        : origin == SeekOrigin::kCurrent ? position
                                                         : size;
  // Compared before adding, so that a huge offset can't overflow the sum. At position 40 of 100
  // bytes, offsets from -40 to 60 pass; the end itself is a valid target.
  if (offset < -start || offset > size - start) return std::nullopt;
  return start + offset;
}

IFileSystem& GetFileSystem() {
  // Loaded once, so that the pointer tested is also the one used if another thread switches in
  // between.
  IFileSystem* current = current_file_system;
  return current ? *current : GetStdioFileSystem();
}

// The caller keeps ownership. Open Files hold this pointer too, so the object must outlive them.
void SetFileSystem(IFileSystem* file_system) { current_file_system = file_system; }

void ResetFileSystem() { current_file_system = nullptr; }

File::File(const std::string& path, const char* mode)
    : file_system_(&GetFileSystem()), handle_(file_system_->Open(path, mode)) {}

File& File::operator=(File&& other) noexcept {
  if (this == &other) return *this;
  // The old handle has to be closed by its own file system, before file_system_ is overwritten.
  Close();
  file_system_ = other.file_system_;
  handle_ = std::move(other.handle_);
  return *this;
}

int64_t File::Tell() const { return handle_ ? file_system_->Tell(*handle_) : -1; }

bool File::Seek(int64_t offset, SeekOrigin origin) {
  return handle_ && file_system_->Seek(*handle_, offset, origin);
}

size_t File::Read(void* buffer, size_t size) {
  return handle_ ? file_system_->Read(*handle_, buffer, size) : 0;
}

size_t File::Write(const void* buffer, size_t size) {
  return handle_ ? file_system_->Write(*handle_, buffer, size) : 0;
}

int File::GetChar() {
  // Unsigned, so that a byte 0xFF gives 255 and is not mistaken for the end.
  unsigned char next;
  return Read(&next, 1) == 1 ? next : -1;
}

std::optional<std::string> File::GetLine() {
  int next = GetChar();
  // Only an end before the first byte gives nothing: an empty line gives "", and a last line
  // without a line end is still returned.
  if (next < 0) return std::nullopt;
  std::string line;
  for (; next >= 0 && next != '\n'; next = GetChar()) line += static_cast<char>(next);
  if (line.ends_with('\r')) line.pop_back();
  return line;
}

bool File::Eof() const { return !handle_ || file_system_->Eof(*handle_); }

int64_t File::Size() {
  const int64_t position = Tell();
  if (!Seek(0, SeekOrigin::kEnd)) return 0;
  const int64_t size = Tell();
  // Measuring moves the position to the end, so it is put back here.
  Seek(position);
  return size;
}

std::string File::ReadRest() {
  std::string rest(std::max<int64_t>(Size() - Tell(), 0), '\0');
  // Cuts the string to what was really read. For a closed File, 0 - (-1) asks for one byte, Read
  // gives none, and the result is empty.
  rest.resize(Read(rest.data(), rest.size()));
  return rest;
}

bool File::Close() {
  // Closing twice is harmless and counts once. The destructor drops the result, so whoever writes
  // must call Close to learn of a failure.
  if (!handle_) return true;
  ++t_closed_files;
  return file_system_->Close(std::move(handle_));
}

int GetClosedFileCount() { return t_closed_files; }

std::optional<std::string> ReadWholeFile(const std::string& path) {
  File file(path, "rb");
  if (!file) return std::nullopt;
  std::string content = file.ReadRest();
  if (static_cast<int64_t>(content.size()) < file.Size()) return std::nullopt;
  return content;
}

FileDirectoryScope::FileDirectoryScope(const std::string& path) {
  // Must come before the change of folder, so that the pop undoes it.
  PushDirectory();
  file_name_ = ChangeToFileDirectory(path);
}

FileDirectoryScope::~FileDirectoryScope() { PopDirectory(); }

std::string ChangeToFileDirectory(const std::string& path) {
  PathParts parts = SplitPath(path);
  // Without that folder the bare name would mean some other file.
  if (!parts.directory.empty() && !GetFileSystem().ChangeDirectory(parts.directory)) return path;
  return std::move(parts.file);
}

PathParts SplitPath(std::string_view path) {
  const size_t separator = path.find_last_of(kSeparators);
  if (separator == std::string_view::npos) return {"", std::string(path)};
  // The root folder is nothing but its separator.
  const size_t directory_length = std::max<size_t>(separator, 1);
  // "dir/a" gives "dir" and "a", while "/a" gives "/" and "a".
  return {std::string(path.substr(0, directory_length)), std::string(path.substr(separator + 1))};
}

std::string GetWorkingDirectory() {
  std::string directory = GetFileSystem().GetDirectory();
  if (directory.empty() || kSeparators.find(directory.back()) == kSeparators.npos) directory += '/';
  return directory;
}

std::string MakeRelativePath(std::string_view directory, std::string_view base) {
  const std::string target = ComparableDirectory(directory);
  const std::string start = ComparableDirectory(base);
  const size_t difference =
      std::mismatch(start.begin(), start.end(), target.begin(), target.end()).first - start.begin();
  // Both paths share the folders that end before the first difference.
  const size_t last_shared = start.rfind('/', difference - 1);
  // If the first characters differ, difference - 1 has wrapped round and rfind searched all of
  // start, so its answer must not count. From base "/a/bc" to "/a/bd" the difference is at 4, the
  // last shared separator at 2, and shared is 3: the common "b" is no folder. The result is
  // "../bd/".
  const size_t shared = difference == 0 || last_shared == start.npos ? 0 : last_shared + 1;

  std::string result;
  // ComparableDirectory ended each path with '/', so the separators left in start count the
  // folders to climb.
  for (auto folders = std::count(start.begin() + shared, start.end(), '/'); folders > 0;
       --folders) {
    result += "../";
  }
  for (size_t i = shared; i < target.size(); ++i) {
    // Doubled separators shrink to one. Testing i == shared first also keeps target[i - 1] from
    // being read at index 0.
    const bool empty_folder = target[i] == '/' && (i == shared || target[i - 1] == '/');
    if (!empty_folder) result += target[i];
  }
  return result;
}

std::string MakeWorkingRelativePath(const std::string& path) {
  const bool is_relative = path.empty() || kSeparators.find(path.front()) == kSeparators.npos;
  if (is_relative) return path;
  const PathParts parts = SplitPath(path);
  // From "/w/", the path "/w/img/a.png" becomes "img/" plus "a.png".
  return MakeRelativePath(parts.directory, GetWorkingDirectory()) + parts.file;
}

}  // namespace quorli
