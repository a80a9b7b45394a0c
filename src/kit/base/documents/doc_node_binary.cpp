#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "kit/base/documents/doc_node.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// Every text is stored behind a little-endian word: its length, and in the top byte whether it is
// known to be UTF-8.
constexpr uint32_t kMaxTextLength = 0xFFFFFF;
constexpr uint32_t kUtf8Mark = 0xFF000000;
constexpr size_t kMinNodeSize = 16;

void AppendWord(uint32_t word, std::string* out) {
  for (int shift = 0; shift < 32; shift += 8) out->push_back(static_cast<char>(word >> shift));
}

bool AppendText(std::string_view text, std::string* out) {
  if (text.size() > kMaxTextLength) return false;
  // Bytes in another encoding come back only when they aren't marked.
  const uint32_t mark = IsUtf8(text) ? kUtf8Mark : 0;
  AppendWord(mark | static_cast<uint32_t>(text.size()), out);
  out->append(text);
  return true;
}

class BinaryReader {
 public:
  explicit BinaryReader(std::string_view bytes) : rest_(bytes) {}

  bool ReadNode(int depth, DocNode* node) {
    if (depth > kMaxDocumentDepth) return false;
    const auto name = ReadText(), value = ReadText(), comment = ReadText();
    const auto count = ReadWord();
    if (!name || !value || !comment || !count || *count > rest_.size() / kMinNodeSize) return false;

    node->set_name(*name);
    node->set_value(*value);
    node->set_comment(*comment);
    // A count may still promise more than the bytes turn out to hold.
    node->children().reserve(std::min(*count, 64u));
    for (uint32_t i = 0; i < *count; ++i) {
      if (!ReadNode(depth + 1, &node->AddChild({}))) return false;
    }
    return true;
  }

 private:
  std::optional<std::string_view> ReadBytes(size_t size) {
    if (size > rest_.size()) return std::nullopt;
    const std::string_view bytes = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return bytes;
  }

  std::optional<uint32_t> ReadWord() {
    const auto bytes = ReadBytes(4);
    if (!bytes) return std::nullopt;
    uint32_t word = 0;
    for (int i = 0; i < 4; ++i) word |= uint32_t{static_cast<uint8_t>((*bytes)[i])} << (8 * i);
    return word;
  }

  std::optional<std::string_view> ReadText() {
    const auto word = ReadWord();
    if (!word) return std::nullopt;
    auto text = ReadBytes(*word & kMaxTextLength);
    if (!text) return std::nullopt;
    text = UpToNul(*text);
    const bool marked = (*word & kUtf8Mark) == kUtf8Mark;
    return marked && !IsUtf8(*text) ? std::string_view() : *text;
  }

  std::string_view rest_;
};

}  // namespace

bool DocNode::ReadBinary(std::string_view bytes) {
  Clear();
  if (BinaryReader(bytes).ReadNode(1, this)) return true;
  Clear();
  return false;
}

std::string DocNode::WriteBinary() const {
  std::string bytes;
  AppendBinary(1, &bytes);
  return bytes;
}

bool DocNode::AppendBinary(int depth, std::string* out) const {
  if (depth > kMaxDocumentDepth) return false;
  if (!AppendText(name(), out) || !AppendText(value(), out) || !AppendText(comment(), out)) {
    return false;
  }
  AppendWord(static_cast<uint32_t>(children_.size()), out);
  for (const DocNode& child : children_) {
    if (!child.AppendBinary(depth + 1, out)) return false;
  }
  return true;
}

}  // namespace quorli
