#pragma once

#include <functional>
#include <string_view>

namespace quorli {

// The one place for diagnostics: printf-like, one line a call, from any thread. Lines go to
// standard error with the time in front.
[[gnu::format(printf, 1, 2)]] void DebugLog(const char* format, ...);

// Also hands every line to the sink, or stops that when it is empty. Tests read the log with it.
// The sink itself must not log.
void SetDebugLogSink(std::function<void(std::string_view line)> sink);

}  // namespace quorli
