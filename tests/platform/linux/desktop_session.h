#pragma once

#include <gtk/gtk.h>

#include <array>
#include <functional>
#include <string>

#include "platform/linux/window/game_form.h"
#include "tests/platform/linux/recording_client.h"
#include "tests/support/x_display.h"

namespace quorli {

// The main window on a display of its own, with the frames that it needs to live. One for each
// process, since GTK stays with the display it has found first.
class DesktopSession {
 public:
  static DesktopSession& Get();

  // Runs frames until it is so. False when that takes far too long.
  bool WaitUntil(const std::function<bool()>& is_so);

  GameForm& form() { return form_; }
  RecordingClient& client() { return client_; }

 private:
  DesktopSession();

  XDisplay display_;
  RecordingClient client_;
  GameForm form_{client_};
};

// The window over the main one, and what its bar says.
GtkWidget* GetShownWindow();
std::string GetShownTitle();
// The color of a pixel of the screen.
std::array<int, 3> ReadScreen(int x, int y);

}  // namespace quorli
