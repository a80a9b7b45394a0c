/*
 * Formats one line per call and writes it to standard error and, if one is set, to a sink. The
 * text is formatted before the lock is taken, so threads wait for each other only while writing.
 */
#include "kit/base/debug_log.h"

#include <chrono>
#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <mutex>
#include <string>

namespace quorli {
namespace {

using Sink = std::function<void(std::string_view)>;

// Guards the sink and keeps lines in order. It is held while the sink runs, so a sink that logs
// would lock it a second time.
std::mutex g_mutex;

// Never destroyed: threads and static objects log until the very end.
Sink& CurrentSink() {
  static Sink& sink = *new Sink;
  return sink;
}

std::string FormatLine(const char* format, va_list arguments) {
  va_list measured;
  // The first vsnprintf uses up its argument list, so measuring needs a copy of its own.
  va_copy(measured, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, measured);
  va_end(measured);
  if (length <= 0) return {};
  std::string line(length, '\0');
  // The extra byte is the string's own terminator, where vsnprintf puts its NUL.
  std::vsnprintf(line.data(), line.size() + 1, format, arguments);
  return line;
}

std::string TimePrefix() {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  const std::time_t seconds = std::chrono::duration_cast<std::chrono::seconds>(now).count();
  const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
  std::tm time = {};
  localtime_r(&seconds, &time);
  char prefix[32];
  std::snprintf(prefix, sizeof(prefix), "%02d:%02d:%02d.%03d ", time.tm_hour, time.tm_min,
                time.tm_sec, static_cast<int>(milliseconds % 1000));
  return prefix;
}

}  // namespace

void DebugLog(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string line = FormatLine(format, arguments);
  va_end(arguments);

  const std::lock_guard lock(g_mutex);
  std::fputs((TimePrefix() + line + '\n').c_str(), stderr);
  // The sink gets the bare line, without the time and the line break.
  if (CurrentSink()) CurrentSink()(line);
}

void SetDebugLogSink(Sink sink) {
  const std::lock_guard lock(g_mutex);
  CurrentSink() = std::move(sink);
}

}  // namespace quorli
