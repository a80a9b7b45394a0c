#pragma once

#include "app/backend/records/schedule.h"
#include "app/core/screen/custom_ui.h"

namespace quorli {

// Leads from any screen to the chat of a class.
class ClassChat {
 public:
  explicit ClassChat(CustomUI& screen) : screen_(screen) {}

  // False when the user isn't in it, or the teacher hasn't opened it yet.
  bool Open(const Schedule& schedule);

 private:
  CustomUI& screen_;
  UIRef chat_;
};

}  // namespace quorli
