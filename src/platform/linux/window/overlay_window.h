#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>

#include "kit/base/geometry.h"

namespace quorli {

// A GTK window that looks like a part of the main window: it lies above it, moves along and is
// minimised with it. At its top is a bar with the title and a close button. Needs GtkHost::Init,
// and must be gone before the main window.
class OverlayWindow {
 public:
  OverlayWindow();
  ~OverlayWindow();
  OverlayWindow(const OverlayWindow&) = delete;
  OverlayWindow& operator=(const OverlayWindow&) = delete;

  // What fills the window below its bar.
  void SetContent(GtkWidget* content);
  // Where the content comes from, and what it is called.
  void SetTitle(const std::string& host, const std::string& title);
  // The place in the main window, in its pixels. 0 for the right or the bottom is the window's
  // edge.
  void SetRect(const Rect& rect);
  // Without the bar and without the keyboard, it is just a picture inside a screen.
  void SetBare(bool is_bare);

  // In front of the others.
  void Show();
  // The same, but the user can see it when this returns.
  void ShowAtOnce();
  void Hide();
  bool IsShown() const;
  // The front one of those that cover the whole program; null while the user can see it.
  static OverlayWindow* FindCover();
  // The keyboard belongs to what covers the program: when it has gone to the main window, it goes
  // back to the overlay in front. False when the user can see the program.
  static bool TakeKeyboard();
  // Whether one has gone by itself a moment ago: what is pressed now was meant for it.
  static bool HasJustGone();

  // The close button, or Escape. The window may be destroyed in all of these calls.
  std::function<void()> on_close_requested;
  // Escape, when it is to do something else.
  std::function<void()> on_escape;
  // With this set before Show, the bar has a back button.
  std::function<void()> on_back_requested;

 private:
  bool CoversProgram() const { return rect_ == Rect() && !is_bare_; }
  void MakeBar();
  void EndEscape();
  GtkWidget* MakeButton(void (*draw_icon)(cairo_t*), std::function<void()> OverlayWindow::* action);
  // Covers what can be seen of its place. Follows the main window, which tells nobody when the
  // program itself has moved it. A window manager may push a window back that is moved before it
  // has its new size, so it asks again.
  void Place();
  bool IsAt(const Rect& place) const;

  GtkWidget* const window_;
  GtkWidget* const box_;
  GtkWidget* bar_ = nullptr;
  GtkWidget* back_button_ = nullptr;
  GtkWidget* title_ = nullptr;
  bool is_bare_ = false;
  Rect rect_;
  Rect place_;          // on the screen, in GTK's pixels
  int64_t placed_ = 0;  // when it was first asked for, in milliseconds
  guint timer_ = 0;
  bool is_escaping_ = false;     // Escape is down, and nothing in the window wanted it
  guint32 escape_released_ = 0;  // when, in the time of events
};

}  // namespace quorli
