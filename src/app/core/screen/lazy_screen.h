#pragma once

#include <utility>

#include "kit/ui/screen/ui_manager.h"

namespace quorli {

// A new screen below that one, open and not shown yet.
template <typename T, typename... Args>
T& MakeChild(UI& owner, Args&&... args) {
  T& screen = owner.manager().Create<T>(std::forward<Args>(args)...);
  screen.Open(/*activate=*/false);
  owner.AddChild(screen);
  return screen;
}

// A child screen that is made when it is first needed, and stays until its owner closes. The
// owner's header only declares the class:
//
//   LazyScreen<ProfileUI> profile_{*this};
//   ...
//   profile_->ShowUser();
//   SlideOutTo(*profile_);
template <typename T>
class LazyScreen {
 public:
  explicit LazyScreen(UI& owner) : owner_(owner) {}

  T& Get() {
    if (!screen_) screen_ = &MakeChild<T>(owner_);
    return *static_cast<T*>(screen_.get());
  }
  T& operator*() { return Get(); }
  T* operator->() { return &Get(); }

  // Whether this is the screen, without making one.
  bool Is(const UI& screen) const { return screen_.get() == &screen; }
  // Null unless somebody has used it.
  T* IfMade() const { return static_cast<T*>(screen_.get()); }

 private:
  UI& owner_;
  UIRef screen_;
};

}  // namespace quorli
