#include "kit/base/printf.h"

#include <cstdarg>
#include <cstdio>

namespace quorli {

std::string Printf(const char* format, ...) {
  char text[256];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  return text;
}

}  // namespace quorli
