/*
 * Lists the entries of a zip file and unpacks single ones on demand. Open() fills entries_ from
 * the directory, or from the local headers when that fails, and hands the archive out as const.
 * Read() then looks up an entry, finds its bytes through FindData(), and stores or inflates them
 * into a string that must match the checksum. The bytes come through ReadAt(), which names the
 * offset in each request, so concurrent readers don't disturb each other through the shared
 * descriptor.
 */
#include "kit/base/files/zip_archive.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "kit/base/debug_log.h"

namespace quorli {
namespace {

constexpr std::string_view kLocalHeader = "PK\3\4";
constexpr std::string_view kDirectoryRecord = "PK\1\2";
constexpr std::string_view kDirectoryEnd = "PK\5\6";
constexpr std::string_view kDataDescriptor = "PK\7\10";

constexpr size_t kLocalHeaderSize = 30;
constexpr size_t kDirectoryRecordSize = 46;
constexpr size_t kDirectoryEndSize = 22;
constexpr size_t kLongestComment = 0xFFFF;

constexpr uint16_t kEncrypted = 1 << 0;
constexpr uint16_t kSizesBehindData = 1 << 3;

constexpr uint16_t kStored = 0;
constexpr uint16_t kDeflated = 8;

// Entries are unpacked into memory as a whole, so nothing larger belongs into an archive. Deflate
// can't shrink anything more than the ratio here.
constexpr uint64_t kLargestEntry = 256 << 20;
constexpr uint64_t kBestRatio = 1032;

constexpr size_t kPieceSize = 16384;

// Zip numbers are little-endian: the bytes 34 12 give 0x1234. They are read as unsigned, since a
// negative char would spoil the upper bits. The caller makes sure that both bytes exist.
uint16_t Word(std::string_view bytes, size_t offset) {
  const auto* data = reinterpret_cast<const unsigned char*>(bytes.data() + offset);
  return data[0] | data[1] << 8;
}

uint32_t DoubleWord(std::string_view bytes, size_t offset) {
  // The cast comes before the shift, because a Word of 0x8000 or more, shifted as an int, would
  // run into the sign bit.
  return Word(bytes, offset) | static_cast<uint32_t>(Word(bytes, offset + 2)) << 16;
}

// Local headers and directory records hold these fields in the same order.
ZipArchive::Entry ReadFields(std::string_view fields, uint64_t header_offset) {
  // `fields` begins at the flags, which is offset 6 in a local header and 8 in a directory record.
  // The four bytes at offset 4, the time and date, are skipped.
  return {.flags = Word(fields, 0),
          .method = Word(fields, 2),
          .crc = DoubleWord(fields, 8),
          .compressed_size = DoubleWord(fields, 12),
          .size = DoubleWord(fields, 16),
          .header_offset = header_offset};
}

// Where the record stands that ends the directory. A comment of any content follows it, so only the
// record whose comment reaches exactly to the end of the file is the true one.
size_t FindDirectoryEnd(std::string_view tail) {
  // Searches backwards. With a comment of 5 bytes the true record has 27 bytes left, 22 + 5. A
  // signature that merely occurs inside the comment fails this test, and the search goes on before
  // it.
  size_t end = tail.rfind(kDirectoryEnd);
  while (end != tail.npos) {
    const size_t rest = tail.size() - end;
    if (rest >= kDirectoryEndSize && rest == kDirectoryEndSize + Word(tail, end + 20)) break;
    // At position 0 the search has to stop, as end - 1 would wrap around and start again from the
    // back.
    end = end > 0 ? tail.rfind(kDirectoryEnd, end - 1) : tail.npos;
  }
  return end;
}

}  // namespace

std::unique_ptr<const ZipArchive> ZipArchive::Open(const std::string& path) {
  std::unique_ptr<ZipArchive> archive(new ZipArchive(path));
  if (archive->descriptor_ < 0) {
    DebugLog("Can't open the archive %s: %s", path.c_str(), std::strerror(errno));
    return nullptr;
  }
  // The order matters: the headers are walked only when the directory is unusable, and that walk
  // first drops what the failed attempt has added.
  const bool sound = archive->ReadDirectory() || archive->ReadLocalHeaders();
  const auto has_content = [](const auto& entry) { return entry.second.size > 0; };
  // An empty file gets this far, since ReadLocalHeaders() finds nothing wrong with it. It is
  // turned down here for having no content.
  if (!sound || std::ranges::none_of(archive->entries_, has_content)) {
    DebugLog("%s is damaged, or no zip archive with files in it", path.c_str());
    return nullptr;
  }
  return archive;
}

ZipArchive::ZipArchive(const std::string& path)
    : path_(path), descriptor_(open(path.c_str(), O_RDONLY | O_CLOEXEC)) {
  struct stat status = {};
  // When fstat fails, the size stays 0, and the archive is then treated like an empty file.
  if (descriptor_ >= 0 && fstat(descriptor_, &status) == 0) size_ = status.st_size;
}

ZipArchive::~ZipArchive() {
  if (descriptor_ >= 0) close(descriptor_);
}

// The directory at the end of the file knows all sizes, also of archives written in one go.
bool ZipArchive::ReadDirectory() {
  // The end record begins at most 22 + 65535 = 65557 bytes before the end of the file. The minimum
  // keeps the offset below from wrapping for smaller files.
  const uint64_t tail_size = std::min<uint64_t>(size_, kDirectoryEndSize + kLongestComment);
  const auto tail = ReadBytes(size_ - tail_size, tail_size);
  const size_t end = tail ? FindDirectoryEnd(*tail) : std::string::npos;
  if (end == std::string::npos) return false;

  const int count = Word(*tail, end + 10);
  const uint32_t directory_size = DoubleWord(*tail, end + 12);
  const uint32_t directory_offset = DoubleWord(*tail, end + 16);
  const auto records = ReadBytes(directory_offset, directory_size);
  entries_.reserve(count);
  return records && ReadDirectoryRecords(*records, directory_offset, count);
}

bool ZipArchive::ReadDirectoryRecords(std::string_view records, uint64_t directory_offset,
                                      int count) {
  for (; count > 0; --count) {
    // Makes the fixed fields readable. The variable part is checked further down, once its lengths
    // are known.
    if (records.size() < kDirectoryRecordSize) return false;
    const Entry entry = ReadFields(records.substr(8), DoubleWord(records, 42));
    const size_t name_size = Word(records, 28);
    const size_t record_size =
        kDirectoryRecordSize + name_size + Word(records, 30) + Word(records, 32);
    // Added up in 64 bits, so 32-bit fields can't wrap around and slip under the limit. An entry's
    // data has to end before the directory starts.
    const uint64_t data_end =
        entry.header_offset + kLocalHeaderSize + name_size + entry.compressed_size;
    const bool sound = records.starts_with(kDirectoryRecord) && record_size <= records.size() &&
                       data_end <= directory_offset;
    // substr cuts the name at the end of the records, so this is within bounds even before `sound`
    // is tested.
    std::string name(records.substr(kDirectoryRecordSize, name_size));
    if (!sound || !AddEntry(std::move(name), entry)) return false;
    records.remove_prefix(record_size);
  }
  // Bytes left over mean that the count and the size of the directory disagree.
  return records.empty();
}

// Without a sound directory the entries are still found, one behind the other.
bool ZipArchive::ReadLocalHeaders() {
  entries_.clear();
  uint64_t offset = 0;
  while (offset < size_) {
    const auto header = ReadBytes(offset, kLocalHeaderSize);
    // The first directory record ends the walk: the entries lie before it.
    if (header && header->starts_with(kDirectoryRecord)) return true;
    if (!header || !header->starts_with(kLocalHeader)) return false;

    const Entry entry = ReadFields(std::string_view(*header).substr(6), offset);
    const bool has_descriptor = entry.flags & kSizesBehindData;
    // Only a directory would tell where the data ends.
    if (has_descriptor && entry.compressed_size == 0) return false;

    const size_t name_size = Word(*header, 26);
    auto name = ReadBytes(offset + kLocalHeaderSize, name_size);
    // From here on offset points behind the data. The name had to be read before, and the test
    // below catches data that is cut off.
    offset += kLocalHeaderSize + name_size + Word(*header, 28) + entry.compressed_size;
    if (!name || offset > size_ || !AddEntry(std::move(*name), entry)) return false;
    if (has_descriptor) {
      // Its signature is optional.
      const auto start = ReadBytes(offset, kDataDescriptor.size());
      // The checksum and two sizes take 12 bytes, and the signature 4 more. At the end of the file
      // `start` is empty, which counts as no signature.
      offset += start == kDataDescriptor ? 16 : 12;
    }
  }
  return true;
}

bool ZipArchive::AddEntry(std::string name, const Entry& entry) {
  // 100 packed bytes may claim at most 103200, and none at all only 0. The product is 64 bits wide
  // and can't overflow. One entry beyond the limit fails the whole pass.
  if (entry.size > std::min(kLargestEntry, entry.compressed_size * kBestRatio)) return false;
  // Backslashes go first, so that folders written with them are recognized too: "img\a.png"
  // becomes "/img/a.png", and "img\" is skipped. Upper and lower case stay as they are. Of two
  // entries with the same name the later one wins.
  std::ranges::replace(name, '\\', '/');
  if (name.ends_with('/')) return true;
  if (!name.starts_with('/')) name.insert(0, 1, '/');
  entries_.insert_or_assign(std::move(name), entry);
  return true;
}

std::optional<std::string> ZipArchive::Read(const std::string& name) const {
  const auto entry = entries_.find(name);
  if (entry == entries_.end()) return std::nullopt;
  auto content = ReadContent(entry->second);
  if (!content) {
    DebugLog("%s: %s is damaged, encrypted or packed in an unknown way", path_.c_str(),
             name.c_str());
  }
  return content;
}

std::optional<uint64_t> ZipArchive::FindData(const Entry& entry) const {
  const auto header = ReadBytes(entry.header_offset, kLocalHeaderSize);
  if (!header || !header->starts_with(kLocalHeader)) return std::nullopt;
  // The two lengths may differ from those in the directory.
  return entry.header_offset + kLocalHeaderSize + Word(*header, 26) + Word(*header, 28);
}

std::optional<std::string> ZipArchive::ReadContent(const Entry& entry) const {
  const std::optional<uint64_t> offset = FindData(entry);
  if (!offset || (entry.flags & kEncrypted)) return std::nullopt;

  std::optional<std::string> content;
  if (entry.method == kDeflated) content = Inflate(entry, *offset);
  // Stored data is its own content, so the sizes must agree. With other methods `content` stays
  // empty, and the read fails.
  if (entry.method == kStored && entry.size == entry.compressed_size) {
    content = ReadBytes(*offset, entry.size);
  }
  if (!content) return std::nullopt;
  const auto* bytes = reinterpret_cast<const Bytef*>(content->data());
  return crc32_z(0, bytes, content->size()) == entry.crc ? content : std::nullopt;
}

std::optional<std::string> ZipArchive::Inflate(const Entry& entry, uint64_t offset) const {
  z_stream stream = {};
  // Negative: the data has no zlib header.
  if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return std::nullopt;
  // The buffer has exactly the promised size, and inflate gets no room beyond it, however much the
  // data would unpack to.
  std::string content(entry.size, '\0');
  stream.next_out = reinterpret_cast<Bytef*>(content.data());
  stream.avail_out = entry.size;

  char piece[kPieceSize];
  int result = Z_OK;
  for (size_t left = entry.compressed_size; left > 0 && result == Z_OK;) {
    const size_t size = std::min(left, kPieceSize);
    // Leaves the loop instead of returning, so that inflateEnd still frees the state. The result
    // is then still Z_OK, which counts as incomplete.
    if (!ReadAt(offset, piece, size)) break;
    stream.next_in = reinterpret_cast<Bytef*>(piece);
    stream.avail_in = size;
    result = inflate(&stream, Z_NO_FLUSH);
    offset += size;
    left -= size;
  }
  inflateEnd(&stream);
  // Both are needed: the stream may end before the buffer is full, or the buffer may fill up
  // before the stream ends.
  const bool complete = result == Z_STREAM_END && stream.avail_out == 0;
  return complete ? std::optional(std::move(content)) : std::nullopt;
}

std::optional<std::string> ZipArchive::ReadBytes(uint64_t offset, size_t size) const {
  // Checked first, so that a lying size allocates nothing.
  if (offset > size_ || size > size_ - offset) return std::nullopt;
  std::string bytes(size, '\0');
  if (!ReadAt(offset, bytes.data(), size)) return std::nullopt;
  return bytes;
}

bool ZipArchive::ReadAt(uint64_t offset, char* buffer, size_t size) const {
  while (size > 0) {
    // pread leaves the descriptor's own position alone, and it may return less than was asked for,
    // hence the loop.
    const ssize_t read = pread(descriptor_, buffer, size, offset);
    if (read < 0 && errno == EINTR) continue;
    // Zero is the end of the file. A partly filled buffer counts as a failure.
    if (read <= 0) return false;
    buffer += read;
    offset += read;
    size -= read;
  }
  return true;
}

}  // namespace quorli
