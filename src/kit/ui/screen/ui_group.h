#pragma once

#include <string>
#include <utility>
#include <vector>

#include "kit/ui/screen/ui_event.h"

namespace quorli {

// Screens that are shown and hidden together, or in each other's place.
class UIGroup {
 public:
  enum Behavior : int { kShowTogether = 1, kHideTogether = 2, kExclusive = 4 };

  explicit UIGroup(std::string name = "", int behaviors = 0)
      : name_(std::move(name)), behaviors_(behaviors) {}

  const std::string& name() const { return name_; }
  int behaviors() const { return behaviors_; }
  // Whether it has any of them.
  bool HasBehavior(int behaviors) const { return behaviors_ & behaviors; }
  void SetBehavior(int behaviors, bool on) {
    behaviors_ = on ? behaviors_ | behaviors : behaviors_ & ~behaviors;
  }

  void Add(UI& screen);
  bool Remove(UI& screen);
  bool Contains(const UI& screen) const;
  // The open ones, in the order in which they came.
  std::vector<UI*> GetMembers() const;

  // A member was shown or hidden: the others follow.
  void ApplyBehaviors(UI& screen, bool shown) const;

 private:
  void ReplaceShown(UI& incoming) const;

  std::string name_;
  int behaviors_;
  std::vector<UIRef> members_;
};

}  // namespace quorli
