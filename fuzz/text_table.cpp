#include "kit/base/text_table.h"

#include <cstddef>

// The row of a table that somebody else wrote, and the text that it gives.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace quorli;
  StringPresets().Clear();
  StringPresets().ParseHeader("id\ttype\tText");
  const std::string cells(reinterpret_cast<const char*>(data), size);
  StringPresets().ParseRow(cells);
  StringPresets().ParseRow("1\t104\t" + cells);
  for (const StringPreset& preset : StringPresets().All()) {
    GetText(preset.id());
    GetText(preset.id(), -7, "text", 1e300, 'c', 2.5f);
    GetText(preset.id(), "text", 1e300, INT64_MIN, 300);
  }
  return 0;
}
