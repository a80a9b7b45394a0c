/*
 * Keeps borderless GTK windows over the main window and decides which of them is in front. Show
 * puts an overlay at the end of g_shown and starts a timer that calls Place again and again, so
 * the overlay follows the main window; Hide undoes both. Buttons, Escape and the window manager's
 * close request all end in the callbacks that the owner has set, and these may destroy the
 * overlay, so nothing may touch it after they have run. The static methods read g_shown and
 * g_gone, which all overlays share.
 */
#include "platform/linux/window/overlay_window.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "kit/base/clock.h"
#include "kit/ui/look.h"
#include "platform/linux/desktop/gtk_host.h"
#include "platform/linux/desktop/gtk_look.h"
#include "platform/main_window.h"

namespace quorli {
namespace {

constexpr guint kFollowMilliseconds = 15;
// Place repeats its request for this long, then accepts where the window manager has put the
// window.
constexpr int64_t kPatienceMilliseconds = 1000;

std::vector<OverlayWindow*> g_shown;      // the front one last
// With this start value HasJustGone is false even when the clock begins at 0.
int64_t g_gone = -kMillisecondsToNotice;  // when the last one went by itself

void TraceBack(cairo_t* cairo) {
  cairo_move_to(cairo, 14.5, 5);
  cairo_line_to(cairo, 7.5, 12);
  cairo_line_to(cairo, 14.5, 19);
}

void TraceClose(cairo_t* cairo) {
  cairo_move_to(cairo, 5.75, 5.75);
  cairo_line_to(cairo, 18.25, 18.25);
  cairo_move_to(cairo, 18.25, 5.75);
  cairo_line_to(cairo, 5.75, 18.25);
}

// In GTK's pixels, of all screens together.
Rect GetWorkArea() {
  Rect area;
  GdkDisplay* const display = gdk_display_get_default();
  for (int i = 0; i < gdk_display_get_n_monitors(display); ++i) {
    GdkRectangle place;
    gdk_monitor_get_workarea(gdk_display_get_monitor(display, i), &place);
    const Rect monitor = Rect::At(place.x, place.y, place.width, place.height);
    // The first monitor replaces the empty area, which would otherwise pull the corner 0,0 into
    // the result. Two screens of 1920 x 1080 side by side give 0, 0, 3840, 1080.
    area = i == 0
               ? monitor
               : Rect{std::min(area.left, monitor.left), std::min(area.top, monitor.top),
                      std::max(area.right, monitor.right), std::max(area.bottom, monitor.bottom)};
  }
  return area;
}

// The action may destroy the window that holds it.
void Run(std::function<void()> action) {
  // The parameter is a copy, so the function that is running outlives the overlay's own member.
  if (action) action();
}

// The window manager has closed the window.
gboolean OnDelete(GtkWidget*, GdkEvent*, gpointer overlay) {
  Run(static_cast<OverlayWindow*>(overlay)->on_close_requested);
  // TRUE keeps GTK from destroying the window itself, which is left to the destructor.
  return TRUE;
}

}  // namespace

OverlayWindow::OverlayWindow()
    : window_(gtk_window_new(GTK_WINDOW_TOPLEVEL)), box_(gtk_box_new(GTK_ORIENTATION_VERTICAL, 0)) {
  UseProgramLook();
  gtk_style_context_add_class(gtk_widget_get_style_context(window_), "overlay");
  GtkWindow* window = GTK_WINDOW(window_);
  gtk_window_set_decorated(window, FALSE);
  gtk_window_set_type_hint(window, GDK_WINDOW_TYPE_HINT_DIALOG);
  gtk_window_set_skip_taskbar_hint(window, TRUE);
  gtk_window_set_skip_pager_hint(window, TRUE);
  gtk_container_add(GTK_CONTAINER(window_), box_);
  MakeBar();
  // Shows the box but not the window, which stays hidden until Show.
  gtk_widget_show_all(box_);
  // Comes after whatever has the focus: Escape may first end something there. A web page takes its
  // time to say that it doesn't want a key, which may be up by then.
  const auto on_key_press = +[](GtkWidget*, GdkEventKey* event, gpointer self) -> gboolean {
    auto& overlay = *static_cast<OverlayWindow*>(self);
    overlay.is_escaping_ = event->keyval == GDK_KEY_Escape;
    // The release may have come by before the press got here: pressed at 5000 and released at
    // 5080, Escape is complete, and no further release will end it.
    if (overlay.is_escaping_ && overlay.escape_released_ >= event->time) overlay.EndEscape();
    return event->keyval == GDK_KEY_Escape;
  };
  g_signal_connect_after(window_, "key-press-event", G_CALLBACK(on_key_press), this);
  // The main window would take a key that is still down when it gets the keyboard back for its own.
  const auto on_key_release = +[](GtkWidget*, GdkEventKey* event, gpointer self) -> gboolean {
    auto& overlay = *static_cast<OverlayWindow*>(self);
    if (event->keyval != GDK_KEY_Escape) return FALSE;
    // Noted even when the press is still with the content, for the press handler to compare with.
    overlay.escape_released_ = event->time;
    if (!overlay.is_escaping_) return FALSE;
    overlay.EndEscape();
    return TRUE;
  };
  g_signal_connect(window_, "key-release-event", G_CALLBACK(on_key_release), this);
  g_signal_connect(window_, "delete-event", G_CALLBACK(OnDelete), this);
}

OverlayWindow::~OverlayWindow() {
  // The timer and g_shown both hold a pointer to this overlay, and Hide removes them.
  Hide();
  gtk_widget_destroy(window_);
}

void OverlayWindow::EndEscape() {
  // Cleared first, because the callback may destroy this object.
  is_escaping_ = false;
  Run(on_escape ? on_escape : on_close_requested);
}

void OverlayWindow::MakeBar() {
  bar_ = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, GtkLength(look::kGap));
  gtk_style_context_add_class(gtk_widget_get_style_context(bar_), "bar");
  back_button_ = MakeButton(TraceBack, &OverlayWindow::on_back_requested);
  // Keeps the constructor's gtk_widget_show_all from showing it; Show decides whether it is
  // visible.
  gtk_widget_set_no_show_all(back_button_, TRUE);
  title_ = gtk_label_new("");
  gtk_style_context_add_class(gtk_widget_get_style_context(title_), "title");
  gtk_label_set_ellipsize(GTK_LABEL(title_), PANGO_ELLIPSIZE_END);
  gtk_label_set_xalign(GTK_LABEL(title_), 0);
  gtk_box_pack_start(GTK_BOX(bar_), back_button_, FALSE, FALSE, 0);
  gtk_box_pack_start(GTK_BOX(bar_), title_, TRUE, TRUE, GtkLength(look::kGap));
  gtk_box_pack_end(GTK_BOX(bar_), MakeButton(TraceClose, &OverlayWindow::on_close_requested), FALSE,
                   FALSE, 0);
  gtk_box_pack_start(GTK_BOX(box_), bar_, FALSE, FALSE, 0);
}

// Takes a pointer to the member instead of the function in it, so a callback set after the
// constructor is still the one that a click runs.
GtkWidget* OverlayWindow::MakeButton(void (*draw_icon)(cairo_t*),
                                     std::function<void()> OverlayWindow::* action) {
  GtkWidget* button = MakeIconButton(draw_icon);
  struct Click {
    OverlayWindow* overlay;
    std::function<void()> OverlayWindow::* action;
  };
  const auto run = +[](GtkWidget*, gpointer click) {
    const auto& [overlay, action] = *static_cast<Click*>(click);
    Run(overlay->*action);
  };
  const auto free = +[](gpointer click, GClosure*) { delete static_cast<Click*>(click); };
  // The connection owns the Click and deletes it through free when the handler goes.
  g_signal_connect_data(button, "clicked", G_CALLBACK(run), new Click{this, action}, free,
                        GConnectFlags(0));
  return button;
}

void OverlayWindow::SetContent(GtkWidget* content) {
  gtk_box_pack_end(GTK_BOX(box_), content, TRUE, TRUE, 0);
  gtk_widget_show(content);
  gtk_widget_child_focus(content, GTK_DIR_TAB_FORWARD);  // the first key is for it
}

void OverlayWindow::SetTitle(const std::string& host, const std::string& title) {
  const std::string text = title.empty() ? host : host + " · " + title;
  gtk_label_set_text(GTK_LABEL(title_), text.c_str());
  gtk_window_set_title(GTK_WINDOW(window_), text.c_str());
}

void OverlayWindow::SetRect(const Rect& rect) {
  rect_ = rect;
  if (IsShown()) Place();
}

void OverlayWindow::SetBare(bool is_bare) {
  // Without a change there is nothing to do, which spares a shown window from being hidden and
  // shown again.
  if (std::exchange(is_bare_, is_bare) == is_bare) return;
  gtk_widget_set_visible(bar_, !is_bare);
  gtk_window_set_accept_focus(GTK_WINDOW(window_), !is_bare);
  gtk_window_set_focus_on_map(GTK_WINDOW(window_), !is_bare);
  // Shown anew, it takes the keyboard or gives it back.
  if (!IsShown()) return;
  Hide();
  Show();
}

void OverlayWindow::Show() {
  gtk_widget_set_visible(back_button_, on_back_requested != nullptr);
  if (!IsShown()) {
    // Placed before it is shown, so that it doesn't first appear elsewhere.
    Place();
    const auto follow = +[](gpointer overlay) -> gboolean {
      static_cast<OverlayWindow*>(overlay)->Place();
      return G_SOURCE_CONTINUE;
    };
    timer_ = g_timeout_add(kFollowMilliseconds, follow, this);
  }
  // Removing it first keeps each overlay in the list once, and a repeated Show brings it to the
  // front.
  std::erase(g_shown, this);
  g_shown.push_back(this);
  GtkHost::ShowOverMainWindow(window_);
}

void OverlayWindow::ShowAtOnce() {
  bool is_painted = false;
  const auto on_draw = +[](GtkWidget*, cairo_t*, gpointer is_painted) -> gboolean {
    *static_cast<bool*>(is_painted) = true;
    return FALSE;
  };
  const gulong handler = g_signal_connect_after(window_, "draw", G_CALLBACK(on_draw), &is_painted);
  Show();
  GtkHost::WaitUntil([&] { return is_painted; });
  // The handler points to a local variable, so it must be gone before this returns.
  g_signal_handler_disconnect(window_, handler);
  gdk_display_flush(gdk_display_get_default());
}

void OverlayWindow::Hide() {
  if (!IsShown()) return;
  // When the user closes it, GTK is at work on their click or key.
  const bool is_wanted = gtk_get_current_event_time() != GDK_CURRENT_TIME;
  // A bare overlay takes no keyboard, so its going doesn't count for HasJustGone.
  if (!is_wanted && !is_bare_) g_gone = ClockMilliseconds();
  std::erase(g_shown, this);
  g_source_remove(timer_);
  timer_ = 0;
  // Emptied, so that the next Place sees a change and starts asking afresh.
  place_ = {};  // the window manager may forget it
  gtk_widget_hide(window_);
}

// GLib's source ids are greater than 0, so the timer's id also tells whether the overlay is shown.
bool OverlayWindow::IsShown() const { return timer_ != 0; }

bool OverlayWindow::IsAt(const Rect& place) const {
  GdkWindow* const window = gtk_widget_get_window(window_);
  // Before GTK has made the window there is no position to compare, and Place goes on asking.
  if (!window) return false;
  Point corner;
  gdk_window_get_origin(window, &corner.x, &corner.y);
  return Rect::At(corner.x, corner.y, gdk_window_get_width(window),
                  gdk_window_get_height(window)) == place;
}

OverlayWindow* OverlayWindow::FindCover() {
  // Searches from the end, where the front overlay is, and passes over bare ones and those with a
  // place of their own.
  const auto front = std::find_if(g_shown.rbegin(), g_shown.rend(),
                                  [](const auto* overlay) { return overlay->CoversProgram(); });
  return front == g_shown.rend() ? nullptr : *front;
}

bool OverlayWindow::TakeKeyboard() {
  const OverlayWindow* const cover = FindCover();
  if (cover) GtkHost::ShowOverMainWindow(cover->window_);
  return cover != nullptr;
}

bool OverlayWindow::HasJustGone() { return ClockMilliseconds() - g_gone < kMillisecondsToNotice; }

void OverlayWindow::Place() {
  const Rect client = GetMainWindow()->GetClientRect();
  const int right = rect_.right > 0 ? rect_.right : client.width();
  const int bottom = rect_.bottom > 0 ? rect_.bottom : client.height();
  const int scale = gtk_widget_get_scale_factor(window_);
  // Goes from the main window's pixels to GTK's. With a client area from 200, 100 to 1800, 1000,
  // an empty rect_ and a scale of 2, the place is at 100, 50 and 800 x 450 in size.
  const Rect whole = Rect::At((client.left + rect_.left) / scale, (client.top + rect_.top) / scale,
                              (right - rect_.left) / scale, (bottom - rect_.top) / scale);
  // Window managers push back what a program places beyond the edge, where only the user may move
  // the main window.
  const Rect visible = whole.Intersect(GetWorkArea());
  // When the place is wholly outside the work area, the full one is used, as an empty window can't
  // be asked for.
  const Rect place = visible.IsEmpty() ? whole : visible;
  // A new place starts the waiting time again. An old one is asked for until the window is there
  // or the time is over.
  if (std::exchange(place_, place) != place) {
    placed_ = ClockMilliseconds();
  } else if (ClockMilliseconds() - placed_ > kPatienceMilliseconds || IsAt(place)) {
    return;
  }
  // The size request is a minimum, so it must shrink along with the place or the resize would stop
  // at the old size.
  gtk_widget_set_size_request(window_, place.width(), place.height());
  gtk_window_resize(GTK_WINDOW(window_), place.width(), place.height());
  gtk_window_move(GTK_WINDOW(window_), place.left, place.top);
}

}  // namespace quorli
