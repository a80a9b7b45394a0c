#pragma once

#include <functional>

#include "kit/base/geometry.h"

namespace quorli {

// What the program asks of its window. Main thread, unless said otherwise.
class MainWindow {
 public:
  virtual ~MainWindow() = default;

  // The part that the program draws, in pixels of the screen.
  virtual Rect GetClientRect() const = 0;
  // The screen without the desktop's own bars.
  virtual Rect GetWorkArea() const = 0;
  // 0 when the window is none of X11.
  virtual unsigned long GetX11Id() const = 0;

  // Restores a minimised window and brings it to the front.
  virtual void Raise() = 0;
  // Whether the user works with this window, or with one that lies over it.
  virtual bool IsActive() const { return true; }
  // Whether a film or a web page hides all that the program draws.
  virtual bool IsCovered() const { return false; }
  // Until the user comes to the window, the desktop shows that it has news.
  virtual void AskForAttention() {}
  // Where text is being entered, so that the input method opens beside it.
  virtual void SetTextInputRect(const Rect& rect) = 0;
  // Without the input method, keys type the characters that are printed on them and nothing else.
  virtual void UseInputMethod(bool use) {}

  // A new size for the next start: as a part of the work area's height, or as width by height.
  virtual void SetHeightFraction(float fraction) = 0;
  virtual void SetAspectRatio(float ratio) = 0;
  // As the user closes it.
  virtual void Close() = 0;
  // Ends the program and starts it again, with the new size.
  virtual void Quit() = 0;

  // Makes the window's GL context current anew, after other code (GTK) may have changed that.
  virtual void RestoreContext() = 0;
  // Another context with the same textures. The function makes it current on the one other thread
  // that calls it.
  virtual std::function<bool()> CreateSharedContext() = 0;
};

// Null before the window stands and after it has gone.
MainWindow* GetMainWindow();
void SetMainWindow(MainWindow* window);

}  // namespace quorli
