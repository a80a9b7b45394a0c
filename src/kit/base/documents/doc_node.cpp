#include "kit/base/documents/doc_node.h"

#include <algorithm>

#include "kit/base/debug_log.h"
#include "kit/base/files/file_system.h"
#include "kit/base/string_list.h"

namespace quorli {
namespace {

constexpr std::string_view kBinaryMark = "\xFF\xFF";
constexpr std::string_view kXmlDeclaration = "<?xml version='1.0'?>\r\n";

}  // namespace

// Trees can be nested so deeply that destroying them level by level would exhaust the stack. This
// walks down and up again instead: on the way down, the last child of each level, whose own
// children are being destroyed, keeps the level above.
void DocNode::DestroyChildren() {
  std::vector<DocNode> level = std::move(children_);
  std::vector<DocNode> above;
  while (true) {
    while (!level.empty() && level.back().children_.empty()) level.pop_back();
    if (!level.empty()) {
      std::vector<DocNode> below = std::move(level.back().children_);
      level.back().children_ = std::move(above);
      above = std::move(level);
      level = std::move(below);
    } else if (!above.empty()) {
      level = std::move(above);
      above = std::move(level.back().children_);
      level.pop_back();
    } else {
      return;
    }
  }
}

DocNode& DocNode::GetChild(std::string_view name) {
  const auto child = std::ranges::find(children_, name, &DocNode::name);
  return child != children_.end() ? *child : AddChild(name);
}

const DocNode* DocNode::Find(std::string_view name) const {
  const auto child = std::ranges::find(children_, name, &DocNode::name);
  return child != children_.end() ? &*child : nullptr;
}

DocNode* DocNode::FindChild(std::string_view name) { return FindFrom(0, name); }

DocNode* DocNode::FindNextChild() {
  // The walk also ends when the child that it stood on was taken out.
  if (cursor_ >= std::ssize(children_)) cursor_ = -1;
  return cursor_ >= 0 ? FindFrom(cursor_ + 1, children_[cursor_].name()) : nullptr;
}

DocNode* DocNode::FindFrom(size_t start, std::string_view name) {
  const auto child = std::find_if(children_.begin() + start, children_.end(),
                                  [name](const DocNode& node) { return node.name() == name; });
  cursor_ = child != children_.end() ? static_cast<int32_t>(child - children_.begin()) : -1;
  return child != children_.end() ? &*child : nullptr;
}

bool DocNode::Load(const std::string& path) {
  File file(path, "rb");
  if (!file) return false;

  DocNode document;
  bool complete = false;
  char mark[kBinaryMark.size()];
  if (std::string_view(mark, file.Read(mark, sizeof mark)) == kBinaryMark) {
    complete = document.ReadBinary(file.ReadRest());
  } else {
    std::string text;
    complete = ReadTextFile(file, &text);
    if (complete && text.empty()) return true;  // nothing to take over
    complete = complete && document.ReadXml(text);
  }
  if (!complete) {
    DebugLog("%s is damaged and was not loaded", path.c_str());
    return false;
  }
  *this = std::move(document);
  return true;
}

bool DocNode::Save(const std::string& path, Form form) const {
  std::string content(form == Form::kBinary ? kBinaryMark : kXmlDeclaration);
  const bool complete =
      form == Form::kBinary ? AppendBinary(1, &content) : AppendXml(0, 1, &content);
  if (!complete) {
    DebugLog("%s was not saved: the document could not be loaded again", path.c_str());
    return false;
  }
  return SaveFileAtomically(path, form == Form::kXmlWithUtf8Mark ? WithUtf8Mark(content) : content);
}

}  // namespace quorli
