/*
 * Lets Enter lead through a set of edit fields and send them, and empties them when a new visit
 * starts. A derived screen passes its fields to SetFields while it binds its controls;
 * OnVisibleChanged later clears that same list, unless the user is coming back from a child
 * screen.
 */
#include "app/core/screen/form_ui.h"

#include <algorithm>
#include <utility>

#include "kit/ui/controls/scrollbar.h"

namespace quorli {

void LinkFields(const std::vector<KW_EditBase*>& fields, std::function<void()> send) {
  for (size_t i = 0; i < fields.size(); ++i) {
    fields[i]->on_key_down = [fields, i, send](KeyCode key) {
      if (key != KeyCode::kEnter) return false;
      // The search starts behind this field and doesn't wrap: with fields A, B and C and only A
      // empty, Enter in B sends.
      const auto next = std::find_if(fields.begin() + i + 1, fields.end(),
                                     [](KW_EditBase* field) { return field->text().empty(); });
      if (next == fields.end()) {
        send();
      } else {
        (*next)->SetFocus();
      }
      return false;
    };
  }
}

void FormUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  if (project().Find("BackButton"))
    OnClick("BackButton", [this] { Discard([this] { GoBack(); }); });
  Handle(UIEventId::kBackRequested, [this](const UIEvent&) {
    GoBack();
    return true;
  });
}

void FormUI::SetFields(ContextObjects& context, std::vector<KW_EditBase*> fields,
                       std::function<void()> send) {
  fields_ = std::move(fields);
  LinkFields(fields_, std::move(send));
  // Needs at least one field, as front() of an empty vector is undefined.
  context.focus = project().FindObjectByControl(fields_.front());
}

void FormUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  auto* const bar = project().Find<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  // The scroll bar is set on each showing, but its position and the texts are reset only for a new
  // visit.
  if (IsReturning()) return;
  if (bar) bar->SetValue(bar->min());
  for (KW_EditBase* field : fields_) field->SetText("");
}

}  // namespace quorli
