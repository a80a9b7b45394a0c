#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

namespace quorli {

// A zip file that is only read. Opening it reads no more than its directory; the entries are read
// when they are asked for, by any number of threads at once.
class ZipArchive {
 public:
  struct Entry {
    uint16_t flags = 0;
    uint16_t method = 0;
    uint32_t crc = 0;
    uint32_t compressed_size = 0;
    uint32_t size = 0;
    uint64_t header_offset = 0;
  };
  // By name, with '/' between folders and in front. Folders have no entry of their own.
  using Entries = std::unordered_map<std::string, Entry>;

  // Null when the file can't be read, is damaged or holds nothing; the log says so.
  static std::unique_ptr<const ZipArchive> Open(const std::string& path);
  ~ZipArchive();
  ZipArchive(const ZipArchive&) = delete;
  ZipArchive& operator=(const ZipArchive&) = delete;

  const Entries& entries() const { return entries_; }

  // The whole content. Nothing when there is no such entry or when it is damaged, which is logged.
  std::optional<std::string> Read(const std::string& name) const;

  const std::string& path() const { return path_; }
  // Where the entry's stored bytes begin in the file. Nothing when its header is damaged.
  std::optional<uint64_t> FindData(const Entry& entry) const;

 private:
  explicit ZipArchive(const std::string& path);

  bool ReadDirectory();
  bool ReadDirectoryRecords(std::string_view records, uint64_t directory_offset, int count);
  bool ReadLocalHeaders();
  // False when the entry can't be as large as it says.
  bool AddEntry(std::string name, const Entry& entry);

  std::optional<std::string> ReadContent(const Entry& entry) const;
  std::optional<std::string> Inflate(const Entry& entry, uint64_t offset) const;
  std::optional<std::string> ReadBytes(uint64_t offset, size_t size) const;
  bool ReadAt(uint64_t offset, char* buffer, size_t size) const;

  const std::string path_;
  const int descriptor_;
  uint64_t size_ = 0;
  Entries entries_;
};

}  // namespace quorli
