#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <utility>

#include "kit/base/debug_log.h"
#include "kit/engine/math/vector.h"

namespace quorli {

MATCHER_P(IsNearPoint, point, "") {
  *result_listener << "which is " << arg.x << ' ' << arg.y << ' ' << arg.z;
  return Distance(arg, point) < 0.01f;
}

// Collects the log while it lives.
class LogLines {
 public:
  LogLines() {
    SetDebugLogSink([this](std::string_view line) { (text_ += line) += '\n'; });
  }
  ~LogLines() { SetDebugLogSink({}); }

  std::string Take() { return std::exchange(text_, {}); }

 private:
  std::string text_;
};

// `use` reads a file, uses what it has read, and returns whether it could read it. No cut file may
// pass, but for one of `whole_size`; a file with a flipped bit may, and must do no harm.
inline void ExpectDamageIsHarmless(const std::string& file,
                                   const std::function<bool(const std::string&)>& use,
                                   size_t whole_size = SIZE_MAX) {
  EXPECT_TRUE(use(file));
  testing::internal::CaptureStderr();
  for (size_t size = 0; size < file.size(); ++size) {
    EXPECT_EQ(use(file.substr(0, size)), size == whole_size) << size;
    for (const int bit : {0x01, 0x40, 0x80}) {
      std::string flipped = file;
      flipped[size] ^= bit;
      use(flipped);
    }
  }
  testing::internal::GetCapturedStderr();
}

}  // namespace quorli
