/*
 * Drives the one main window of the test process. Get builds the session on first use, and
 * WaitUntil then plays the part of the main loop: between two looks at a condition it handles the
 * form's events, pumps GTK and ticks the client. The free functions read what is on the screen at
 * that moment, so call them once the awaited state is there.
 */
#include "tests/platform/linux/desktop_session.h"

#include <chrono>
#include <thread>

#include "platform/linux/desktop/gtk_host.h"
#include "tests/support/scripted_program.h"

namespace quorli {

DesktopSession& DesktopSession::Get() {
  // Comes before the static, so that the home is set when the first call builds the window.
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

GtkWidget* GetShownWindow() {
  GtkWidget* shown = nullptr;
  GList* const windows = gtk_window_list_toplevels();
  for (GList* window = windows; window; window = window->next) {
    GtkWidget* const widget = GTK_WIDGET(window->data);
    // Windows without a title are passed over, and the last match in the list wins.
    if (gtk_window_get_title(GTK_WINDOW(widget)) && gtk_widget_get_visible(widget)) shown = widget;
  }
  g_list_free(windows);
  return shown;
}

std::string GetShownTitle() {
  GtkWidget* const window = GetShownWindow();
  return window ? gtk_window_get_title(GTK_WINDOW(window)) : "";
}

std::array<int, 3> ReadScreen(int x, int y) {
  GdkPixbuf* const pixel = gdk_pixbuf_get_from_window(gdk_get_default_root_window(), x, y, 1, 1);
  const guchar* const color = gdk_pixbuf_get_pixels(pixel);
  const std::array<int, 3> read{color[0], color[1], color[2]};
  g_object_unref(pixel);
  return read;
}

}  // namespace quorli
