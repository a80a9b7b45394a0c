#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string_view>

#include "kit/base/documents/doc_node.h"

namespace quorli {

// The XML reader has its own target. For the readers behind it, each byte picks a word of their
// files, so that the search reaches them at once.
struct Vocabulary {
  std::span<const std::string_view> parents;
  std::span<const std::string_view> fields;
  std::span<const std::string_view> values;

  DocNode MakeTree(const uint8_t* data, size_t size) const {
    DocNode root;
    std::span bytes(data, std::min<size_t>(size, 400));
    AddChildren(root, bytes, 0);
    return root;
  }

  void AddChildren(DocNode& node, std::span<const uint8_t>& bytes, int depth) const {
    while (bytes.size() >= 2) {
      const uint8_t word = bytes[0], value = bytes[1];
      bytes = bytes.subspan(2);
      if (word < 128) {
        node.AddChild(fields[word % fields.size()]).set_value(values[value % values.size()]);
      } else if (word < 208 && depth < 10) {
        AddChildren(node.AddChild(parents[value % parents.size()]), bytes, depth + 1);
      } else if (depth > 0) {
        return;
      }
    }
  }
};

}  // namespace quorli
