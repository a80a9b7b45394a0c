#include "tests/platform/linux/desktop_session.h"

#include <chrono>
#include <thread>

#include "platform/linux/desktop/gtk_host.h"
#include "tests/support/scripted_program.h"

namespace quorli {

DesktopSession& DesktopSession::Get() {
  UsePrivateHome();
  static DesktopSession session;
  return session;
}

DesktopSession::DesktopSession() {
  MarkMainThread();
  if (!form_.Create("Quorli")) abort();
}

bool DesktopSession::WaitUntil(const std::function<bool()>& is_so) {
  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (!is_so()) {
    if (std::chrono::steady_clock::now() > limit) return false;
    form_.HandleEvents();
    if (GtkHost::Pump()) form_.RestoreContext();
    client_.Tick();
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  return true;
}

}  // namespace quorli
