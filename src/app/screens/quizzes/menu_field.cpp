/*
 * Holds a one-based choice for a form. A click on any of the three controls asks get_choices for
 * the current captions and opens them as a menu; the picked entry goes through SetValue, and then
 * on_chosen is told.
 */
#include "app/screens/quizzes/menu_field.h"

#include <utility>

#include "kit/ui/controls/label.h"
#include "kit/ui/look.h"

namespace quorli {

MenuField::MenuField(CustomUI& screen, ScreenText title)
    : screen_(screen), title_(std::move(title)), label_(*screen.Require<KW_Label>("AnsLabel")) {
  for (const char* name : {"AnsPanel", "AnsLabel", "DropButton"}) {
    screen.OnClick(name, [this] { ShowChoices(); });
  }
  screen.AddInput([this] { return std::to_string(value_); });
}

void MenuField::SetValue(int value) {
  const std::vector<std::string> choices = get_choices();
  // Checked against the captions of this moment, since the list may have changed: of three
  // captions, 3 is kept and 4 becomes kNone.
  value_ = value > 0 && value <= std::ssize(choices) ? value : kNone;
  label_.SetCaption(value_ == kNone ? label_.hint() : choices[value_ - 1]);
  label_.SetTextColor(look::kInk.WithAlpha(value_ == kNone ? 0.5f : 1));
}

void MenuField::ShowChoices() {
  std::vector<MenuAction> actions;
  for (std::string& caption : get_choices()) {
    const int value = static_cast<int>(actions.size()) + 1;
    actions.push_back({std::move(caption), [this, value] {
                         SetValue(value);
                         if (on_chosen) on_chosen();
                       }});
  }
  if (actions.empty()) return screen_.ShowNotice(when_empty);
  screen_.ShowMenu(std::move(actions), title_);
}

}  // namespace quorli
