#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace quorli {

static_assert(std::endian::native == std::endian::little, "The files are copied as they lie.");

// Reads the little-endian values of the engine's files. A value is an integer, or a float or a
// struct of nothing but floats; floats must be finite. After the first failure every read fails and
// returns zeros, so a reader may read a whole record and ask ok() once.
class BinaryReader {
 public:
  explicit BinaryReader(std::string_view bytes) : rest_(bytes) {}

  bool ok() const { return ok_; }
  size_t remaining() const { return rest_.size(); }

  template <typename T>
  T Read() {
    T value{};
    Copy(&value, 1);
    return value;
  }

  // Checks the count against the bytes that are left before it allocates anything.
  template <typename T>
  std::vector<T> ReadArray(size_t count) {
    if (count > remaining() / sizeof(T)) Fail();
    std::vector<T> values(ok_ ? count : 0);
    Copy(values.data(), values.size());
    return values;
  }

  template <typename T>
  void ReadInto(std::span<T> values) {
    Copy(values.data(), values.size());
  }

  // A 16-bit length and that many bytes. The text ends at the first NUL among them.
  std::string ReadString() {
    const std::string_view text = Take(Read<uint16_t>());
    return std::string(text.substr(0, text.find('\0')));
  }

 protected:
  std::string_view Take(size_t size) {
    if (size > remaining()) Fail();
    const std::string_view taken = rest_.substr(0, size);
    rest_.remove_prefix(taken.size());
    return taken;
  }

 private:
  void Fail() {
    ok_ = false;
    rest_ = {};
  }

  template <typename T>
  void Copy(T* values, size_t count) {
    static_assert(std::is_trivially_copyable_v<T>);
    const std::string_view bytes = Take(count * sizeof(T));
    if constexpr (!std::is_integral_v<T>) {
      static_assert(sizeof(T) % sizeof(float) == 0);
      for (size_t offset = 0; offset < bytes.size(); offset += sizeof(float)) {
        float number;
        std::memcpy(&number, &bytes[offset], sizeof number);
        if (!std::isfinite(number)) return Fail();
      }
    }
    if (!bytes.empty()) std::memcpy(values, bytes.data(), bytes.size());
  }

  std::string_view rest_;
  bool ok_ = true;
};

// Writes what BinaryReader reads. It fails when a count or a text doesn't fit its field.
class BinaryWriter {
 public:
  bool ok() const { return ok_; }
  const std::string& bytes() const { return bytes_; }
  void Fail() { ok_ = false; }

  template <typename T>
  void Write(const T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    bytes_.append(reinterpret_cast<const char*>(&value), sizeof value);
  }

  template <typename Field>
  void WriteCount(size_t count) {
    if (static_cast<size_t>(static_cast<Field>(count)) != count) Fail();
    Write(static_cast<Field>(count));
  }

  template <typename Range>
  void WriteArray(const Range& values) {
    for (const auto& value : values) Write(value);
  }

  void WriteString(std::string_view text) {
    WriteCount<uint16_t>(text.size());
    bytes_ += text;
  }

 protected:
  std::string bytes_;

 private:
  bool ok_ = true;
};

}  // namespace quorli
