/*
 * Starts Xvfb as a child process, waits until it tells its display number, and points the
 * environment of this process at it. The destructor ends the server and waits for it, so no zombie
 * is left.
 */
#include "tests/support/x_display.h"

#include <signal.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <string>

namespace quorli {

XDisplay::XDisplay() {
  int number[2];
  if (pipe(number) != 0) abort();
  server_ = fork();
  if (server_ == 0) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);  // also after a crash
    freopen("/dev/null", "w", stdout);
    freopen("/dev/null", "w", stderr);
    const std::string descriptor = std::to_string(number[1]);
    execlp("Xvfb", "Xvfb", "-displayfd", descriptor.c_str(), "-screen", "0", "1280x1100x24",
           "-nolisten", "tcp", nullptr);
    _exit(127);
  }
  // With this end still open here, the read below would never see the end of the pipe if Xvfb
  // failed to start.
  close(number[1]);
  std::string display = ":";
  // Xvfb writes its number and a line break: "99\n" becomes ":99".
  for (char digit; read(number[0], &digit, 1) == 1 && digit != '\n';) display += digit;
  close(number[0]);
  if (display == ":") {
    std::fprintf(stderr, "Xvfb doesn't start\n");
    abort();
  }
  setenv("DISPLAY", display.c_str(), 1);
  setenv("SDL_VIDEODRIVER", "x11", 1);
  setenv("GTK_IM_MODULE", "gtk-im-context-simple", 1);
  setenv("NO_AT_BRIDGE", "1", 1);
  setenv("GSETTINGS_BACKEND", "memory", 1);
}

XDisplay::~XDisplay() {
  kill(server_, SIGTERM);
  waitpid(server_, nullptr, 0);
}

}  // namespace quorli
