/*
 * Runs a form that is either read or edited. SetEditMode switches the typed fields and the editing
 * controls, and ShowBars gives the main frame the buttons that fit the mode. Fields with fixed
 * answers share one list: Ask notes the field in asked_, and OnChildHidden writes the chosen
 * answer into it. Saving, restoring and taking a photo go to Save, Restore and TakePhoto, which
 * the option buttons, the last typed field or a picked file set off.
 */
#include "app/screens/profile/personal_form_ui.h"

#include <algorithm>
#include <utility>

#include "app/core/screen/form_ui.h"
#include "app/core/screen/main_frame_ui.h"
#include "kit/base/presets/lookup_presets.h"
#include "kit/base/text_table.h"
#include "kit/ui/controls/rich_edit.h"
#include "kit/ui/controls/scrollbar.h"
#include "platform/image_file_dialog.h"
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
      // The start of the name is enough, so EditPanel3 and EditPanel12 both count. The controls
      // found here are the ones that SetEditMode shows and hides.
      if (object->name().starts_with(kind)) edit_controls_.push_back(&control);
    }
    // SetEditMode later makes only the typed fields pickable. A field that is answered from a list
    // stays as it is set here.
    if (dynamic_cast<KW_EditBase*>(&control)) control.SetPickable(false);
    if (auto* const edit = dynamic_cast<KW_RichEdit*>(&control)) {
      edit->on_text_changed = [this, edit] { FitEditToText(*edit); };
    }
  }
}

void PersonalFormUI::SetTypedFields(const std::vector<int>& numbers) {
  for (const int number : numbers) typed_fields_.push_back(&GetField(number));
  LinkFields(typed_fields_, [this] { Save(); });
}

void PersonalFormUI::SetQuestion(int number, std::function<void()> ask) {
  // This call gets a copy because the next one moves ask away; in the reverse order the panel
  // would be given an empty function.
  OnClick("EditPanel" + std::to_string(number), ask);
  OnClick("DropButton" + std::to_string(number), std::move(ask));
}

// The district's controls must be numbered right after the city's: with number 6, EditPanel6 and
// DropButton6 ask for the city, EditPanel7 and DropButton7 for the district. The other two numbers
// name the fields that take the answers.
void PersonalFormUI::SetTownFields(int number, int city, int district) {
  city_ = city;
  district_ = district;
  SetQuestion(number, [this] { Ask(city_, Text::ChooseCity, GetTowns(0)); });
  SetQuestion(number + 1, [this] { AskForDistrict(); });
}

KW_EditBase& PersonalFormUI::GetField(int number) const {
  return *project().Find<KW_EditBase>("Edit" + std::to_string(number));
}

// Works on a copy, so the field keeps its line breaks. A text of two lines, "North" and "Gate 2",
// comes back as "North Gate 2".
std::string PersonalFormUI::GetLine(int number) const {
  std::string text = GetField(number).text();
  std::ranges::replace(text, '\n', ' ');
  return text;
}

// --- Reading and editing ---

void PersonalFormUI::SetEditMode(bool edit) {
  is_editing_ = edit;
  for (KW_EditBase* field : typed_fields_) field->SetPickable(edit);
  for (KW_Control* control : edit_controls_) control->SetVisible(edit);
  manager().desktop().SetFocus(nullptr);
  // The bars belong to the main frame, so a hidden form must leave them to the screen in front.
  // OnVisibleChanged catches up when this one is shown.
  if (IsVisible()) ShowBars();
}

void PersonalFormUI::ShowBars() {
  MainFrameUI::SetTitle(GetText(GetTitle()));
  if (!is_editing_) {
    return MainFrameUI::ShowOptionButtons({OptionButton::kBack, OptionButton::kEdit});
  }
  // Cancel leads to Restore and so needs a reading mode to return to. A form that can't be read
  // offers the way back instead.
  const OptionButton way_out = CanBeRead() ? OptionButton::kCancel : OptionButton::kBack;
  MainFrameUI::ShowOptionButtons({way_out, OptionButton::kAction});
  MainFrameUI::SetOptionCaption(OptionButton::kAction, GetText(Text::Save));
}

void PersonalFormUI::OnVisibleChanged(bool visible) {
  // Cleared on showing as well as on hiding, so files picked for an earlier visit are not taken
  // for this one.
  is_picking_ = false;
  if (!visible) return;
  HideChildren();
  for (const auto& object : project().objects()) {
    if (auto* const edit = dynamic_cast<KW_RichEdit*>(&object->control())) FitEditToText(*edit);
  }
  auto* const bar = project().Find<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  bar->SetValue(bar->min());
  ShowBars();
}

// --- Questions ---

void PersonalFormUI::AskForDistrict() {
  // An empty or unknown city name finds no preset, and then no list opens, since the districts are
  // looked up by the city's id.
  const ZipCodePreset* const city = FindZipCodeByName(GetField(city_).text());
  if (city) Ask(district_, Text::ChooseDistrict, GetTowns(city->id()));
}

void PersonalFormUI::Ask(int field, int32_t title, const std::vector<std::string>& answers) {
  constexpr size_t kFew = 5;
  asked_ = field;
  answers_->SetTitle(GetText(title));
  // The search panel appears from six answers on.
  answers_->ShowSearchPanel(answers.size() > kFew);
  answers_->ClearOptions();
  for (const std::string& answer : answers) {
    answers_->AddOption(answer, "", answer == GetField(field).text());
  }
  answers_->ShowModal();
}

void PersonalFormUI::OnChildHidden(UI& child, DialogResult result) {
  CustomUI::OnChildHidden(child, result);
  if (!answers_.Is(child) || result != DialogResult::kOk) return;
  // SetText tells whether the text has changed. Choosing the same city again therefore keeps the
  // district, while another city empties it, as the old district belongs to the former one.
  const bool is_new = GetField(asked_).SetText(answers_->GetChosenOption()->text);
  if (is_new && asked_ == city_) GetField(district_).SetText("");
}

void PersonalFormUI::PickPhoto() {
  is_picking_ = true;
  ImageFileDialog& dialog = ImageFileDialog::GetInstance();
  dialog.SetAllowSeveral(false);
  dialog.SetIncludeVideos(false);
  dialog.PickMedia();
}

void PersonalFormUI::OnPicked(const std::vector<PickedFile>& files) {
  const bool is_photo = !files.empty() && files[0].kind == PickedFile::Kind::kPicture;
  // The order of the conditions matters: TakePhoto is reached only while editing and with a
  // picture, and the notice appears only when it was tried and failed. A cancelled dialog or a
  // video passes silently.
  if (is_editing_ && is_photo && !TakePhoto(files[0].path)) {
    ShowNotice(GetText(Text::PhotoUnreadable));
  }
}

// --- Events ---

bool PersonalFormUI::OnOptionButton(OptionButton button) {
  switch (button) {
    case OptionButton::kEdit:
      SetEditMode(true);
      return true;
    case OptionButton::kCancel:
      Restore();
      return true;
    case OptionButton::kAction:
      Save();
      return true;
    default:
      return false;
  }
}

bool PersonalFormUI::OnEvent(const UIEvent& event) {
  if (!IsVisible()) return false;
  switch (event.id) {
    case UIEventId::kBackRequested:
      SlideBack();
      return true;
    case UIEventId::kOptionButtonClicked:
      return OnOptionButton(static_cast<OptionButton>(event.value));
    case UIEventId::kFilesPicked:
      // They may be for a screen that the user has left meanwhile.
      if (std::exchange(is_picking_, false)) OnPicked(*event.Data<std::vector<PickedFile>>());
      return true;
    default:
      return CustomUI::OnEvent(event);
  }
}

}  // namespace quorli
