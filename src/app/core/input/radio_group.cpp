/*
 * Keeps one selected index and sets the mark of all boxes from it, so that checking one box clears
 * the others.
 */
#include "app/core/input/radio_group.h"

#include "app/core/screen/custom_ui.h"
#include "kit/ui/controls/check_box.h"

namespace quorli {

void RadioGroup::Bind(CustomUI& screen, std::initializer_list<std::string_view> boxes) {
  for (const std::string_view name : boxes) {
    auto* const box = screen.Require<KW_CheckBox>(name);
    // The index is taken before the box is appended, so the first box gets 0, the second 1,
    // matching its place in boxes_.
    box->on_click = [this, index = static_cast<int>(boxes_.size())] { Select(index); };
    boxes_.push_back(box);
  }
}

void RadioGroup::Select(int index) {
  selected_ = index >= 0 && index < std::ssize(boxes_) ? index : kNone;
  for (int i = 0; i < std::ssize(boxes_); ++i) boxes_[i]->SetChecked(i == selected_);
  if (on_changed) on_changed();
}

std::string RadioGroup::GetCaption() const {
  return selected_ == kNone ? "" : boxes_[selected_]->caption();
}

void RadioGroup::SetVisible(bool visible) {
  for (KW_CheckBox* box : boxes_) box->SetVisible(visible);
}

}  // namespace quorli
