#pragma once

#include <string>
#include <vector>

#include "app/core/custom_list_ui.h"

namespace quorli {

// What the list shows, as a server would keep it.
struct Lesson {
  std::string title = {};
  std::string time = {};
  float order = 0;
  bool is_new = false;
};

class LessonItem : public ItemInfo {
 public:
  explicit LessonItem(Lesson& lesson) : lesson(lesson) {
    text = lesson.title;
    left_text = lesson.time;
    button = ItemButton::kWorks;
  }
  bool IsNew() const { return lesson.is_new; }

  Lesson& lesson;
};

// The lessons of a class, which can be read, removed, and dragged into another order.
class SampleListUI : public CustomListUI<LessonItem> {
 public:
  explicit SampleListUI(std::vector<Lesson>& lessons) : lessons_(lessons) {}

  const char* GetClassName() const override { return "SampleListUI"; }
  void BindControls(ContextObjects& context) override;
  void OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) override;

 protected:
  void FillItems() override;
  void OnItemClick(LessonItem& item, int part) override;

 private:
  enum Part { kDelete = kFirstOwnPart };

  std::vector<Lesson>& lessons_;
};

}  // namespace quorli
