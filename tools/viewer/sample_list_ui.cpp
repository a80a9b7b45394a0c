#include "tools/viewer/sample_list_ui.h"

#include <algorithm>

namespace quorli {

void SampleListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage("empty_cards", "還沒有課程", "老師排好時間以後，就會出現在這裡。");
  AddMark("NewPanel", &LessonItem::IsNew);
  AddButton(kDelete, "DeleteButton");
  EnableDragOrder([](const LessonItem& item) { return item.lesson.order; },
                  [](LessonItem& item, float order) { item.lesson.order = order; });
}

void SampleListUI::FillItems() {
  std::ranges::sort(lessons_, {}, &Lesson::order);
  for (Lesson& lesson : lessons_) AddItem(lesson);
}

void SampleListUI::OnItemClick(LessonItem& item, int part) {
  if (part == kDelete) {
    ShowMessageBox({.text = "要刪除「" + item.lesson.title + "」嗎？",
                    .key = item.lesson.title,
                    .buttons = MessageButtons::kYesNo});
  } else {
    item.lesson.is_new = false;
  }
}

void SampleListUI::OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) {
  if (result != DialogResult::kYes) return;
  std::erase_if(lessons_, [&](const Lesson& lesson) { return lesson.title == request.key; });
  RefreshItems();
}

}  // namespace quorli
