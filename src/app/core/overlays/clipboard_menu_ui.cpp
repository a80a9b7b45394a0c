/*
 * Runs a popup menu with one row per option bit, opened for a text field or with a map of actions.
 * In both cases SetOptions comes first: it forgets the previous use and stacks the offered rows,
 * so the new field or actions are stored after it. ShowAt then places the menu. Choose hides it
 * and either runs the stored action, or applies the option to the field, if there is one, and
 * posts an event.
 */
#include "app/core/overlays/clipboard_menu_ui.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "app/core/drawing.h"
#include "app/core/screen/find_screen.h"
#include "kit/base/clipboard.h"
#include "kit/ui/controls/edit_base.h"

namespace quorli {

void ClipboardMenuUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  context.anchor->control().on_after_draw = [this] {
    if (chosen_) DrawFocusFrame(chosen_->button->bounds());
  };
  SetFlag(kFocusable, false);
  SetFlag(kTopMost | kOverlay, true);
  for (int i = 0; i < kOptionCount; ++i) {
    const std::string number = std::to_string(i);
    // Button 4 stands for bit 0x10, kKeep, so the numbers in the layout must follow the enum.
    const int option = 1 << i;
    KW_Control* const button = project().Find("OptionButton" + number);
    rows_[i] = {option,
                button,
                {project().Find("OptionIcon" + number), project().Find("OptionLabel" + number)}};
    // A click would come only after the field has lost the focus.
    button->on_mouse_up = [this, button, option](MouseButton pressed, int, int) {
      const bool is_on_button = button->bounds().Contains(manager().desktop().pointer());
      if (pressed == MouseButton::kLeft && is_on_button) Choose(option);
    };
  }
  // SetOptions and the arrow keys go through the rows from the top. chosen_ points into this
  // array, so it must not be reordered later.
  std::ranges::sort(rows_, {}, [](const Row& row) { return row.button->top(); });
  manager().desktop().on_edit_menu = [this](KW_EditBase& field) { ShowFor(field); };
}

// The desktop's handler holds `this`, so it must not stay behind when the screen closes.
void ClipboardMenuUI::OnClose() { manager().desktop().on_edit_menu = nullptr; }

void ClipboardMenuUI::SetOptions(int options) {
  field_ = nullptr;
  chosen_ = nullptr;
  actions_.clear();
  KW_Control& card = context().anchor->control();
  const int margin = rows_[0].button->left() - card.left();
  int y = card.top() + margin;
  for (const Row& row : rows_) {
    const bool is_offered = options & row.option;
    const int offset = y - row.button->top();
    for (KW_Control* control : {row.button, row.looks[0], row.looks[1]}) {
      control->SetVisible(is_offered);
      control->MoveBy(0, offset);
    }
    Enable(row.option, true);
    // A hidden row is moved too but takes no space: after an offered row from 10 to 50, a hidden
    // row and the next offered one both go to 50.
    if (is_offered) y = row.button->bottom();
  }
  card.SetSize(card.width(), y + margin - card.top());
  SetClientSize(card.width(), card.height());
}

void ClipboardMenuUI::ChooseFirst() {
  chosen_ = nullptr;
  ChooseNext(/*forward=*/true);
}

// While a field's menu has nothing chosen, the keys are the field's.
bool ClipboardMenuUI::UseKey(KeyCode key) {
  if (actions_.empty() && !chosen_) return false;
  if (key == KeyCode::kEnter && chosen_) {
    Choose(chosen_->option);
    return true;
  }
  // Home and PageUp start from the top and so count as going down; End and PageDown start from the
  // bottom and count as going up.
  const bool goes_down = key == KeyCode::kDown || key == KeyCode::kHome || key == KeyCode::kPageUp;
  const bool goes_up = key == KeyCode::kUp || key == KeyCode::kEnd || key == KeyCode::kPageDown;
  if (!goes_down && !goes_up) return false;
  if (key != KeyCode::kDown && key != KeyCode::kUp) chosen_ = nullptr;  // from the edge
  ChooseNext(/*forward=*/goes_down);
  return true;
}

void ClipboardMenuUI::ChooseNext(bool forward) {
  std::vector<const Row*> offered;
  for (const Row& row : rows_) {
    if (row.button->visible() && row.button->enabled()) offered.push_back(&row);
  }
  if (!forward) std::ranges::reverse(offered);
  const auto chosen = std::ranges::find(offered, chosen_);
  // With nothing chosen the search gives the end, so that case and the last row both lead to the
  // front. Going up, the list is reversed and its front is the lowest row.
  chosen_ = chosen >= offered.end() - 1 ? offered.front() : chosen[1];
}

void ClipboardMenuUI::OnResize(int width, int height) {
  CustomUI::OnResize(width, height);
  // The remembered point is used again, as the menu may no longer fit where it was.
  if (IsVisible()) ShowAt(place_.x, place_.y);
}

void ClipboardMenuUI::ShowAt(int x, int y) {
  place_ = {x, y};
  const Size window = manager().GetScreenSize();
  const Size menu = client_size();
  const int distance = rows_[0].button->height() / 2;
  const int margin = distance / 4;
  const auto keep_inside = [margin](int place, int length, int window_length) {
    // With a margin of 5, a menu 100 long at 350 in a window of 400 moves to 295. The margin at
    // the start wins, so a menu longer than the window runs over the far end.
    return std::max(std::min(place, window_length - margin - length), margin);
  };
  const int above = y - distance - menu.height;
  SetPosition(keep_inside(x - menu.width / 2, menu.width, window.width),
              keep_inside(above >= margin ? above : y + distance, menu.height, window.height));
  SetVisible(true);
}

void ClipboardMenuUI::ShowActions(HandlerUI& owner, Point place, Actions actions) {
  auto* const menu = FindScreen<ClipboardMenuUI>(owner.manager());
  if (!menu || actions.empty()) return;
  int options = 0;
  for (auto& [option, action] : actions) {
    options |= option;
    action = owner.DuringVisit(std::move(action));
  }
  menu->SetOptions(options);
  menu->actions_ = std::move(actions);
  menu->ShowAt(place.x, place.y);
}

// --- For text fields ---

void ClipboardMenuUI::ShowFor(KW_EditBase& field) {
  SetOptions(field.text().empty() ? kPaste : kPaste | kSelect | kCopy | kCut);
  // Must follow SetOptions, which enables every row.
  Enable(kCopy, field.HasSelection());
  Enable(kCut, field.HasSelection());
  const Point pointer = manager().desktop().pointer();
  ShowAt(pointer.x, pointer.y);
  field_ = &field;
}

void ClipboardMenuUI::Enable(int option, bool enabled) {
  constexpr float kFaint = 0.4f;
  const Row& row = *std::ranges::find(rows_, option, &Row::option);
  row.button->SetEnabled(enabled);
  for (KW_Control* look : row.looks) look->SetOpacity(enabled ? 1 : kFaint);
}

void ClipboardMenuUI::Choose(int option) {
  // Read before the menu is hidden, since OnVisibleChanged clears field_.
  KW_EditBase* const field = field_;
  SetVisible(false);
  // Taken out before the action runs, as that may open this menu again and store new actions.
  const Actions actions = std::exchange(actions_, {});
  if (!actions.empty()) return actions.at(static_cast<Option>(option))();
  std::any data;
  if (field) {
    // The desktop is asked first, because the field may have been destroyed and visible() would
    // then read freed memory.
    if (!manager().desktop().ContainsControl(field) || !field->visible()) return;
    field->SetFocus();
    Apply(option, *field);
    // std::any gives a value back only as the exact type stored, so the const pointer type matters
    // to whoever reads it.
    data = static_cast<const KW_EditBase*>(field);
  }
  manager().PostEvent(UIEventId::kMenuOptionChosen, option, std::move(data));
}

void ClipboardMenuUI::Apply(int option, KW_EditBase& field) {
  switch (option) {
    case kPaste:
      if (!PastePicture()) field.Paste();
      break;
    case kSelect:
      field.SelectAtCaret();
      break;
    case kCopy:
      field.Copy();
      break;
    case kCut:
      field.Cut();
      break;
  }
}

// False also when no screen has a use for it: the clipboard often has a text as well.
bool ClipboardMenuUI::PastePicture() {
  Clipboard* const clipboard = GetClipboard();
  // The order matters: the event is sent only when the clipboard holds a picture.
  return clipboard && clipboard->HasBitmap() && SendEvent(UIEventId::kPicturePasted);
}

void ClipboardMenuUI::OnVisibleChanged(bool visible) {
  if (!visible) field_ = nullptr;
}

// A field that is left or has gone needs no menu.
void ClipboardMenuUI::Update(float seconds) {
  CustomUI::Update(seconds);
  // The pointers are only compared, so this also works when the field no longer exists.
  if (field_ && manager().desktop().focus() != field_) SetVisible(false);
}

}  // namespace quorli
