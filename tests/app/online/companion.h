#pragma once

#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>

namespace quorli {

// Somebody else's program: it runs in a process of its own, beginning here. To be made while this
// one has no other threads.
class Companion {
 public:
  // `life` answers whether all went well; it says when this process may go on.
  using GoOn = std::function<void()>;
  explicit Companion(const std::function<bool(const GoOn& go_on)>& life) {
    int ends[2];
    if (pipe(ends) != 0) std::abort();
    process_ = fork();
    if (process_ == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);  // for when a test is stopped
      const bool is_well = life([&] { static_cast<void>(!write(ends[1], "!", 1)); });
      _exit(is_well ? 0 : 1);
    }
    close(ends[1]);
    signal_ = ends[0];
  }
  ~Companion() { EndsWell(); }

  // False when the other one has ended before.
  bool WaitForSignal() {
    char signal = 0;
    return read(signal_, &signal, 1) == 1;
  }
  bool IsRunning() const {
    siginfo_t end{};
    return process_ != 0 && waitid(P_PID, process_, &end, WEXITED | WNOHANG | WNOWAIT) == 0 &&
           end.si_pid == 0;
  }
  bool EndsWell() {
    if (process_ == 0) return is_well_;
    int status = 0;
    waitpid(process_, &status, 0);
    process_ = 0;
    close(signal_);
    return is_well_ = status == 0;
  }

 private:
  pid_t process_ = 0;
  int signal_ = -1;
  bool is_well_ = false;
};

}  // namespace quorli
