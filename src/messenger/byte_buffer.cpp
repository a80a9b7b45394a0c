/*
 * Writes and reads the fields of messages in a flat run of bytes. The typed reads go through Take,
 * which shortens the view bytes_; the first one to ask for too much empties the rest and clears
 * is_valid_ for good, so a caller can read several fields in a row and check IsValid once. The
 * reader only holds views, so the bytes must outlive it and the views it returns.
 */
#include "messenger/byte_buffer.h"

#include <algorithm>

namespace quorli {

ByteWriter& ByteWriter::WriteByte(uint8_t value) {
  bytes_.push_back(static_cast<char>(value));
  return *this;
}

ByteWriter& ByteWriter::WriteInt(int32_t value) {
  for (int shift = 0; shift < 32; shift += 8) {
    // 0x01020304 goes out as 04 03 02 01.
    WriteByte(static_cast<uint8_t>(static_cast<uint32_t>(value) >> shift));
  }
  return *this;
}

ByteWriter& ByteWriter::WriteString(std::string_view text) {
  bytes_.append(text.substr(0, text.find('\0'))).push_back('\0');
  return *this;
}

ByteWriter& ByteWriter::WriteString(std::u16string_view text) {
  for (const char16_t unit : text.substr(0, text.find(u'\0'))) {
    WriteByte(static_cast<uint8_t>(unit)).WriteByte(static_cast<uint8_t>(unit >> 8));
  }
  return WriteByte(0).WriteByte(0);
}

ByteWriter& ByteWriter::Append(std::string_view bytes) {
  bytes_.append(bytes);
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
  // Without a NUL, find returns npos, more than can be left, so Take fails and the text is empty.
  const std::string_view text = Take(bytes_.find('\0'));
  Take(1);
  return std::string(text);
}

std::u16string ByteReader::ReadWideString() {
  std::u16string text;
  // Ends well only at a zero unit. If the bytes run out first, what was gathered is dropped.
  for (std::string_view bytes; !(bytes = Take(2)).empty();) {
    const auto unit = static_cast<char16_t>(uint8_t(bytes[0]) | uint8_t(bytes[1]) << 8);
    if (unit == 0) return text;
    text += unit;
  }
  return {};
}

std::string_view ByteReader::ReadBytes(size_t count) {
  // Asks for no more than is left, so a short read doesn't make the reader invalid.
  return Take(std::min(count, bytes_.size()));
}

std::string_view ByteReader::ReadLine(size_t max_size) {
  // The length of 2 is given because a plain literal would end at its NUL. Without a line end,
  // npos takes all the rest.
  std::string_view line = ReadBytes(bytes_.find_first_of(std::string_view("\n\0", 2)));
  if (ReadBytes(1) == "\n" && line.ends_with('\r')) line.remove_suffix(1);
  return line.substr(0, max_size);
}

void ByteReader::Seek(ptrdiff_t position) {
  // Goes back over bytes already read, but doesn't make a failed reader valid again.
  bytes_ = all_.substr(std::clamp<ptrdiff_t>(position, 0, std::ssize(all_)));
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
