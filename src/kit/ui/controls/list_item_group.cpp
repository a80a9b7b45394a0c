#include "kit/ui/controls/list_item_group.h"

#include <algorithm>
#include <utility>

#include "kit/ui/desktop.h"
#include "kit/ui/screen/ui.h"

namespace quorli {

ListItemGroup::ListItemGroup(UI& screen, KW_Object& panel, int height)
    : screen_(screen), panel_(panel.control()), height_(height) {
  for (const auto& object : screen.project().objects()) {
    const KW_Control& control = object->control();
    const bool is_inside =
        control.top() >= panel_.top() && control.bottom() <= panel_.top() + height;
    if (is_inside && &control != &panel_) items_.push_back(object.get());
  }
}

ListItemGroup::~ListItemGroup() {
  if (!expanded_) Unfold();
}

int ListItemGroup::SetExpanded(bool expanded) {
  if (expanded == expanded_ || (expanded && !screen_.IsVisible())) return 0;
  if (expanded) {
    Unfold();
    return height_;
  }
  Fold();
  return -height_;
}

void ListItemGroup::Fold() {
  expanded_ = false;
  panel_position_ = {panel_.left(), panel_.top()};
  panel_.Hide();
  KW_Project& project = screen_.project();
  for (KW_Object* item : items_) {
    project.desktop().RemoveControl(item->control());
    // Another group may have it just now.
    if (auto removed = project.RemoveObject(*item)) folded_items_.push_back(std::move(removed));
  }
  for (const auto& object : project.objects()) {
    KW_Control& control = object->control();
    if (control.top() >= panel_.top() + height_) {
      control.MoveBy(0, -height_);
    } else {
      unmoved_.push_back(&control);
    }
  }
}

void ListItemGroup::Unfold() {
  expanded_ = true;
  panel_.Show();
  KW_Project& project = screen_.project();
  const auto unmoved = std::exchange(unmoved_, {});
  for (const auto& object : project.objects()) {
    KW_Control& control = object->control();
    const bool has_stayed = std::find(unmoved.begin(), unmoved.end(), &control) != unmoved.end();
    if (!has_stayed && control.top() >= panel_.top()) control.MoveBy(0, height_);
  }
  // The screen may have moved meanwhile, and the panel with it.
  const Point way = Point{panel_.left(), panel_.top()} - panel_position_;
  KW_Control* below = &panel_;
  for (auto& item : std::exchange(folded_items_, {})) {
    KW_Control& control = project.AddObject(std::move(item)).control();
    control.MoveBy(way.x, way.y);
    if (!screen_.IsVisible()) continue;
    project.desktop().AddControl(control);
    control.PlaceInFrontOf(*below);
    below = &control;
  }
}

int ListItemGroup::SetHeight(int height, bool reflow) {
  const int change = height - height_;
  const bool folds = reflow && change != 0 && expanded_;
  if (folds) Fold();
  height_ = height;
  if (folds) Unfold();
  return change;
}

void ListItemGroup::SetTop(int top) {
  const int change = top - (expanded_ ? panel_.top() : panel_position_.y);
  for (KW_Object* item : items_) item->control().MoveBy(0, change);
  panel_.SetTop(top);
  panel_position_.y = top;
}

bool ListItemGroup::Contains(const KW_Control* control) const {
  return std::any_of(items_.begin(), items_.end(),
                     [control](const KW_Object* item) { return &item->control() == control; });
}

void ListItemGroup::BringToFront() {
  panel_.BringToFront();
  for (KW_Object* item : items_) item->control().BringToFront();
}

void ListItemGroup::SetItemsEnabled(bool enabled) {
  for (KW_Object* item : items_) item->control().SetEnabled(enabled);
}

// --- ListItemGroupList ---

ListItemGroup& ListItemGroupList::Add(std::unique_ptr<ListItemGroup> group) {
  return *groups_.emplace_back(std::move(group));
}

std::unique_ptr<ListItemGroup> ListItemGroupList::Remove(ListItemGroup& group) {
  const auto found = std::ranges::find(groups_, &group, &std::unique_ptr<ListItemGroup>::get);
  if (found == groups_.end()) return nullptr;
  std::unique_ptr<ListItemGroup> removed = std::move(*found);
  groups_.erase(found);
  return removed;
}

ListItemGroup* ListItemGroupList::FindByControl(const KW_Control* control) const {
  for (const auto& group : groups_) {
    if (group->Contains(control)) return group.get();
  }
  return nullptr;
}

}  // namespace quorli
