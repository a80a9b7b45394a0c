#pragma once

#include <string>

#include "kit/base/documents/doc_node.h"

namespace quorli {

// A tree in one line, for comparing: name=value#comment(children), without the parts that are
// empty.
inline std::string DescribeTree(const DocNode& node) {
  std::string text(node.name());
  if (!node.value().empty()) text.append("=").append(node.value());
  if (!node.comment().empty()) text.append("#").append(node.comment());
  if (node.children().empty()) return text;
  const char* separator = "(";
  for (const DocNode& child : node.children()) {
    text += separator + DescribeTree(child);
    separator = " ";
  }
  return text + ")";
}

// A chain of nodes, each the only child of the one before.
inline DocNode MakeDeepTree(int levels) {
  DocNode root("a");
  DocNode* deepest = &root;
  for (int i = 1; i < levels; ++i) deepest = &deepest->AddChild("a");
  return root;
}

}  // namespace quorli
