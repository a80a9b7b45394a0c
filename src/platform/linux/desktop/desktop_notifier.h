#pragma once

#include <gio/gio.h>

#include <atomic>
#include <ctime>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <thread>

namespace quorli {

// Notifications of the desktop, shown by its own service (org.freedesktop.Notifications). A thread
// of its own waits for that service and for the time of those that come later. It starts with the
// first notification. Main thread.
class DesktopNotifier {
 public:
  using ClickHandler = std::function<void(int id)>;
  explicit DesktopNotifier(ClickHandler on_click);
  // Takes back what is shown, since nobody would hear a click any more.
  ~DesktopNotifier();
  DesktopNotifier(const DesktopNotifier&) = delete;
  DesktopNotifier& operator=(const DesktopNotifier&) = delete;

  // Shows it at that time, or at once when it has come. It takes the place of the one with that id:
  // of one that is still to come now, and of one that is shown at its time. The first line of the
  // text is its title.
  void Show(int id, std::string text, std::time_t time);
  void Cancel(int id);
  // Counts for whatever is shown from now on. Turning them off takes back the others, too.
  void SetWishes(bool are_wanted, bool have_sound);

  // Whether it would be shown, as far as is known.
  bool IsWorking() const { return are_wanted_ && !is_absent_; }

 private:
  struct Awaited {
    std::string text;
    std::time_t time;
  };

  void Post(std::function<void()> work);

  // The rest runs on the notifier's own thread.
  void Run();
  void ShowDue();
  void ShowNow(int id, const std::string& text);
  void TakeBack(int id);
  void TakeBackAll();
  bool Connect();
  void Disconnect();
  // Null when it fails. Takes the parameters.
  GVariant* Call(const char* method, GVariant* parameters);
  void TellOnce(const GError& error);
  void OnSignal(const std::string& name, GVariant* parameters);

  const std::shared_ptr<ClickHandler> on_click_;
  std::atomic<bool> are_wanted_ = true;
  std::atomic<bool> have_sound_ = true;
  std::atomic<bool> is_absent_ = false;

  GMainContext* const context_ = g_main_context_new();
  GMainLoop* const loop_ = g_main_loop_new(context_, FALSE);
  GCancellable* const end_ = g_cancellable_new();
  std::thread thread_;

  GDBusConnection* bus_ = nullptr;
  bool reads_markup_ = false;
  bool has_complained_ = false;
  std::map<int, Awaited> awaited_;
  std::map<int, guint32> shown_;  // as the service numbers them
};

}  // namespace quorli
