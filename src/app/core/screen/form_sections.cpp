#include "app/core/screen/form_sections.h"

#include <utility>

#include "app/core/screen/custom_ui.h"

namespace quorli {

void FormSections::Bind(CustomUI& screen, KW_Control& anchor,
                        std::initializer_list<std::string_view> panels) {
  screen_ = &screen;
  anchor_ = &anchor;
  const KW_Control* const background = screen.project().Find("BasePanel");
  for (const std::string_view name : panels) {
    Section section{.panel = screen.Require(name)};
    section.members.push_back({section.panel});
    for (const auto& object : screen.project().objects()) {
      KW_Control* const control = &object->control();
      if (control == section.panel || control == anchor_ || control == background) continue;
      const int middle = control->top() + control->height() / 2;
      if (middle >= section.panel->bottom()) {
        section.below.push_back(control);
      } else if (middle >= section.panel->top()) {
        section.members.push_back({control});
      }
    }
    sections_.emplace(name, std::move(section));
  }
}

// The panel of a collapsed section has no height, and marks where the section will open.
void FormSections::Show(std::string_view panel, bool shown) {
  Section& section = sections_.find(panel)->second;
  if (std::exchange(section.is_shown, shown) == shown) return;
  const int top = section.panel->top();
  const int old_height = section.panel->height();
  for (Member& member : section.members) {
    KW_Control& control = *member.control;
    if (shown) {
      control.SetTop(top + member.top);
      control.SetHeight(member.height);
    } else {
      member = {&control, control.top() - top, control.height(), control.visible()};
    }
    control.SetVisible(shown && member.was_visible);
  }
  if (!shown) section.panel->SetHeight(0);

  const int growth = section.panel->height() - old_height;
  for (KW_Control* control : section.below) control->MoveBy(0, growth);
  anchor_->SetHeight(anchor_->height() + growth);
  screen_->FitToAnchor();
}

void FormSections::CollapseAll() {
  for (const auto& [panel, section] : sections_) Show(panel, false);
}

}  // namespace quorli
