#pragma once

#include <cstdint>
#include <string>

namespace quorli {

// Random bytes hardly ever nest into a valid file. So an input that begins with an odd byte is a
// list of changes to a sample, each a 16-bit place and a new byte; any other is the file itself.
inline std::string MakeFuzzedFile(const uint8_t* data, size_t size, std::string sample) {
  if (size == 0) return {};
  if (data[0] % 2 == 0) return {data + 1, data + size};
  for (size_t i = 1; i + 3 <= size; i += 3) {
    sample[(data[i] | data[i + 1] << 8) % sample.size()] = data[i + 2];
  }
  return sample;
}

}  // namespace quorli
