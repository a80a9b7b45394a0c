#pragma once

#include <sys/types.h>

namespace quorli {

// An X display that nobody sees. GTK and SDL use it from now on, so it must come before them.
class XDisplay {
 public:
  XDisplay();
  ~XDisplay();
  XDisplay(const XDisplay&) = delete;
  XDisplay& operator=(const XDisplay&) = delete;

 private:
  pid_t server_ = -1;
};

}  // namespace quorli
