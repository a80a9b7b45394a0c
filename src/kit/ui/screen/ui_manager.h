#pragma once

#include <any>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kit/base/tasks/cs_lock.h"
#include "kit/ui/desktop.h"
#include "kit/ui/screen/ui.h"
#include "kit/ui/screen/ui_event.h"
#include "kit/ui/screen/ui_group.h"

namespace quorli {

// Owns the desktop and all screens, and carries every event: any thread posts, the main thread
// delivers once a frame.
//
// Screens may open, show, hide and close each other, themselves included, from everything that they
// are told. A closed screen hears of nothing more, and is deleted at the end of the next Update.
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
  // event is dropped when the target has been closed meanwhile. Other threads keep a target as a
  // UIRef.
  void PostEvent(UIEventId id, int64_t value = 0, std::any data = {}, UIRef target = {});
  // At once: the target, the active screen, then all others in their order, hidden ones too, until
  // one handles it. Input reaches only what is in front.
  bool SendEvent(const UIEvent& event);
  // Whether any screen has handled an event since the last call.
  bool TakeHandled() { return std::exchange(handled_, false); }

  // Presses and double clicks go through here, in window pixels, because they also activate the
  // screen they hit. All other input goes straight to the desktop.
  void MouseDown(MouseButton button, int x, int y);
  void DoubleClick(MouseButton button, int x, int y);

  // A screen that is there to write in may give its field the focus first.
  void StartTyping();
  // What is typed while a screen leaves is kept for the one that comes.
  void Type(std::string_view text);

  // Delivers events, updates the visible screens, deletes those that were closed.
  void Update(float seconds);
  void DrawDesktop() { desktop_.Render(); }
  void Resize(int width, int height);
  Size GetScreenSize() const { return desktop_.size(); }

  KW_Desktop& desktop() { return desktop_; }
  // The open ones, in the order in which they were opened.
  const std::vector<UI*>& screens() const { return screens_; }
  UI* active() const { return active_; }
  // The dialog in front has all input: that screen, what belongs to it, and the overlays. Without
  // a dialog, all screens take some.
  bool IsInFront(const UI& screen) const;
  bool IsAnyLeaving() const;
  UI* FindUI(std::string_view name) const;
  UI* FindUIByControl(const KW_Control* control) const;

  UIGroup& AddGroup(std::unique_ptr<UIGroup> group);
  std::unique_ptr<UIGroup> RemoveGroup(UIGroup& group);
  // Returns them, for a caller who wants to keep any.
  std::vector<std::unique_ptr<UIGroup>> ClearGroups() { return std::exchange(groups_, {}); }
  UIGroup* FindGroup(std::string_view name) const;
  const std::vector<std::unique_ptr<UIGroup>>& groups() const { return groups_; }

  // Classes of screens that files may name.
  template <typename T>
  void RegisterUIClass(std::string class_name) {
    classes_[std::move(class_name)] = [this]() -> UI& { return Create<T>(); };
  }
  // Null for a class that isn't registered.
  UI* CreateUIByClassName(std::string_view class_name);
  // All screens and groups. Loading closes the present ones first, and leaves out the screens that
  // can't be made. A file without groups fails, but its screens stay.
  bool SaveFile(const std::string& path) const;
  bool LoadFile(const std::string& path);

 private:
  friend class UI;

  void Adopt(std::unique_ptr<UI> screen);
  bool OfferEvent(const UIEvent& event);
  bool IsWriting() const;
  void DeliverText();
  void DeleteClosedScreens();

  // What screens tell of themselves.
  void AddUI(UI& screen) { screens_.push_back(&screen); }
  void RemoveUI(UI& screen);
  void SetActiveUI(UI& screen, bool active);
  void OnVisibilityChanged(UI& screen, bool shown);
  // The focus goes to the dialog, and returns when it hides. Returns the control that had it in the
  // dialog, when that comes back from another one that it has led to.
  KW_Control* AddDialog(UI& screen);
  void RemoveDialog(UI& screen);

  // The visible ones of these screens, as they stand on the desktop.
  std::vector<UI*> FromBackToFront(std::vector<UI*> screens) const;
  void RaiseTopMost(const UI& except, bool only_modal);

  // The pointers may be dangling: they are only compared, until they are found on the desktop.
  struct AnsweredDialog {
    const UI* screen;
    KW_Control* focus;  // had it in the end
  };
  struct Dialog {
    UI* screen;
    KW_Control* focus;                     // had it before; only compared likewise
    std::vector<AnsweredDialog> answered;  // one led to the next, and the last one here
  };

  KW_Desktop desktop_;
  std::vector<std::unique_ptr<UI>> owned_;
  std::vector<std::unique_ptr<UI>> closed_;  // to be deleted, in this order
  std::vector<UI*> screens_;
  UI* active_ = nullptr;
  std::vector<Dialog> dialogs_;           // the front one last
  std::vector<AnsweredDialog> answered_;  // in this frame, and what had led there
  std::vector<std::unique_ptr<UIGroup>> groups_;
  std::map<std::string, std::function<UI&()>, std::less<>> classes_;
  bool handled_ = false;
  std::string typed_;       // and not delivered yet
  bool is_settled_ = true;  // no screen was leaving during the last frame
  CS_Lock queue_lock_;
  std::vector<UIEvent> queue_;
};

// The program's manager; null before it is made. The first one made becomes it.
UIManager* GetUIManager();
void SetUIManager(UIManager* manager);

}  // namespace quorli
