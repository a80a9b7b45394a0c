#include "app/core/screen/personal_form_ui.h"

#include <algorithm>
#include <utility>

#include "app/core/list/option_list_ui.h"
#include "app/core/screen/form_ui.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "texts/profile.h"

namespace quorli {
namespace {

std::vector<std::string> GetTowns(int32_t parent) {
  std::vector<std::string> names;
  for (const ZipCodePreset* town : GetZipCodesByParent(parent)) names.push_back(town->name);
  return names;
}

}  // namespace

// --- Controls ---

void PersonalFormUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  for (const auto& object : project().objects()) {
    KW_Control& control = object->control();
    for (const char* kind : {"FieldPlate", "EditPanel", "DropButton", "PhotoButton"}) {
      if (object->name().ends_with(kind)) edit_controls_.push_back(&control);
    }
    if (dynamic_cast<KW_EditBase*>(&control)) control.SetPickable(false);
    if (auto* const edit = dynamic_cast<KW_RichEdit*>(&control)) {
      edit->on_text_changed = [this, edit] { FitEditToText(*edit); };
    }
  }
}

void PersonalFormUI::SetTypedFields(const std::vector<std::string>& names) {
  for (const std::string& name : names) typed_fields_.push_back(&GetField(name));
  LinkFields(typed_fields_, [this] { Save(); });
}

void PersonalFormUI::SetQuestion(const std::string& field, std::function<void()> ask) {
  OnClick(field + "EditPanel", ask);
  OnClick(field + "DropButton", std::move(ask));
}

void PersonalFormUI::SetTownFields() {
  SetQuestion("City", [this] { AskForCity(); });
  SetQuestion("District", [this] { AskForDistrict(); });
}

KW_EditBase& PersonalFormUI::GetField(const std::string& name) const {
  return *Require<KW_EditBase>(name + "Edit");
}

std::string PersonalFormUI::GetLine(const std::string& field) const {
  std::string text = GetField(field).text();
  std::ranges::replace(text, '\n', ' ');
  return text;
}

// --- Reading and editing ---

void PersonalFormUI::SetEditMode(bool edit) {
  is_editing_ = edit;
  for (KW_EditBase* field : typed_fields_) field->SetPickable(edit);
  for (KW_Control* control : edit_controls_) control->SetVisible(edit);
  if (ContainsControl(manager().desktop().focus())) manager().desktop().SetFocus(nullptr);
  RememberInput();
  UpdateBars();
}

std::optional<PageBars> PersonalFormUI::GetBars() {
  if (!is_editing_)
    return PageBars{GetTitle(), {{OptionButton::kEdit, [this] { SetEditMode(true); }}}};
  const BarButton save{OptionButton::kAction, [this] { Save(); }, Text::Save};
  if (!CanBeRead()) return PageBars{GetTitle(), {save}};
  const auto cancel = [this] { Discard([this] { Restore(); }); };
  return PageBars{GetTitle(), {{OptionButton::kCancel, cancel}, save}};
}

void PersonalFormUI::OnVisibleChanged(bool visible) {
  if (!visible) return;
  for (const auto& object : project().objects()) {
    if (auto* const edit = dynamic_cast<KW_RichEdit*>(&object->control())) FitEditToText(*edit);
  }
  auto* const bar = Require<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  bar->SetValue(bar->min());
}

// --- Questions ---

void PersonalFormUI::AskForCity() { Ask("City", Text::ChooseCity, GetTowns(0)); }

void PersonalFormUI::AskForDistrict() {
  const ZipCodePreset* const city = FindZipCodeByName(GetField("City").text());
  if (!city) return AskForCity();  // that has the districts
  Ask("District", Text::ChooseDistrict, GetTowns(city->id()));
}

// Districts of several cities have the same name.
void PersonalFormUI::FillZipCode() {
  const ZipCodePreset* const city = FindZipCodeByName(GetField("City").text());
  if (!city) return;
  for (const ZipCodePreset* town : GetZipCodesByParent(city->id())) {
    if (town->name == GetField("District").text()) SetZipCode(town->postal_id);
  }
}

void PersonalFormUI::SetZipCode(std::string_view code) {
  if (auto* const field = project().Find<KW_EditBase>("ZipCodeEdit")) field->SetText(code);
}

void PersonalFormUI::Ask(const std::string& field, int32_t title,
                         const std::vector<std::string>& answers) {
  constexpr size_t kFew = 5;
  answers_->SetTitle(GetText(title));
  answers_->ShowSearchPanel(answers.size() > kFew);
  answers_->ClearOptions();
  for (const std::string& answer : answers) {
    const auto choose = [=, this] {
      const bool is_new = GetField(field).SetText(answer);
      if (is_new && field == "City") {
        GetField("District").SetText("");
        SetZipCode("");
        AskForDistrict();
      }
      if (is_new && field == "District") FillZipCode();
    };
    answers_->AddAction(answer, choose, answer == GetField(field).text());
  }
  ShowDialog(*answers_);
}

}  // namespace quorli
