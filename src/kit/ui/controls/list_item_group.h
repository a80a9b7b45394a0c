#pragma once

#include <memory>
#include <vector>

#include "kit/ui/layout/project.h"

namespace quorli {

class UI;

// A band of a screen that folds away: a panel, and every control that lies between its top and the
// group's height. While it is folded the controls below stand higher, and those of the band are out
// of the screen's project. They come back when the group is deleted.
class ListItemGroup {
 public:
  // Expanded. The panel is an object of the screen.
  ListItemGroup(UI& screen, KW_Object& panel, int height);
  ~ListItemGroup();
  ListItemGroup(const ListItemGroup&) = delete;
  ListItemGroup& operator=(const ListItemGroup&) = delete;

  bool IsExpanded() const { return expanded_; }
  int height() const { return height_; }

  // How much the layout has grown; the caller moves what isn't part of the screen's project. A
  // hidden screen doesn't expand its groups.
  int SetExpanded(bool expanded);
  // How much the group has grown. With reflow the controls below an expanded group follow.
  int SetHeight(int height, bool reflow);
  // The panel and all of the band go there; nothing else moves.
  void SetTop(int top);
  // Whether the control is one of the band.
  bool Contains(const KW_Control* control) const;
  void BringToFront();
  void SetItemsEnabled(bool enabled);

 private:
  void Fold();
  void Unfold();

  UI& screen_;
  KW_Control& panel_;
  int height_;
  bool expanded_ = true;
  std::vector<KW_Object*> items_;
  // Only while it is folded:
  std::vector<std::unique_ptr<KW_Object>> folded_items_;
  std::vector<const KW_Control*> unmoved_;  // what didn't lie below it
  Point panel_position_;
};

// The groups of a screen.
class ListItemGroupList {
 public:
  ListItemGroup& Add(std::unique_ptr<ListItemGroup> group);
  // Null when it isn't listed.
  std::unique_ptr<ListItemGroup> Remove(ListItemGroup& group);
  // The first whose band has the control, or null.
  ListItemGroup* FindByControl(const KW_Control* control) const;
  void Clear() { groups_.clear(); }
  const std::vector<std::unique_ptr<ListItemGroup>>& groups() const { return groups_; }

 private:
  std::vector<std::unique_ptr<ListItemGroup>> groups_;
};

}  // namespace quorli
