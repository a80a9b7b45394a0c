/*
 * Puts an archive in front of the real files behind the common file interface. MountArchive()
 * opens the archive, hands it to the single ZipFileSystem and makes that the current file system.
 * Open() then returns an EntryFile for a name that FindEntry() knows and is only read, and a
 * handle of the real file system otherwise. The later calls on a handle ask AsEntry() which kind
 * it is and go to the entry or to real_files_. Relative names start from directory_, which
 * mounting sets to the root folder.
 */
#include "kit/base/files/zip_file_system.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "kit/base/files/current_directory.h"
#include "kit/base/files/file_system.h"
#include "kit/base/files/zip_archive.h"
#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// An open entry. Its content is unpacked when something first reads it.
class EntryFile : public FileHandle {
 public:
  EntryFile(std::shared_ptr<const ZipArchive> archive, const ZipArchive::Entries::value_type& entry)
      : archive_(std::move(archive)), name_(entry.first), size_(entry.second.size) {}

  int64_t position() const { return position_; }

  bool Seek(int64_t offset, SeekOrigin origin) {
    const auto target = SeekTarget(offset, origin, position_, size_);
    // Without a target the position stays where it was.
    if (target) position_ = *target;
    return target.has_value();
  }

  size_t Read(void* buffer, size_t size) {
    // A failed read leaves an empty text rather than nothing, so the archive is asked only once,
    // and Eof() is true from then on.
    if (!content_) content_ = archive_->Read(name_).value_or("");
    if (Eof()) return 0;
    // Eof() has just shown that the position lies before the end, so the difference is above zero.
    size = std::min<size_t>(size, content_->size() - position_);
    std::memcpy(buffer, content_->data() + position_, size);
    position_ += size;
    return size;
  }

  // A damaged entry ends as soon as that is known.
  bool Eof() const {
    return position_ >= (content_ ? static_cast<int64_t>(content_->size()) : size_);
  }

 private:
  // Shared, so that a file which is still open keeps its archive when another one is mounted.
  const std::shared_ptr<const ZipArchive> archive_;
  const std::string name_;
  // The size from the archive's listing, which lets Seek() and Eof() work before anything is
  // unpacked.
  const int64_t size_;
  int64_t position_ = 0;
  std::optional<std::string> content_;
};

EntryFile* AsEntry(FileHandle& file) { return dynamic_cast<EntryFile*>(&file); }

std::string WithSlashes(std::string path) {
  std::ranges::replace(path, '\\', '/');
  return path;
}

// `base` and the answer end in '/'. A directory that leads out at the top leaves the base as it is.
std::string ResolveDirectory(const std::string& base, const std::string& directory) {
  // A leading '/' discards the base.
  std::string result = directory.starts_with('/') ? "/" : base;
  for (const std::string& folder : SplitText(directory, '/')) {
    if (folder == ".") continue;
    if (folder != "..") {
      result += folder + '/';
    } else if (result != "/") {
      // Starts the search before the closing slash: in "/a/b/" it finds the slash at 2, and "/a/"
      // remains.
      result.erase(result.rfind('/', result.size() - 2) + 1);
    } else {
      return base;
    }
  }
  return result;
}

std::optional<FileLocation> LocateRealFile(const std::string& real_path) {
  const int descriptor = open(real_path.c_str(), O_RDONLY | O_CLOEXEC);
  if (descriptor < 0) return std::nullopt;
  // The size is where the end lies. Then the position goes back to the start for the caller. If
  // the seek fails, as on a pipe, -1 becomes a size of 0.
  const off_t size = lseek(descriptor, 0, SEEK_END);
  lseek(descriptor, 0, SEEK_SET);
  return FileLocation{descriptor, 0, static_cast<uint64_t>(std::max<off_t>(size, 0))};
}

// The archive, and real files for all that it doesn't hold.
class ZipFileSystem : public IFileSystem {
 public:
  void Mount(std::shared_ptr<const ZipArchive> archive, const std::string& root_folder,
             const std::string& writable_prefix) {
    archive_ = std::move(archive);
    // The root ends in '/', so that the prefix test in IsReal() matches whole folder names only.
    root_ = ResolveDirectory("/", WithSlashes(root_folder));
    // Loses its closing slashes, because IsWritable() looks for the separator itself. A prefix of
    // just "/" becomes empty, and then nothing is writable.
    writable_prefix_ = WithSlashes(writable_prefix);
    while (writable_prefix_.ends_with('/')) writable_prefix_.pop_back();
    directory_.Set(root_);
  }

  bool IsWritable(const std::string& path) const {
    const std::string name = WithSlashes(path);
    const size_t size = writable_prefix_.size();
    // With the prefix "/save", both "/save" and "/save/a" are writable, but "/saves/a" is not.
    return size > 0 && name.starts_with(writable_prefix_) &&
           (name.size() == size || name[size] == '/');
  }

  std::unique_ptr<FileHandle> Open(const std::string& path, const char* mode) override {
    // "r+" writes too, so it goes to the real files like "w" and "a".
    const bool reads_only = mode[0] == 'r' && !std::strchr(mode, '+');
    const auto* const entry = reads_only ? FindEntry(path) : nullptr;
    if (entry) return std::make_unique<EntryFile>(archive_, *entry);
    return real_files_.Open(RealPath(path), mode);
  }

  bool HasEntry(const std::string& path) const { return FindEntry(path) != nullptr; }

  std::optional<FileLocation> Locate(const std::string& path) {
    const auto* const entry = FindEntry(path);
    if (!entry) return LocateRealFile(RealPath(path));
    // Looked up before the archive is opened again, so a damaged header leaves no descriptor open.
    // It also gives no location, instead of falling back to a real file.
    const std::optional<uint64_t> offset = archive_->FindData(entry->second);
    if (!offset) return std::nullopt;
    const std::optional<FileLocation> archive = LocateRealFile(archive_->path());
    if (!archive) return std::nullopt;
    return FileLocation{archive->descriptor, *offset, entry->second.compressed_size};
  }

  int64_t Tell(FileHandle& file) override {
    const EntryFile* entry = AsEntry(file);
    return entry ? entry->position() : real_files_.Tell(file);
  }

  bool Seek(FileHandle& file, int64_t offset, SeekOrigin origin) override {
    EntryFile* entry = AsEntry(file);
    return entry ? entry->Seek(offset, origin) : real_files_.Seek(file, offset, origin);
  }

  size_t Read(FileHandle& file, void* buffer, size_t size) override {
    EntryFile* entry = AsEntry(file);
    return entry ? entry->Read(buffer, size) : real_files_.Read(file, buffer, size);
  }

  size_t Write(FileHandle& file, const void* buffer, size_t size) override {
    return AsEntry(file) ? 0 : real_files_.Write(file, buffer, size);
  }

  bool Eof(FileHandle& file) override {
    const EntryFile* entry = AsEntry(file);
    return entry ? entry->Eof() : real_files_.Eof(file);
  }

  bool Close(std::unique_ptr<FileHandle> file) override {
    // An entry needs no closing: its handle is freed on return. The handle must not be null.
    return AsEntry(*file) || real_files_.Close(std::move(file));
  }

  bool ChangeDirectory(const std::string& path) override {
    // Whether the folder exists isn't checked, so this succeeds for any path.
    directory_.Set(ResolveDirectory(directory_.Get(), WithSlashes(path)));
    return true;
  }

  std::string GetDirectory() override { return directory_.Get(); }

  // A name relative to a folder of the archive stands for a file in the working folder.
  std::string RealPath(const std::string& path) override {
    const std::string absolute = AbsolutePath(path);
    return real_files_.RealPath(IsReal(absolute) ? absolute : path);
  }

 private:
  std::string AbsolutePath(const std::string& path) const {
    const std::string name = WithSlashes(path);
    return name.starts_with('/') ? name : directory_.Get() + name;
  }

  bool IsReal(const std::string& absolute_path) const {
    // The writable folder is tested first, as it may lie below the root and must still be real.
    return IsWritable(absolute_path) || !absolute_path.starts_with(root_);
  }

  const ZipArchive::Entries::value_type* FindEntry(const std::string& path) const {
    // Needs a mounted archive, which is why the functions at the end compare the current file
    // system first. The pointer returned leads into the archive's map and is valid as long as the
    // archive.
    if (IsReal(AbsolutePath(path))) return nullptr;
    const auto entry = archive_->entries().find(EntryName(path));
    return entry == archive_->entries().end() ? nullptr : &*entry;
  }

  std::string EntryName(const std::string& path) const {
    const PathParts parts = SplitPath(WithSlashes(path));
    // The whole name is put in lower case, the current folder included, so an entry whose own name
    // has capitals isn't found. The root folder is part of the name.
    return LowerAscii(ResolveDirectory(directory_.Get(), parts.directory) + parts.file);
  }

  IFileSystem& real_files_ = GetStdioFileSystem();
  std::shared_ptr<const ZipArchive> archive_;
  std::string root_;
  std::string writable_prefix_;
  CurrentDirectory directory_{"/"};
};

ZipFileSystem& TheZipFileSystem() {
  // Never destroyed: files are read until the very end.
  static ZipFileSystem& file_system = *new ZipFileSystem;
  return file_system;
}

}  // namespace

bool MountArchive(const std::string& archive_path, const std::string& root_folder,
                  const std::string& writable_prefix) {
  // Resolved by the real file system, so an archive mounted earlier has no say in where the new
  // one lies.
  std::shared_ptr archive = ZipArchive::Open(GetStdioFileSystem().RealPath(archive_path));
  if (!archive) return false;
  // Mounted before it becomes current, since lookups need the archive and the root.
  TheZipFileSystem().Mount(std::move(archive), root_folder, writable_prefix);
  SetFileSystem(&TheZipFileSystem());
  return true;
}

// Before the first mount the prefix is empty, and the answer is false.
bool IsWritablePath(const std::string& path) { return TheZipFileSystem().IsWritable(path); }

bool IsMissingFromArchive(const std::string& path) {
  return &GetFileSystem() == &TheZipFileSystem() && !TheZipFileSystem().HasEntry(path);
}

std::optional<FileLocation> LocateArchiveEntry(const std::string& path) {
  if (&GetFileSystem() == &TheZipFileSystem()) return TheZipFileSystem().Locate(path);
  return LocateRealFile(GetFileSystem().RealPath(path));
}

}  // namespace quorli
