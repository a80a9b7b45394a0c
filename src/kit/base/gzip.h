#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace quorli {

inline constexpr size_t kMaxInflatedSize = 16 << 20;

// Inflates gzip or zlib data. Damaged data yields the bytes before the damage, and data that
// inflates beyond the limit yields none.
std::string GzipDecompress(std::string_view bytes);
std::string GzipCompress(std::string_view bytes);

}  // namespace quorli
