#pragma once

#include <gio/gio.h>
#include <sys/types.h>

#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace quorli {

// A desktop that shows notifications: a bus of its own, which this process finds from now on, and
// the service on it. It reads the markup of their texts.
class NotificationDesktop {
 public:
  NotificationDesktop();
  ~NotificationDesktop();
  NotificationDesktop(const NotificationDesktop&) = delete;
  NotificationDesktop& operator=(const NotificationDesktop&) = delete;

  // What is shown, in the order in which it came: "title: text".
  std::vector<std::string> shown();
  // Everything that was ever to be shown; those without a sound begin with "(silent) ".
  std::vector<std::string> history();
  // Clicks the one that begins like this. As GNOME does for one that was replaced, it tells so
  // twice.
  void Click(const std::string& beginning);
  // Takes them off the screen, but not out of the list.
  void Expire();

 private:
  void TellClosed(guint32 id, guint32 reason);
  void StartBus();
  void Answer(const std::string& method, GVariant* parameters, GDBusMethodInvocation* invocation);
  guint32 Add(GVariant* parameters);

  pid_t bus_ = -1;
  GMainContext* const context_ = g_main_context_new();
  GMainLoop* const loop_ = g_main_loop_new(context_, FALSE);
  GDBusConnection* connection_ = nullptr;
  std::mutex mutex_;
  std::map<guint32, std::string> shown_;
  std::vector<std::string> history_;
  guint32 last_id_ = 40;  // no number of the program's own
  std::thread thread_;
};

}  // namespace quorli
