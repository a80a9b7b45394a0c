#pragma once

#include <cstdint>
#include <string>

namespace quorli {

// Which of many records: those from the first id on, or those before the last, or the newest. A
// count of 0 is no limit.
struct Page {
  int32_t max_count = 50;
  std::string first_id = {};
  std::string last_id = {};
};

}  // namespace quorli
