#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace quorli {

// Builds the chat server's messages: bytes, numbers of four bytes, the lowest first, and texts with
// a NUL behind them.
class ByteWriter {
 public:
  ByteWriter& WriteByte(uint8_t value);
  ByteWriter& WriteInt(int32_t value);
  // Up to the text's first NUL, if it has one.
  ByteWriter& WriteString(std::string_view text);
  // The same in units of two bytes.
  ByteWriter& WriteString(std::u16string_view text);
  ByteWriter& Append(std::string_view bytes);

  const std::string& bytes() const { return bytes_; }

 private:
  std::string bytes_;
};

// Reads them. Past the end everything is 0 or empty, and IsValid tells of it.
class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes) : all_(bytes), bytes_(bytes) {}

  uint8_t ReadByte();
  int32_t ReadInt();
  std::string ReadString();
  std::u16string ReadWideString();
  // Returns fewer bytes if fewer are left.
  std::string_view ReadBytes(size_t count);
  // Up to the next LF, CR LF or NUL. What exceeds `max_size` is skipped.
  std::string_view ReadLine(size_t max_size = std::string_view::npos);

  // Positions are clamped to the buffer.
  void Seek(ptrdiff_t position);
  void Skip(ptrdiff_t count) { Seek(static_cast<ptrdiff_t>(position()) + count); }
  void SeekFromEnd(ptrdiff_t count) { Seek(std::ssize(all_) - count); }
  size_t position() const { return all_.size() - bytes_.size(); }

  bool IsAtEnd() const { return bytes_.empty(); }
  bool IsValid() const { return is_valid_; }

 private:
  std::string_view Take(size_t count);

  std::string_view all_;
  std::string_view bytes_;  // not yet read
  bool is_valid_ = true;
};

}  // namespace quorli
