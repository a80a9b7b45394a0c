#include <algorithm>
#include <cstdlib>

#include "kit/base/documents/doc_node.h"

namespace quorli {
namespace {

// Two comments that are joined can make an end of comment. Save refuses such a tree.
bool CanBeWritten(const DocNode& node) {
  return node.comment().find("-->") == std::string_view::npos &&
         std::ranges::all_of(node.children(), CanBeWritten);
}

}  // namespace
}  // namespace quorli

// What was read and written reads back as the same.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  quorli::DocNode tree;
  if (!tree.ReadXml({reinterpret_cast<const char*>(data), size}) || !quorli::CanBeWritten(tree))
    return 0;
  const std::string xml = tree.WriteXml();
  if (!tree.ReadXml(xml) || tree.WriteXml() != xml) std::abort();
  return 0;
}
