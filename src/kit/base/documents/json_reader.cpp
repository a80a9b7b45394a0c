#include <algorithm>
#include <charconv>
#include <cstdint>
#include <string>
#include <string_view>

#include "kit/base/debug_log.h"
#include "kit/base/documents/json.h"
#include "kit/base/files/file_system.h"
#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

// What may stand behind a backslash, and the character that it means.
constexpr std::string_view kEscapeCodes = "\\\"/bfnrt";
constexpr std::string_view kEscapedChars = "\\\"/\b\f\n\r\t";

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

// Services differ in how strictly they write, so commas count as blanks between members and
// elements, and a literal is whatever word stands where a value is due. Where that no longer makes
// sense, reading ends and what came before stays.
class JsonReader {
 public:
  JsonReader(std::string_view text, size_t position)
      : begin_(text.data()),
        next_(begin_ + std::min(position, text.size())),
        end_(begin_ + text.size()) {}

  size_t position() const { return next_ - begin_; }
  bool is_broken() const { return fault_ != Fault::kNone; }
  bool is_too_deep() const { return fault_ == Fault::kTooDeep; }

  // Reads an object or an array, whose elements get no name. False when there was no member, or the
  // last one has no value.
  bool ReadDocument(DocNode* target) {
    SkipSeparators();
    if (Take('{')) return ReadMembers(target);
    if (Take('[')) return ReadElements({}, target);
    GiveUp(Fault::kMalformed);
    return false;
  }

 private:
  enum class Kind { kMember, kElement };
  enum class Fault { kNone, kMalformed, kTooDeep };

  bool ReadMembers(DocNode* object) {
    if (!Enter()) return false;
    bool has_value = false;
    std::string buffer;
    std::string_view name;
    for (SkipSeparators(); Take('"') && ReadText(&name, &buffer); SkipSeparators()) {
      SkipSeparators();
      if (!Take(':')) break;
      has_value = ReadValue(name, Kind::kMember, object);
      if (!has_value) break;
    }
    Leave('}');
    return has_value;
  }

  bool ReadElements(std::string_view name, DocNode* target) {
    if (!Enter()) return false;
    while (ReadValue(name, Kind::kElement, target)) SkipSeparators();
    Leave(']');
    return true;
  }

  // False when no value stands here.
  bool ReadValue(std::string_view name, Kind kind, DocNode* parent) {
    SkipBlanks();
    const bool is_element = kind == Kind::kElement;
    const std::string_view comment = is_element ? "array" : "";
    if (Take('{')) {
      DocNode& record = Add(name, comment, parent);
      // The records of a list have the same fields, nearly always.
      if (parent->children().size() > 1) {
        record.children().reserve((&record - 1)->children().size());
      }
      ReadMembers(&record);
    } else if (Take('[')) {
      // An array within an array is a node of its own; its elements have no name.
      if (is_element) {
        ReadElements({}, &Add(name, comment, parent));
      } else {
        ReadElements(name, parent);
      }
    } else if (Take('"')) {
      std::string buffer;
      std::string_view text;
      if (!ReadText(&text, &buffer)) return false;
      Add(name, comment, parent).set_value(text);
    } else {
      return ReadLiteral(name, kind, parent);
    }
    return true;
  }

  bool ReadLiteral(std::string_view name, Kind kind, DocNode* parent) {
    const bool is_element = kind == Kind::kElement;
    const char closer = is_element ? ']' : '}';
    if (next_ == end_ || *next_ == closer) return false;
    const char* const start = next_;
    while (next_ != end_ && *next_ != ',' && *next_ != closer && !IsBlank(*next_)) ++next_;
    const std::string_view word(start, next_ - start);
    // Whatever follows the word is passed over, but not a text: there only a comma is missing.
    while (next_ != end_ && *next_ != ',' && *next_ != closer && *next_ != '"') ++next_;
    if (next_ == end_) return false;

    const bool is_null = word == "null";
    if (is_null && !is_element) return true;
    DocNode& node = Add(name, is_element ? "arrayvalue" : "value", parent);
    std::string buffer;
    if (!is_null) node.set_value(Decode(word, &buffer));
    return true;
  }

  // Reads up to the quote that ends the text.
  bool ReadText(std::string_view* text, std::string* buffer) {
    const char* const start = next_;
    while (next_ != end_ && *next_ != '"') next_ += *next_ == '\\' && next_ + 1 != end_ ? 2 : 1;
    if (next_ == end_) return false;
    *text = Decode(std::string_view(start, next_++ - start), buffer);
    return true;
  }

  // The buffer is used when the text differs from what was sent.
  static std::string_view Decode(std::string_view raw, std::string* buffer) {
    if (raw.find('\\') != std::string_view::npos) raw = *buffer = JsonUnescape(raw);
    if (!IsUtf8(raw)) raw = *buffer = WideToLocal(LocalToWide(raw));
    return raw;
  }

  static DocNode& Add(std::string_view name, std::string_view comment, DocNode* parent) {
    DocNode& node = parent->AddChild(name);
    node.set_comment(comment);
    return node;
  }

  bool Take(char c) {
    if (next_ == end_ || *next_ != c) return false;
    ++next_;
    return true;
  }

  void SkipBlanks() {
    while (next_ != end_ && IsBlank(*next_)) ++next_;
  }

  // Also passes characters outside ASCII, such as a byte-order mark.
  void SkipSeparators() {
    while (next_ != end_ &&
           (IsBlank(*next_) || *next_ == ',' || static_cast<uint8_t>(*next_) >= 0x80)) {
      ++next_;
    }
  }

  bool Enter() {
    if (depth_ == kMaxDocumentDepth) GiveUp(Fault::kTooDeep);
    ++depth_;
    return !is_too_deep();
  }

  void Leave(char closer) {
    SkipSeparators();
    if (!Take(closer) && !is_broken()) GiveUp(Fault::kMalformed);
    --depth_;
  }

  void GiveUp(Fault fault) {
    fault_ = fault;
    next_ = end_;
  }

  const char* begin_;
  const char* next_;
  const char* end_;
  int depth_ = 0;
  Fault fault_ = Fault::kNone;
};

// Moves the \u escapes that the text begins with to the output, all at once, since a character may
// take two of them. False when there is none that can be decoded; a second half without its first
// half can't.
bool DecodeUnicodeEscapes(std::string_view* text, std::string* out) {
  constexpr size_t kLength = 6;
  std::u16string units;
  std::string_view rest = *text;
  while (rest.size() >= kLength && rest.starts_with("\\u")) {
    uint16_t unit = 0;
    const char* const digits = rest.data() + 2;
    if (std::from_chars(digits, digits + 4, unit, 16).ptr == digits) break;
    if (IsLowSurrogate(unit) && (units.empty() || !IsHighSurrogate(units.back()))) break;
    if (unit != 0) units += unit;
    rest.remove_prefix(kLength);
  }
  if (rest.size() == text->size()) return false;
  out->append(WideToLocal(units));
  *text = rest;
  return true;
}

}  // namespace

bool ParseJson(std::string_view text, DocNode* target, size_t* position) {
  const size_t old_size = target->children().size();
  JsonReader reader(text, position ? *position : 0);
  const bool has_members = reader.ReadDocument(target);
  if (reader.is_too_deep()) {
    DebugLog("A JSON text with more than %d levels was refused", kMaxDocumentDepth);
    target->children().resize(old_size);
  }
  if (position) *position = reader.position();
  return has_members && !reader.is_broken();
}

bool LoadJsonFile(const std::string& path, DocNode* target) {
  File file(path, "rb");
  if (!file) return false;

  const size_t old_size = target->children().size();
  std::string text;
  bool complete = ReadTextFile(file, &text);
  if (complete && !text.empty()) {
    JsonReader reader(text, 0);
    reader.ReadDocument(target);
    complete = !reader.is_broken();
  }
  if (!complete) {
    DebugLog("%s is damaged and was not loaded", path.c_str());
    target->children().resize(old_size);
  }
  return complete;
}

std::string JsonUnescape(std::string_view text) {
  std::string plain;
  while (true) {
    const size_t backslash = text.find('\\');
    plain.append(text.substr(0, backslash));
    if (backslash == std::string_view::npos) return plain;
    text.remove_prefix(backslash);

    const size_t code = text.size() > 1 ? kEscapeCodes.find(text[1]) : std::string_view::npos;
    if (code != std::string_view::npos) {
      plain += kEscapedChars[code];
      text.remove_prefix(2);
    } else if (!DecodeUnicodeEscapes(&text, &plain)) {
      plain += '\\';
      text.remove_prefix(1);
    }
  }
}

}  // namespace quorli
