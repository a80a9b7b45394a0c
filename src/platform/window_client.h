#pragma once

#include <any>
#include <cstdint>
#include <string>

#include "kit/base/geometry.h"
#include "kit/base/key_code.h"
#include "kit/ui/screen/ui_event_id.h"

namespace quorli {

class MainWindow;

// The program as its window sees it. The window calls it on the main thread; positions are pixels
// of the window, from its top left corner.
class WindowClient {
 public:
  virtual ~WindowClient() = default;

  // The window stands and its GL context is current.
  virtual void Init(MainWindow& window) = 0;
  // Opens the first screen.
  virtual void Start() = 0;
  // The user wants to close the window. False when they are asked something first.
  virtual bool MayClose() = 0;
  // The last call. The GL context is still there.
  virtual void Shutdown() = 0;

  // One frame. True when it drew something that the window doesn't show yet.
  virtual bool Tick() = 0;
  // The window shows it now, which took the processors so long in all.
  virtual void OnShown(double processor_seconds) = 0;
  // Nothing moves, so a few frames a second will do.
  virtual bool IsIdle() const = 0;
  // Minimised: ticks go on, but nothing is drawn until Resume. A second call does nothing.
  virtual void Pause() = 0;
  virtual void Resume() = 0;
  virtual void Resize(Size size) = 0;
  // The window has lost what it showed; the next frame is drawn in any case.
  virtual void Invalidate() = 0;

  // `again` says that the key is still held, or was pressed twice, as in a double click.
  virtual void PostKeyDown(KeyCode key, bool again) = 0;
  virtual void PostKeyUp(KeyCode key) = 0;
  // Typed or composed text, never a part of a character.
  virtual void PostText(std::string text) = 0;

  // `clicks` counts those that follow quickly, this one included.
  virtual void PointerDown(int pointer, Point position, int clicks) = 0;
  virtual void PointerMove(int pointer, Point position) = 0;
  virtual void PointerUp(int pointer, Point position) = 0;
  // A move while nothing is pressed.
  virtual void PointerHover(Point position) = 0;
  // Follows the second release.
  virtual void DoubleClick(Point position) = 0;
  // Follows the third.
  virtual void TripleClick(Point position) = 0;
  // Comes between down and up, and stands for the right button too.
  virtual void LongPress() = 0;
  // 120 is one notch, away from the user.
  virtual void MouseWheel(Point position, int delta) = 0;

  // Delivers the event at once; whether a screen handled it.
  virtual bool SendCommand(UIEventId id, int64_t value = 0, std::any data = {}) = 0;
  // Opens a chat session by its id, as soon as somebody is signed in.
  virtual void OpenSession(std::string id) = 0;
};

}  // namespace quorli
