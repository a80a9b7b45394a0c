#include "platform/linux/window/game_form.h"

#include <gmock/gmock.h>

#include "tests/platform/linux/desktop_session.h"

// Its macros would spoil the headers above.
#include <X11/Xatom.h>
#include <X11/Xlib.h>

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
  picture.bytes = {1, 2, 3, 4, 5, 6, 7, 8};
  form.SetIcon(picture);
  EXPECT_THAT(ReadIcon(form.GetX11Id()), testing::ElementsAre(1, 2, 0x08050607, 0x04010203));
}

}  // namespace
}  // namespace quorli
