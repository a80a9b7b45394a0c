/*
 * Turns a tree of DocNodes into JSON text and saves it. JsonWriter walks the tree recursively and
 * appends to one string: WriteDocument settles the outermost brackets, WriteChildren groups
 * children by name, and WriteArray and WriteValue lead back into it for deeper levels. Open and
 * Close keep the depth, which sets the indentation and is checked against the limit. Node comments
 * decide what becomes an array and which texts may go unquoted. A tree beyond the limit yields an
 * empty string, which SaveJsonFile takes as a failure.
 */
#include <algorithm>
#include <atomic>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "kit/base/debug_log.h"
#include "kit/base/documents/json.h"
#include "kit/base/files/file_system.h"
#include "kit/base/string_list.h"

namespace quorli {
namespace {

std::atomic<bool> g_pretty_print = false;

// The word may stand anywhere, so a comment such as "item value" makes a node a literal and, by
// IsElement, an element too.
bool IsLiteral(const DocNode& node) {
  return node.comment().find("value") != std::string_view::npos;
}

bool IsElement(const DocNode& node) { return !node.comment().empty() && node.comment() != "value"; }

// Elements of an array within an array have no name.
bool HoldsElements(const DocNode& node) {
  // Callers make sure that there are children: all_of is true for none, and front() needs one. A
  // lone unnamed child counts only if its comment marks it as an element.
  const std::vector<DocNode>& children = node.children();
  return std::ranges::all_of(children, [](const DocNode& child) { return child.name().empty(); }) &&
         (children.size() > 1 || IsElement(children.front()));
}

void AppendEscaped(std::string_view text, std::string* out) {
  constexpr std::string_view kHexDigits = "0123456789ABCDEF";
  size_t start = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    // Unsigned, so that bytes from 0x80 up, as in UTF-8, compare above ' ' and are copied
    // unchanged.
    const uint8_t c = text[i];
    if (c >= ' ' && c != '"' && c != '\\' && c != '/') continue;
    out->append(text, start, i - start);
    start = i + 1;
    *out += '\\';
    switch (c) {
      case '\b':
        *out += 'b';
        break;
      case '\f':
        *out += 'f';
        break;
      case '\n':
        *out += 'n';
        break;
      case '\r':
        *out += 'r';
        break;
      case '\t':
        *out += 't';
        break;
      default:
        if (c >= ' ') {
          *out += static_cast<char>(c);
        } else {
          out->append("u00").append({kHexDigits[c >> 4], kHexDigits[c & 15]});
        }
    }
  }
  out->append(text, start);
}

void AppendQuoted(std::string_view text, std::string* out) {
  *out += '"';
  AppendEscaped(text, out);
  *out += '"';
}

// A literal's text stands for itself, but nothing else may slip out of its quotes that way.
void AppendLeaf(const DocNode& node, std::string* out) {
  const auto is_plain = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '-' ||
           c == '+' || c == '.';
  };
  // An empty literal passes this test and becomes null, while a literal "1,2" fails at the comma
  // and is quoted.
  if (!IsLiteral(node) || !std::ranges::all_of(node.value(), is_plain)) {
    AppendQuoted(node.value(), out);
  } else {
    out->append(node.value().empty() ? "null" : node.value());
  }
}

class JsonWriter {
 public:
  // False when no reader would take a text that is nested so deeply.
  bool WriteDocument(const DocNode& node) {
    if (node.name().empty() && !node.children().empty()) {
      WriteChildren(node, /*is_array=*/HoldsElements(node));
    } else {
      out_ += '{';
      if (!node.name().empty() || !node.value().empty()) {
        // These braces bypass Open: they indent what is inside but don't count towards the depth
        // limit.
        ++outer_levels_;
        BreakLine();
        WriteMember(node);
        --outer_levels_;
        BreakLine();
      }
      out_ += '}';
    }
    return !is_too_deep_;
  }

  std::string& text() { return out_; }

 private:
  void WriteMember(const DocNode& node) {
    AppendQuoted(node.name(), &out_);
    out_ += ':';
    WriteValue(node);
  }

  void WriteValue(const DocNode& node) {
    if (node.children().empty()) {
      AppendLeaf(node, &out_);
    } else {
      WriteChildren(node, /*is_array=*/IsElement(node) && HoldsElements(node));
    }
  }

  void WriteChildren(const DocNode& node, bool is_array) {
    // Children of one name are one array, which stands where the first of them does.
    std::unordered_map<std::string_view, std::vector<const DocNode*>> by_name;
    by_name.reserve(node.children().size());
    for (const DocNode& child : node.children()) by_name[child.name()].push_back(&child);
    // HoldsElements was true for this node, so all its children are unnamed and this one group has
    // them in order.
    if (is_array) return WriteArray(by_name[{}]);

    if (!Open('{')) return;
    for (const DocNode& child : node.children()) {
      const std::vector<const DocNode*>& same = by_name[child.name()];
      // Children a, b, a come out as a, with an array of two, and then b: the second a has already
      // gone out with the first.
      if (same.front() != &child) continue;
      if (&child != &node.children().front()) out_ += ',';
      BreakLine();
      // A single child that is marked as an element still gets brackets, so an array of one stays
      // an array.
      if (same.size() == 1 && !IsElement(child)) {
        WriteMember(child);
      } else {
        AppendQuoted(child.name(), &out_);
        out_ += ':';
        WriteArray(same);
      }
    }
    Close('}');
  }

  void WriteArray(std::span<const DocNode* const> elements) {
    if (!Open('[')) return;
    // An empty array is kept as an element without a text.
    const DocNode& first = *elements.front();
    const bool is_empty = elements.size() == 1 && first.value().empty() && first.children().empty();
    for (size_t i = 0; i < elements.size() && !is_empty; ++i) {
      if (i > 0) out_ += ',';
      BreakLine();
      WriteValue(*elements[i]);
    }
    Close(']');
  }

  bool Open(char bracket) {
    out_ += bracket;
    // Once set, the flag makes every later Open fail. The caller must then return without Close,
    // because depth_ was not raised.
    is_too_deep_ = is_too_deep_ || depth_ == kMaxDocumentDepth;
    if (!is_too_deep_) ++depth_;
    return !is_too_deep_;
  }

  void Close(char bracket) {
    // Lowered before the line break, so that the bracket lines up with the line that opened it. An
    // empty array stays [] on one line.
    --depth_;
    if (out_.back() != '[') BreakLine();
    out_ += bracket;
  }

  void BreakLine() {
    if (is_pretty_) out_.append("\r\n").append(2 * std::max(outer_levels_ + depth_, 0), ' ');
  }

  std::string out_;
  // Read once, so that a switch during the writing can't mix two layouts in one text.
  const bool is_pretty_ = g_pretty_print;
  int outer_levels_ = 0;  // the braces around a named root
  int depth_ = 0;
  bool is_too_deep_ = false;
};

}  // namespace

std::string WriteJson(const DocNode& node) {
  JsonWriter writer;
  if (writer.WriteDocument(node)) return std::move(writer.text());
  DebugLog("A document with more than %d levels was not written as JSON", kMaxDocumentDepth);
  return {};
}

bool SaveJsonFile(const std::string& path, const DocNode& node, bool utf8_mark) {
  const std::string text = WriteJson(node);
  // Even an empty document gives braces, so an empty text means that the tree was too deep, and
  // the old file is left alone.
  return !text.empty() && SaveFileAtomically(path, utf8_mark ? WithUtf8Mark(text) : text);
}

void SetJsonPrettyPrint(bool on) { g_pretty_print = on; }

std::string JsonEscape(std::string_view text) {
  std::string escaped;
  AppendEscaped(text, &escaped);
  return escaped;
}

}  // namespace quorli
