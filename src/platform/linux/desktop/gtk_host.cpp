#include "platform/linux/desktop/gtk_host.h"

#include <gdk/gdkx.h>
#include <gtk/gtk.h>

#include <clocale>
#include <utility>

#include "kit/base/debug_log.h"
#include "platform/linux/late_library.h"
#include "platform/main_window.h"

namespace quorli {
namespace {

constexpr int64_t kPumpMicroseconds = 4000;
constexpr guint kFrameMilliseconds = 16;
constexpr guint kPatienceMilliseconds = 2000;

bool g_is_running = false;
std::function<bool()> g_run_frame;

bool Start() {
  if (!LoadLateLibrary("libgtk-3.so.0")) return false;
  // A Wayland window can't be placed over another one.
  gdk_set_allowed_backends("x11");
  // GTK would have the numbers of the whole program written as the user's language does.
  setlocale(LC_ALL, "");
  setlocale(LC_NUMERIC, "C");
  gtk_disable_setlocale();
  g_set_prgname("quorli");
  g_is_running = gtk_init_check(nullptr, nullptr);
  if (!g_is_running) DebugLog("GTK finds no X display: no pages, dialogs or videos in the window");
  // While nobody holds the main context, other threads run there what is meant for this one.
  g_main_context_acquire(nullptr);
  GtkHost::RestoreContext();
  return g_is_running;
}

void TieToMainWindow(GdkWindow* window) {
  const unsigned long id = GetMainWindow() ? GetMainWindow()->GetX11Id() : 0;
  if (id == 0) return;  // it is none of X11
  GdkWindow* const main_window =
      gdk_x11_window_foreign_new_for_display(gdk_display_get_default(), id);
  if (!main_window) return;
  gdk_window_set_transient_for(window, main_window);
  g_object_unref(main_window);
}

bool HasWindowThat(gboolean (*is_so)(GtkWindow* window)) {
  if (!g_is_running) return false;
  GList* const windows = gtk_window_list_toplevels();
  bool has_one = false;
  for (GList* window = windows; window; window = window->next) {
    has_one |= is_so(GTK_WINDOW(window->data)) != FALSE;
  }
  g_list_free(windows);
  return has_one;
}

void CloseMessages() {
  HasWindowThat([](GtkWindow* window) -> gboolean {
    if (GTK_IS_MESSAGE_DIALOG(window)) gtk_dialog_response(GTK_DIALOG(window), GTK_RESPONSE_CLOSE);
    return FALSE;
  });
}

gboolean RunFrameInOtherLoop(gpointer) {
  // One level is Pump's own.
  const bool is_other_loop = g_main_depth() > 1;
  if (is_other_loop && g_run_frame && !g_run_frame()) CloseMessages();
  return G_SOURCE_CONTINUE;
}

}  // namespace

bool GtkHost::Init() {
  static const bool started = Start();
  return started;
}

bool GtkHost::IsRunning() { return g_is_running; }

bool GtkHost::Pump() {
  if (!g_is_running) return false;
  const int64_t end = g_get_monotonic_time() + kPumpMicroseconds;
  bool has_worked = false;
  while (g_main_context_iteration(nullptr, FALSE)) {
    has_worked = true;
    if (g_get_monotonic_time() >= end) break;
  }
  return has_worked;
}

void GtkHost::SetFrame(std::function<bool()> run_frame) { g_run_frame = std::move(run_frame); }

GtkHost::FrameKeeper::FrameKeeper()
    : timer_(g_timeout_add(kFrameMilliseconds, &RunFrameInOtherLoop, nullptr)) {}

GtkHost::FrameKeeper::~FrameKeeper() { g_source_remove(timer_); }

bool GtkHost::WaitUntil(const std::function<bool()>& is_so) {
  // The frame that asks isn't over yet.
  std::function<bool()> run_frame = std::exchange(g_run_frame, nullptr);
  bool is_late = false;
  const auto stop = +[](gpointer is_late) -> gboolean {
    *static_cast<bool*>(is_late) = true;
    return G_SOURCE_CONTINUE;
  };
  const guint timer = g_timeout_add(kPatienceMilliseconds, stop, &is_late);
  while (!is_so() && !is_late) g_main_context_iteration(nullptr, TRUE);
  g_source_remove(timer);
  g_run_frame = std::move(run_frame);
  RestoreContext();
  return is_so();
}

void GtkHost::RestoreContext() {
  if (MainWindow* window = GetMainWindow()) window->RestoreContext();
}

void GtkHost::ShowOverMainWindow(GtkWidget* widget) {
  gtk_widget_realize(widget);
  GdkWindow* const window = gtk_widget_get_window(widget);
  TieToMainWindow(window);
  // The user's click went to the main window, so GTK doesn't know of it and would take no focus.
  const guint32 now = gdk_x11_get_server_time(window);
  gdk_x11_window_set_user_time(window, now);
  gtk_window_present_with_time(GTK_WINDOW(widget), now);
  RestoreContext();
}

bool GtkHost::HasWindow() {
  return HasWindowThat(
      [](GtkWindow* window) { return gtk_widget_get_visible(GTK_WIDGET(window)); });
}

bool GtkHost::HasActiveWindow() {
  return HasWindowThat([](GtkWindow* window) { return gtk_window_is_active(window); });
}

}  // namespace quorli
