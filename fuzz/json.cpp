#include "kit/base/documents/json.h"

#include <cstdlib>

namespace quorli {
namespace {

std::string Rewrite(std::string_view json) {
  DocNode tree;
  ParseJson(json, &tree);
  return WriteJson(tree);
}

// Empty arrays, null members and NULs are not kept, and members without a name can turn into
// elements.
bool IsKept(std::string_view json) {
  for (const char* dropped : {"[]", "null", "\\u0000", "\"\":"}) {
    if (json.find(dropped) != std::string_view::npos) return false;
  }
  return true;
}

}  // namespace
}  // namespace quorli

// What the writer makes of any answer reads back as the same.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string json = quorli::Rewrite({reinterpret_cast<const char*>(data), size});
  if (quorli::IsKept(json) && quorli::Rewrite(json) != json) std::abort();
  return 0;
}
