#include "messenger/byte_buffer.h"

namespace quorli {

ByteWriter& ByteWriter::WriteByte(uint8_t value) {
  bytes_.push_back(static_cast<char>(value));
  return *this;
}

ByteWriter& ByteWriter::WriteInt(int32_t value) {
  for (int shift = 0; shift < 32; shift += 8) {
    WriteByte(static_cast<uint8_t>(static_cast<uint32_t>(value) >> shift));
  }
  return *this;
}

ByteWriter& ByteWriter::WriteString(std::string_view text) {
  bytes_.append(text.substr(0, text.find('\0'))).push_back('\0');
  return *this;
}

uint8_t ByteReader::ReadByte() {
  const std::string_view byte = Take(1);
  return byte.empty() ? 0 : static_cast<uint8_t>(byte[0]);
}

int32_t ByteReader::ReadInt() {
  uint32_t value = 0;
  int shift = 0;
  for (const char byte : Take(4)) {
    value |= uint32_t{static_cast<uint8_t>(byte)} << shift;
    shift += 8;
  }
  return static_cast<int32_t>(value);
}

std::string ByteReader::ReadString() {
  const std::string_view text = Take(bytes_.find('\0'));
  Take(1);
  return std::string(text);
}

std::string_view ByteReader::Take(size_t count) {
  if (count > bytes_.size()) {
    is_valid_ = false;
    bytes_ = {};
    return {};
  }
  const std::string_view taken = bytes_.substr(0, count);
  bytes_.remove_prefix(count);
  return taken;
}

}  // namespace quorli
