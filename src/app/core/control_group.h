#pragma once

#include <vector>

#include "kit/ui/control.h"
#include "kit/ui/layout/project.h"

namespace quorli {

// Controls that have the same groupid in their layout, to be moved and shown as one.
class ControlGroup {
 public:
  ControlGroup(const KW_Project& layout, int id) {
    for (const auto& object : layout.objects()) {
      KW_Control& control = object->control();
      if (control.group_id() == id) controls_.push_back(&control);
    }
  }

  void MoveBy(int dx, int dy) const {
    for (KW_Control* control : controls_) control->MoveBy(dx, dy);
  }
  void SetVisible(bool visible) const {
    for (KW_Control* control : controls_) control->SetVisible(visible);
  }

 private:
  std::vector<KW_Control*> controls_;
};

}  // namespace quorli
