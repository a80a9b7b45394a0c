/*
 * Fills a list with lessons that the screen itself holds, sorted by their order value. Dragging
 * writes that value into the lesson, and deleting erases the lesson and rebuilds the items once
 * confirmed.
 */
#include "tools/viewer/sample_list_ui.h"

namespace quorli {

void SampleListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage("empty_cards", "還沒有課程", "老師排好時間以後，就會出現在這裡。");
  AddMark("NewPanel", &LessonItem::IsNew);
  AddButton(kDelete, "DeleteButton");
  EnableDragOrder([](const LessonItem& item) { return item.lesson->order; },
                  [](LessonItem& item, float order) { item.lesson->order = order; });
}

void SampleListUI::FillItems() {
  for (const RefPtr<Lesson>& lesson : lessons_) AddItem(lesson);
  SortItems(
      [](const LessonItem& a, const LessonItem& b) { return a.lesson->order < b.lesson->order; });
}

void SampleListUI::OnItemClick(LessonItem& item, int part) {
  // Runs for a click on any part, so pressing delete and then declining also clears the mark.
  item.lesson->is_new = false;
  if (part != kDelete) return;
  // Captures the lesson, not the item, so the record stays alive until the question is answered.
  Confirm("要刪除「" + item.lesson->title + "」嗎？", [this, lesson = item.lesson] {
    std::erase(lessons_, lesson);
    RefreshItems();
  });
}

}  // namespace quorli
