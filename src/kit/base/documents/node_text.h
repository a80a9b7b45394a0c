#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <utility>

namespace quorli {

// One of the texts of a document node. Trees have hundreds of thousands of them, nearly all short:
// up to 15 bytes are kept in place, and only a longer text has a block of memory of its own.
class NodeText {
 public:
  NodeText() = default;
  explicit NodeText(std::string_view text) {
    char* target = reinterpret_cast<char*>(words_);
    if (text.size() <= kMaxShortLength) {
      words_[1] = uint64_t{text.size()} << kTagShift;
    } else {
      target = new char[text.size()];
      words_[0] = reinterpret_cast<uintptr_t>(target);
      words_[1] = text.size() | kLong << kTagShift;
    }
    if (!text.empty()) std::memcpy(target, text.data(), text.size());
  }
  NodeText(const NodeText& other) : NodeText(other.view()) {}
  NodeText(NodeText&& other) noexcept { swap(other); }
  NodeText& operator=(NodeText other) noexcept {
    swap(other);
    return *this;
  }
  ~NodeText() {
    if (tag() == kLong) delete[] block();
  }

  std::string_view view() const {
    if (tag() != kLong) return {reinterpret_cast<const char*>(words_), tag()};
    return {block(), words_[1] & ~(kLong << kTagShift)};
  }

 private:
  static_assert(std::endian::native == std::endian::little, "The tag has to be the last byte");
  static constexpr size_t kMaxShortLength = 15;
  static constexpr int kTagShift = 56;
  static constexpr uint64_t kLong = 0xFF;

  uint64_t tag() const { return words_[1] >> kTagShift; }
  const char* block() const { return reinterpret_cast<const char*>(words_[0]); }
  void swap(NodeText& other) noexcept { std::swap(words_, other.words_); }

  // The text's bytes, or its block's address and its length. The last byte is a short text's length
  // or kLong.
  uint64_t words_[2] = {};
};

}  // namespace quorli
