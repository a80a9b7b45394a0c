/*
 * Adds a search, and a footer for confirming several choices, to the option list of the base
 * class. Typing filters the options, updates the note that none was found, and lays the list out
 * again. When several may be chosen, a tap flips the option's chosen flag, which the confirm
 * button and the drawn box follow; otherwise taps and marks are left to the base class.
 */
#include "app/core/list/option_list_ui.h"

#include <algorithm>

#include "kit/ui/controls/check_box.h"
#include "kit/ui/controls/edit.h"

namespace quorli {
namespace {

constexpr const char* kFooter[] = {"ConfirmPanel", "ConfirmLine", "ConfirmButton"};

}  // namespace

void OptionListUI::BindControls(ContextObjects& context) {
  CustomOptionListUI::BindControls(context);
  search_ = Require<KW_Edit>("SearchEdit");
  search_->on_text_changed = [this] { OnSearchChanged(); };
  list().BindSearch(*search_);
  clear_button_ = Require("ClearButton");
  ClearOnClick("ClearButton", *search_);
  footer_ = Require("ConfirmPanel");
  confirm_button_ = Require("ConfirmButton");
  confirm_button_->on_click = [this] { Confirm(); };
  box_ = Require<KW_BitCheckBox>("SelectBox");
  // It stays hidden, as DrawMark uses it like a stamp for one option after another.
  box_->Hide();
}

void OptionListUI::OnResize(int width, int height) {
  CustomOptionListUI::OnResize(width, height);
  // The group is made once, with the height that the panel has at the first resize.
  // OnVisibleChanged uses it unchecked, so a resize has to come before the first showing.
  if (search_group_) return;
  KW_Object& panel = *project().FindObject("SearchPanel");
  search_group_ = std::make_unique<ListItemGroup>(*this, panel, panel.control().height());
}

void OptionListUI::OnVisibleChanged(bool visible) {
  if (visible) {
    search_group_->SetExpanded(shows_search_);
    // The filter, the note and the clear button are reset here as well, so nothing depends on
    // whether SetText calls on_text_changed.
    search_->SetText("");
    Filter("");
    Require("NotFoundLabel")->Hide();
    clear_button_->Hide();
    for (const char* part : kFooter) Require(part)->SetVisible(ChoosesSeveral());
    confirm_button_->SetEnabled(!GetSelectedOptions().empty());
  }
  CustomOptionListUI::OnVisibleChanged(visible);
  if (visible) PlaceFooter();
}

// Folding the search away has lifted it as well.
void OptionListUI::PlaceFooter() {
  // One offset for all the parts keeps them together. If the anchor ends at 800 and the panel at
  // 760, they go down by 40; once they are in place, the offset is 0.
  const int offset = context().anchor->control().bottom() - footer_->bottom();
  for (const char* part : kFooter) Require(part)->MoveBy(0, offset);
}

int OptionListUI::GetFooterHeight() const { return ChoosesSeveral() ? footer_->height() : 0; }

void OptionListUI::OnSearchChanged() {
  clear_button_->SetVisible(!search_->text().empty());
  Filter(search_->text());
  // This reads the flags that Filter has just set. With no options at all none_of is true, so the
  // note shows then too.
  Require("NotFoundLabel")
      ->SetVisible(!search_->text().empty() &&
                   std::ranges::none_of(options(), &OptionItem::visible));
  LayoutOptions();
}

std::vector<OptionItem*> OptionListUI::GetSelectedOptions() const {
  std::vector<OptionItem*> selected;
  // Options that the search hides still count, so a choice survives further typing. The pointers
  // lead to the options themselves, not to copies.
  for (OptionItem& option : options()) {
    if (option.chosen) selected.push_back(&option);
  }
  return selected;
}

void OptionListUI::OnOptionChosen(OptionItem& option) {
  if (!ChoosesSeveral()) return CustomOptionListUI::OnOptionChosen(option);
  option.chosen = !option.chosen;
  confirm_button_->SetEnabled(!GetSelectedOptions().empty());
}

void OptionListUI::DrawMark(OptionItem& option, const ItemPainter& painter) {
  if (!ChoosesSeveral()) return CustomOptionListUI::DrawMark(option, painter);
  box_->SetChecked(option.chosen);
  painter.Draw(box_);
}

}  // namespace quorli
