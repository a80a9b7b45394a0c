#pragma once

#include <any>
#include <memory>
#include <string_view>
#include <vector>

#include "kit/base/cs_lock.h"
#include "kit/ui/desktop.h"
#include "kit/ui/ui.h"
#include "kit/ui/ui_event.h"

namespace quorli {

// Owns the desktop and all screens, and carries every event: any thread posts, the main thread
// delivers once a frame.
class UIManager {
 public:
  UIManager();
  ~UIManager();
  UIManager(const UIManager&) = delete;
  UIManager& operator=(const UIManager&) = delete;

  // Makes a screen. It lives until it is closed.
  template <typename T, typename... Args>
  T& Create(Args&&... args) {
    auto screen = std::make_unique<T>(std::forward<Args>(args)...);
    T& result = *screen;
    Adopt(std::move(screen));
    return result;
  }

  // Any thread. Delivered by the next Update; with a target, that screen is asked first, and the
  // event is dropped when the target has gone meanwhile.
  void PostEvent(UIEventId id, int64_t value = 0, std::any data = {}, UI* target = nullptr);
  // At once: the target, the active screen, then all others in their order, until one handles it.
  bool SendEvent(const UIEvent& event);
  // Whether any screen has handled an event since the last call.
  bool TakeHandled();

  // Delivers events, updates the visible screens, deletes those that were closed.
  void Update(float seconds);
  void DrawDesktop();
  void Resize(int width, int height);
  Size GetScreenSize() const;

  KW_Desktop& desktop() { return desktop_; }
  const std::vector<UI*>& screens() const { return screens_; }
  UI* active() const { return active_; }
  UI* FindUI(std::string_view name) const;
  UI* FindUIByControl(const KW_Control* control) const;

 private:
  friend class UI;
  void Adopt(std::unique_ptr<UI> screen);

  KW_Desktop desktop_;
  std::vector<std::unique_ptr<UI>> owned_;
  std::vector<UI*> screens_;  // the open ones, in the order in which they were opened
  UI* active_ = nullptr;
  bool handled_ = false;
  CS_Lock queue_lock_;
  std::vector<UIEvent> queue_;
};

// The program's manager; null before it is made. The first one made becomes it.
UIManager* GetUIManager();

}  // namespace quorli
