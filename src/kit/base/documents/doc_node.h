#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "kit/base/documents/node_text.h"
#include "kit/base/value_text.h"

namespace quorli {

// Readers refuse documents that are nested deeper, and savers trees that no reader would take back.
inline constexpr int kMaxDocumentDepth = 256;

// The program's one document model. Layouts, control projects, scenes, caches, the state document
// and every answer of a server are trees of these nodes while they are read or written. A node has
// a name, a text and children in order; names may repeat, which is how lists are stored. The
// comment is the XML comment before the element, or the kind of a node that came from JSON (see
// json.h).
//
// Texts are read and written only through the accessors. A view that they give lasts until the node
// is changed, and a child's address until its parent's children change.
class DocNode {
 public:
  DocNode() = default;
  explicit DocNode(std::string_view name) : name_(name) {}
  DocNode(const DocNode&) = default;
  DocNode(DocNode&&) noexcept = default;
  DocNode& operator=(const DocNode& other) { return *this = DocNode(other); }
  DocNode& operator=(DocNode&&) noexcept = default;
  ~DocNode() {
    if (!children_.empty()) DestroyChildren();
  }

  std::string_view name() const { return name_.view(); }
  std::string_view value() const { return value_.view(); }
  std::string_view comment() const { return comment_.view(); }
  void set_name(std::string_view name) { name_ = NodeText(name); }
  void set_value(std::string_view value) { value_ = NodeText(value); }
  void set_comment(std::string_view comment) { comment_ = NodeText(comment); }

  const std::vector<DocNode>& children() const { return children_; }
  std::vector<DocNode>& children() { return children_; }
  DocNode& AddChild(std::string_view name) { return children_.emplace_back(name); }
  void Clear() { *this = DocNode(); }

  // The first child of that name; it is added when there is none.
  DocNode& GetChild(std::string_view name);

  // Walks through all children of one name:
  //   for (DocNode* row = node.FindChild("row"); row; row = node.FindNextChild()) ...
  DocNode* FindChild(std::string_view name);
  DocNode* FindNextChild();

  // The first child of that name, without touching the walk above.
  const DocNode* Find(std::string_view name) const;

  // Fields of a record. A field that the node lacks leaves the target as it is.
  template <typename T>
  bool ReadField(std::string_view name, T& target) const {
    const DocNode* child = Find(name);
    if (!child) return false;
    if constexpr (std::is_same_v<T, std::string>) {
      target = child->value();
    } else {
      ReadValue(child->value(), target);
    }
    return true;
  }
  template <typename T>
  void WriteField(std::string_view name, const T& value) {
    if constexpr (std::is_convertible_v<const T&, std::string_view>) {
      GetChild(name).set_value(value);
    } else {
      GetChild(name).set_value(ValueText(value));
    }
  }

  // Files in the XML or the binary form, which Load tells apart by itself. A file that is damaged
  // is refused with a line in the log, and the node is then as before.
  bool Load(const std::string& path);
  enum class Form { kXml, kXmlWithUtf8Mark, kBinary };
  bool Save(const std::string& path, Form form) const;

  // The XML form in memory. Reading takes the first element of the text; what can't be read leaves
  // the node empty.
  bool ReadXml(std::string_view text);
  std::string WriteXml(int indent = 0) const;

  // The binary form without the two bytes that mark its files.
  bool ReadBinary(std::string_view bytes);
  std::string WriteBinary() const;

 private:
  void DestroyChildren();
  DocNode* FindFrom(size_t start, std::string_view name);
  // These answer whether the same tree could be read back from what they append.
  bool AppendXml(int indent, int depth, std::string* out) const;
  bool AppendBinary(int depth, std::string* out) const;

  NodeText name_;
  NodeText value_;
  NodeText comment_;
  int32_t cursor_ = -1;  // the child that FindChild or FindNextChild found last
  // The last member, so that a node can take the place of its parent.
  std::vector<DocNode> children_;
};

std::string UnescapeXml(std::string_view text);

}  // namespace quorli
