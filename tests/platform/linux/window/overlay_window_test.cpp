/*
 * Lays the overlay, a GTK window, over the SDL main window on a live display and checks where it
 * lies, which of the two has the keyboard and what input gets through to the client. Each test
 * gets a fresh overlay with a label in it, while the session and its main window are shared and
 * keep their position between tests. Moves and focus changes take effect only as events are
 * handled, so they are awaited with WaitUntil. Tests that set the clock release it at their end.
 */
#include "platform/linux/window/overlay_window.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>

#include "kit/base/clock.h"
#include "platform/linux/desktop/gtk_host.h"
#include "tests/platform/linux/desktop_session.h"

namespace quorli {
namespace {

class OverlayWindowTest : public testing::Test {
 protected:
  OverlayWindowTest() {
    SkipTimeForTest(kMillisecondsToNotice);  // the test before has closed its window
    EXPECT_TRUE(GtkHost::Init());
    overlay_ = std::make_unique<OverlayWindow>();
    content_ = gtk_label_new("content");
    overlay_->SetContent(content_);
  }

  // Finds the overlay's window by way of the label inside it, in coordinates of the screen. That
  // window exists only once the overlay has been shown, so Show() must come first.
  Rect PlaceOnScreen() const {
    GdkWindow* const window = gtk_widget_get_window(gtk_widget_get_toplevel(content_));
    Point corner;
    gdk_window_get_origin(window, &corner.x, &corner.y);
    return Rect::At(corner.x, corner.y, gdk_window_get_width(window),
                    gdk_window_get_height(window));
  }
  // Where this part of the main window is on the screen.
  Rect PartOfMainWindow(const Rect& part) {
    // Read anew at each call, so the expected place moves along with the main window. With the
    // client area at 200, 30, the part {0, 100, 800, 500} becomes {200, 130, 1000, 530}.
    const Rect client = session_.form().GetClientRect();
    return part.MovedBy(client.left, client.top);
  }

  DesktopSession& session_ = DesktopSession::Get();
  GtkWidget* content_ = nullptr;
  std::unique_ptr<OverlayWindow> overlay_;
};

TEST_F(OverlayWindowTest, FollowsTheMainWindow) {
  const int width = session_.form().GetClientRect().width();
  const int height = session_.form().GetClientRect().height();
  EXPECT_FALSE(GtkHost::HasWindow());
  overlay_->Show();
  EXPECT_TRUE(GtkHost::HasWindow());
  const auto lies_over = [&](const Rect& part) {
    return session_.WaitUntil([&] { return PlaceOnScreen() == PartOfMainWindow(part); });
  };
  EXPECT_TRUE(lies_over({0, 0, width, height}));
  // A right edge of 0 stands for the full width of the main window, as the next line expects.
  overlay_->SetRect({0, 100, 0, 500});
  EXPECT_TRUE(lies_over({0, 100, width, 500}));
  SDL_SetWindowPosition(SDL_GL_GetCurrentWindow(), 200, 30);
  EXPECT_TRUE(lies_over({0, 100, width, 500}));
  // The comparison above would also hold if neither window had moved.
  EXPECT_EQ(PlaceOnScreen().left, 200);
}

// There a window manager would push it back, away from the window that it belongs to.
TEST_F(OverlayWindowTest, StaysOnTheScreenWhenTheMainWindowIsPartlyBeyondItsEdge) {
  overlay_->Show();
  SDL_DisplayMode screen;
  SDL_GetCurrentDisplayMode(0, &screen);
  // Leaves 300 by 400 pixels of the main window on the screen, and the overlay has to shrink to
  // just these.
  SDL_SetWindowPosition(SDL_GL_GetCurrentWindow(), screen.w - 300, screen.h - 400);
  const Rect corner{screen.w - 300, screen.h - 400, screen.w, screen.h};
  EXPECT_TRUE(session_.WaitUntil([&] { return PlaceOnScreen() == corner; }));
  SDL_SetWindowPosition(SDL_GL_GetCurrentWindow(), 200, 30);
}

TEST_F(OverlayWindowTest, ComesBackWhenAWindowManagerPushesItAway) {
  // With the clock standing still that second cannot run out, however slow the machine is.
  SetClockForTest(0);  // it insists for a second only
  const int width = session_.form().GetClientRect().width();
  const Rect part{0, 100, width, 500};
  const auto lies_there = [&] { return PlaceOnScreen() == PartOfMainWindow(part); };
  overlay_->SetRect(part);
  overlay_->Show();
  EXPECT_TRUE(session_.WaitUntil(lies_there));
  // Plays the window manager by moving the window without the overlay's doing.
  gdk_window_move(gtk_widget_get_window(gtk_widget_get_toplevel(content_)), 5, 5);
  // Makes sure that it was really pushed away; otherwise the last wait would prove nothing.
  EXPECT_FALSE(lies_there());
  EXPECT_TRUE(session_.WaitUntil(lies_there));
  ReleaseClockForTest();
}

TEST_F(OverlayWindowTest, EscapeClosesIt) {
  // The handler destroys the very object that calls it, so the overlay must survive its deletion
  // from within this call.
  overlay_->on_close_requested = [this] { overlay_.reset(); };
  overlay_->Show();
  // The main window lies away from the left edge of the screen, so a positive left shows that the
  // overlay has taken its place.
  session_.WaitUntil([this] { return PlaceOnScreen().left > 0; });
  overlay_->Show();  // without a window manager, only what is on the screen takes the focus
  EXPECT_TRUE(session_.WaitUntil(
      [this] { return gtk_window_is_active(GTK_WINDOW(gtk_widget_get_toplevel(content_))); }));
  EXPECT_EQ(std::system("xdotool key Escape"), 0);
  EXPECT_TRUE(session_.WaitUntil([this] { return !overlay_; }));
  EXPECT_FALSE(GtkHost::HasWindow());
  // Closing on the user's request does not count as going by itself, so the input that follows is
  // not held back.
  EXPECT_FALSE(OverlayWindow::HasJustGone());
}

// As when the user has moved the main window by its title.
TEST_F(OverlayWindowTest, KeepsTheKeyboardWhileItCoversTheProgram) {
  const auto type_into_main_window = [this] {
    session_.client().calls.clear();
    const std::string window = std::to_string(session_.form().GetX11Id());
    EXPECT_EQ(std::system(("xdotool windowfocus --sync " + window + " key a").c_str()), 0);
  };
  const auto is_heard = [this] {
    return std::ranges::any_of(session_.client().calls,
                               [](const auto& call) { return call.starts_with("KeyDown"); });
  };
  // Without a SetRect() the overlay covers the whole main window.
  overlay_->Show();
  session_.WaitUntil([this] { return PlaceOnScreen().left > 0; });
  EXPECT_TRUE(session_.form().IsCovered());
  type_into_main_window();
  // The overlay takes the focus back from the main window, and the key typed there is lost.
  EXPECT_TRUE(session_.WaitUntil(
      [this] { return gtk_window_is_active(GTK_WINDOW(gtk_widget_get_toplevel(content_))); }));
  EXPECT_FALSE(is_heard());

  overlay_->SetRect({0, 100, 0, 500});
  EXPECT_FALSE(session_.form().IsCovered());
  type_into_main_window();
  EXPECT_TRUE(session_.WaitUntil(is_heard));
}

TEST_F(OverlayWindowTest, WhatIsPressedWhenItGoesByItselfReachesNothingBelow) {
  const Rect client = session_.form().GetClientRect();
  // The point lies at 100, 200 within the main window, where the overlay was. Key b comes last, so
  // its release shows that all the rest has been handled.
  const std::string press = "xdotool mousemove " + std::to_string(client.left + 100) + " " +
                            std::to_string(client.top + 200) +
                            " click 1 click 3 windowfocus --sync " +
                            std::to_string(session_.form().GetX11Id()) + " key b";
  const auto hear = [&] {
    std::vector<std::string>& calls = session_.client().calls;
    calls.clear();
    EXPECT_EQ(std::system(press.c_str()), 0);
    // Works in both runs, since only presses are held back and releases still arrive.
    EXPECT_TRUE(session_.WaitUntil([&] { return std::ranges::count(calls, "KeyUp 66") > 0; }));
    // Keeps "Down" and "KeyDown" and drops releases, hovering and text.
    std::erase_if(calls, [](const auto& call) { return call.find("Down") == call.npos; });
    return calls;
  };
  SetClockForTest(10'000);
  overlay_->Show();
  // Destroyed directly, without on_close_requested: this is going by itself.
  overlay_.reset();
  EXPECT_THAT(hear(), testing::IsEmpty());
  SetClockForTest(10'500);
  // The second "Down" is the right click, which also arrives as a press of pointer 0.
  EXPECT_THAT(hear(), testing::ElementsAre("Down 0 100 200", "Down 0 100 200", "KeyDown 66"));
  ReleaseClockForTest();
}

}  // namespace
}  // namespace quorli
