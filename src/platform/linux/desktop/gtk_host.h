#pragma once

#include <functional>

typedef struct _GtkWidget GtkWidget;

namespace quorli {

// GTK beside SDL in one process: web pages, the video window and the file dialogs are its windows,
// and it keeps the clipboard. Main thread.
class GtkHost {
 public:
  // Starts GTK on the first call. False without an X display.
  static bool Init();
  static bool IsRunning();
  // Part of every frame: lets GTK work for a moment. True when it had something to do; another GL
  // context may be current then.
  static bool Pump();
  // GTK reports errors in a loop of its own, in which the program would stand still. This is run
  // there instead, and returns false when the loop has to end. It may call Pump.
  static void SetFrame(std::function<bool()> run_frame);
  // Begins that for as long as something is open that may have such errors.
  class FrameKeeper {
   public:
    FrameKeeper();
    ~FrameKeeper();
    FrameKeeper(const FrameKeeper&) = delete;
    FrameKeeper& operator=(const FrameKeeper&) = delete;

   private:
    unsigned timer_;
  };
  // For the few answers that can't wait for a later frame. False when it takes too long.
  static bool WaitUntil(const std::function<bool()>& is_so);
  // For after calls that may have made another GL context current. What the rest of the frame draws
  // and uploads would be lost.
  static void RestoreContext();
  // Shows a window in front, with the focus, and ties it to the main window: it stays above that
  // one, and is minimised with it.
  static void ShowOverMainWindow(GtkWidget* window);
  // Whether it shows a window. That is painted only while Pump is called often.
  static bool HasWindow();
  // Whether one of them has the focus.
  static bool HasActiveWindow();
};

}  // namespace quorli
