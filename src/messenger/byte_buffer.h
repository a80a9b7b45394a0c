#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

namespace quorli {

// Builds the chat server's messages: bytes, numbers of four bytes, the lowest first, and texts with
// a NUL behind them.
class ByteWriter {
 public:
  ByteWriter& WriteByte(uint8_t value);
  ByteWriter& WriteInt(int32_t value);
  // Up to the text's first NUL, if it has one.
  ByteWriter& WriteString(std::string_view text);

  const std::string& bytes() const { return bytes_; }

 private:
  std::string bytes_;
};

// Reads them. Past the end everything is 0 or empty, and IsValid tells of it.
class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes) : bytes_(bytes) {}

  uint8_t ReadByte();
  int32_t ReadInt();
  std::string ReadString();

  bool IsAtEnd() const { return bytes_.empty(); }
  bool IsValid() const { return is_valid_; }

 private:
  std::string_view Take(size_t count);

  std::string_view bytes_;
  bool is_valid_ = true;
};

}  // namespace quorli
