#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/value_text.h"

namespace quorli {

class File;

// The program's one document model. Layouts, control projects, scenes, caches, the state document and
// every answer of a server are trees of these nodes while they are read or written. A node has a name,
// a text and children in order; names may repeat, which is how lists are stored. The comment is the
// XML comment before the element, or the kind of a node that came from JSON (see json.h).
//
// Texts are read and written only through the accessors. A view that they give lasts until the node
// is changed, and a child's address until its parent's children change.
class DocNode {
 public:
  DocNode() = default;
  explicit DocNode(std::string_view name) { set_name(name); }

  std::string_view name() const { return name_; }
  std::string_view value() const { return value_; }
  std::string_view comment() const { return comment_; }
  void set_name(std::string_view name) { name_ = name; }
  void set_value(std::string_view value) { value_ = value; }
  void set_comment(std::string_view comment) { comment_ = comment; }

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

  // Files in the XML or the binary form, which Load tells apart by itself. A file that is damaged is
  // refused with a line in the log, and the node is then as before.
  bool Load(const std::string& path);
  enum class Form { kXml, kXmlWithUtf8Mark, kBinary };
  bool Save(const std::string& path, Form form) const;

  // The XML form in memory. Reading takes the first element of the text.
  bool ReadXml(std::string_view text);
  std::string WriteXml(int indent = 0) const;

  // The binary form without the two bytes that mark its files.
  bool ReadBinary(File& file);
  bool ReadBinary(std::string_view bytes);
  std::string WriteBinary() const;

 private:
  std::string name_;
  std::string value_;
  std::string comment_;
  std::vector<DocNode> children_;
  int32_t cursor_ = -1;  // the child that FindChild or FindNextChild found last
};

std::string EscapeXml(std::string_view text);
std::string UnescapeXml(std::string_view text);

}  // namespace quorli
