#pragma once

#include <string>
#include <utility>
#include <vector>

#include "app/core/list/custom_list_ui.h"

namespace quorli {

// What the list shows, as the store would keep it.
struct Lesson : RefCountable {
  Lesson(std::string title, std::string time, float order, bool is_new = false)
      : title(std::move(title)), time(std::move(time)), order(order), is_new(is_new) {}

  std::string title;
  std::string time;
  float order;
  bool is_new;
};

class LessonItem : public ItemInfo {
 public:
  explicit LessonItem(RefPtr<Lesson> record) : lesson(std::move(record)) {
    text = lesson->title;
    left_text = lesson->time;
    button = ItemButton::kWorks;
  }
  const RefCountable* GetRecord() const override { return lesson.get(); }
  bool IsNew() const { return lesson->is_new; }

  const RefPtr<Lesson> lesson;
};

// The lessons of a class, which can be read, removed, and dragged into another order.
class SampleListUI : public CustomListUI<LessonItem> {
 public:
  explicit SampleListUI(std::vector<RefPtr<Lesson>> lessons) : lessons_(std::move(lessons)) {}

  const char* GetClassName() const override { return "SampleListUI"; }
  void BindControls(ContextObjects& context) override;

 protected:
  void FillItems() override;
  void OnItemClick(LessonItem& item, int part) override;

 private:
  enum Part { kDelete = kFirstOwnPart };

  std::vector<RefPtr<Lesson>> lessons_;
};

}  // namespace quorli
