#include <cstdlib>

#include "kit/base/documents/doc_node.h"

// What was read and written reads back as the same.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  quorli::DocNode tree;
  if (!tree.ReadBinary({reinterpret_cast<const char*>(data), size})) return 0;
  const std::string bytes = tree.WriteBinary();
  if (!tree.ReadBinary(bytes) || tree.WriteBinary() != bytes) std::abort();
  return 0;
}
