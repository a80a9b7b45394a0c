/*
 * Drives the program's main window on a live X display and checks the outcome from outside,
 * through separate Xlib connections, xdotool and setxkbmap, and from inside, through the calls
 * that the session's client records. The tests share the session that DesktopSession::Get() hands
 * out, so focus, frame, input method and recorded calls carry over from one to the next. Tests
 * that change the focus or the frame therefore put it back, and those that read the calls clear
 * them first. What the X server reports back takes time to arrive, hence the many WaitUntil
 * conditions.
 */
#include "platform/linux/window/game_form.h"

#include <SDL_events.h>
#include <SDL_keyboard.h>
#include <gmock/gmock.h>

#include <cstdlib>

#include "kit/base/clock.h"
#include "platform/linux/window/x11_window.h"
#include "tests/platform/linux/desktop_session.h"

// Their macros would spoil the headers above.
#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace quorli {
namespace {

// What the desktop is told: width, height, and the pixels from the top left as 0xAARRGGBB.
std::vector<unsigned long> ReadIcon(unsigned long window) {
  Display* const display = XOpenDisplay(nullptr);
  Atom type = 0;
  int format = 0;
  unsigned long count = 0;
  unsigned long rest = 0;
  unsigned char* data = nullptr;
  // The 100 counts 32-bit items, so the two sizes and up to 98 pixels fit. Xlib hands out items of
  // format 32 as unsigned long, even where that has 64 bits, which is why the cast below is not to
  // a 32-bit type.
  XGetWindowProperty(display, window, XInternAtom(display, "_NET_WM_ICON", False), 0, 100, False,
                     XA_CARDINAL, &type, &format, &count, &rest, &data);
  const auto* const values = reinterpret_cast<const unsigned long*>(data);
  const std::vector<unsigned long> icon(values, values + count);
  XFree(data);
  XCloseDisplay(display);
  return icon;
}

TEST(GameFormTest, HasAnIcon) {
  GameForm& form = DesktopSession::Get().form();
  PixelBuffer picture(1, 2, 4);
  // Two rows of one pixel, four bytes each in the order red, green, blue, alpha, with the bottom
  // row first. The bytes 5, 6, 7, 8 are thus the top pixel, which becomes 0x08050607 and comes
  // first in the icon.
  picture.bytes = {1, 2, 3, 4, 5, 6, 7, 8};
  form.SetIcon(picture);
  EXPECT_THAT(ReadIcon(form.GetX11Id()), testing::ElementsAre(1, 2, 0x08050607, 0x04010203));
}

TEST(GameFormTest, TellsOtherProgramsThatNothingCanBeDropped) {
  const auto window = DesktopSession::Get().form().GetX11Id();
  Display* const display = XOpenDisplay(nullptr);
  int count = 0;
  Atom* const properties = XListProperties(display, window, &count);
  // XdndAware is the property by which a window announces that it accepts drops, so its mere
  // presence would be wrong. With False the atom is created if need be, so there is always a real
  // one to compare with.
  EXPECT_THAT(std::vector(properties, properties + count),
              testing::Not(testing::Contains(XInternAtom(display, "XdndAware", False))));
  XFree(properties);
  XCloseDisplay(display);
}

TEST(GameFormTest, KeysTypeOnceWithAndWithoutTheInputMethod) {
  DesktopSession& session = DesktopSession::Get();
  // Joins the text of all calls, so it does not matter in how many pieces it arrived.
  const auto get_typed = [&session] {
    std::string typed;
    for (const std::string& call : session.client().calls) {
      if (call.starts_with("Text ")) typed += call.substr(5);
    }
    return typed;
  };
  // xdotool sends keys to whatever has the focus; --sync makes it wait until the window really has
  // it.
  const std::string focus =
      "xdotool windowfocus --sync " + std::to_string(session.form().GetX11Id());
  ASSERT_EQ(std::system(focus.c_str()), 0);
  SkipTimeForTest(kMillisecondsToNotice);  // a test before may have closed a window
  // Keys by their number: 50 is Shift, 37 Control, 108 the right Alt; 29 has a Y in the US.
  const struct {
    const char* layout;
    bool input_method;
    const char* keys;
    std::string typed;
  } cases[] = {{"us", false, "29 50+29 50+11 37+38 50+13", "yY@$"},
               {"de", false, "29 50+29 50+11 108+24", "zZ\"@"},
               {"de", false, "49 65 49 50 50+26 26", "^Êe"},
               {"us", true, "29 50+11", "y@"}};
  for (const auto& c : cases) {
    session.form().UseInputMethod(c.input_method);
    // Without the input method SDL's own text input is off, and the text must arrive all the same.
    EXPECT_EQ(SDL_IsTextInputActive(), c.input_method);
    session.client().calls.clear();
    // The first key makes the display change over to the simulated keyboard.
    const std::string command =
        std::string("xdotool key 50 && setxkbmap ") + c.layout + " && xdotool key " + c.keys;
    ASSERT_EQ(std::system(command.c_str()), 0);
    // Sizes are in bytes: "^Êe" has four. A key that typed twice would reach the size early with
    // the wrong text, such as "yyYY" for "yY@$".
    session.WaitUntil([&] { return get_typed().size() >= c.typed.size(); });
    EXPECT_EQ(get_typed(), c.typed) << c.layout;
  }
}

TEST(GameFormTest, KnowsOfAShiftThatTheInputMethodKeptForItself) {
  DesktopSession& session = DesktopSession::Get();
  session.form().UseInputMethod(true);
  session.client().calls.clear();
  // The state of an X key event tells which modifiers were down before it, so these events reveal
  // a Shift whose own press was never seen. The repeated true checks that it stays held.
  for (const bool held : {true, true, false}) {
    SDL_SysWMmsg message{};
    message.subsystem = SDL_SYSWM_X11;
    message.msg.x11.event.xkey.type = KeyPress;
    message.msg.x11.event.xkey.state = held ? ShiftMask : 0;
    SDL_Event event{};
    event.type = SDL_SYSWMEVENT;
    event.syswm.msg = &message;
    SDL_PushEvent(&event);
    // No event loop runs between the push and this line, so the modifiers must already be updated
    // while SDL_PushEvent runs.
    EXPECT_EQ((SDL_GetModState() & KMOD_SHIFT) != 0, held);
  }
  session.WaitUntil([&] { return session.client().calls.size() >= 2; });
  EXPECT_THAT(session.client().calls, testing::IsSupersetOf({"KeyDown 16", "KeyUp 16"}));
}

TEST(GameFormTest, StartsAsLargeAsTheDesktopShowsEverything) {
  DesktopSession::Get();
  const auto tell = [](const std::string& settings) {
    Display* const display = XOpenDisplay(nullptr);
    // Desktops publish their X resources in this property of the root window. 96 dpi is the normal
    // size, so 192 gives a scale of 2.
    XChangeProperty(display, DefaultRootWindow(display), XA_RESOURCE_MANAGER, XA_STRING, 8,
                    PropModeReplace, reinterpret_cast<const unsigned char*>(settings.c_str()),
                    static_cast<int>(settings.size()));
    XCloseDisplay(display);
  };
  EXPECT_EQ(X11GetDesktopScale(), 1);
  tell("Xft.dpi:\t192\n");
  EXPECT_EQ(X11GetDesktopScale(), 2);
  tell("");
}

// The window is on another workspace, which some window managers do by taking it off the screen.
TEST(GameFormTest, LeavesItToTheWindowManagerToShowItInFront) {
  DesktopSession& session = DesktopSession::Get();
  Display* const manager = XOpenDisplay(nullptr);
  // Makes this connection the window manager: requests of other programs to show a window now come
  // here as events instead of being carried out. X allows one such client at a time, so no other
  // window manager may be running.
  XSelectInput(manager, DefaultRootWindow(manager),
               SubstructureRedirectMask | SubstructureNotifyMask);
  XUnmapWindow(manager, session.form().GetX11Id());
  XSync(manager, False);
  EXPECT_TRUE(session.WaitUntil([&] { return !session.form().IsActive(); }));
  session.form().Raise();
  XEvent event;
  // Skips the notices about the unmapped window. XNextEvent blocks, so without a request from
  // Raise() the test would hang here rather than fail.
  do {
    XNextEvent(manager, &event);
  } while (event.type != ClientMessage);
  EXPECT_EQ(event.xclient.message_type, XInternAtom(manager, "_NET_ACTIVE_WINDOW", False));
  EXPECT_GT(event.xclient.data.l[1], 0) << "GNOME wants the time to go to another workspace";
  // Requests of the manager itself are not redirected. The window has to be mapped first, because
  // X refuses the focus to a window that is not viewable.
  XMapWindow(manager, session.form().GetX11Id());
  XSetInputFocus(manager, session.form().GetX11Id(), RevertToParent, CurrentTime);
  XCloseDisplay(manager);
  EXPECT_TRUE(session.WaitUntil([&] { return session.form().IsActive(); }));
}

TEST(GameFormTest, AsksForAttentionUnlessThatIsANotificationOfItsOwn) {
  DesktopSession& session = DesktopSession::Get();
  GameForm& form = session.form();
  Display* const display = XOpenDisplay(nullptr);
  const auto focus = [&](Window window) {
    XSetInputFocus(display, window, RevertToParent, CurrentTime);
    XSync(display, False);
    const bool is_its_own = window == form.GetX11Id();
    EXPECT_TRUE(session.WaitUntil([&] { return form.IsActive() == is_its_own; }));
  };
  const auto ask = [&](const char* desktop) {
    setenv("XDG_CURRENT_DESKTOP", desktop, 1);
    form.AskForAttention();
    unsetenv("XDG_CURRENT_DESKTOP");
    SDL_PumpEvents();  // sends it
  };
  const auto is_asking = [&] {
    XWMHints* const hints = XGetWMHints(display, form.GetX11Id());
    const bool is_urgent = (hints->flags & XUrgencyHint) != 0;
    XFree(hints);
    return is_urgent;
  };
  // With the focus on the root window the form is inactive. GNOME has its turn first, since an
  // urgency hint left from KDE would spoil the check that there is none.
  focus(DefaultRootWindow(display));
  ask("ubuntu:GNOME");
  EXPECT_FALSE(is_asking());
  ask("KDE");
  EXPECT_TRUE(session.WaitUntil(is_asking));
  focus(form.GetX11Id());
  XCloseDisplay(display);
}

TEST(GameFormTest, ChangesItsFrameAndRefusesAModeThatTheDisplayLacks) {
  GameForm& form = DesktopSession::Get().form();
  const Rect before = form.GetClientRect();
  EXPECT_FALSE(form.SetFullScreenDisplayMode({123, 45}, 32, 60));
  // A refused mode must leave the window as it was.
  EXPECT_EQ(form.GetClientRect(), before);
  form.SetFrameStyle(GameForm::FrameStyle::kNone);
  EXPECT_EQ(form.GetClientRect(), Rect::At(0, 0, before.width(), before.height()));
  form.SetFrameStyle(GameForm::FrameStyle::kFixed);
}

}  // namespace
}  // namespace quorli
