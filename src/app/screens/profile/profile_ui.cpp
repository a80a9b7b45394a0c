#include "app/screens/profile/profile_ui.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/core/drawing.h"
#include "app/core/form_ui.h"
#include "app/core/main_frame_ui.h"
#include "app/screens/profile/chosen_photo.h"
#include "kit/base/text_table.h"
#include "kit/ui/rich_edit.h"
#include "kit/ui/scrollbar.h"
#include "platform/image_file_dialog.h"
#include "platform/media_folder.h"

namespace quorli {
namespace {

// In the texts that the form shows.
std::string GetGenderText(Gender gender) {
  if (gender == Gender::kMale) return GetText(Text::Male);
  return gender == Gender::kFemale ? GetText(Text::Female) : "";
}

Gender FindGender(std::string_view text) {
  for (const Gender gender : {Gender::kMale, Gender::kFemale}) {
    if (text == GetGenderText(gender)) return gender;
  }
  return Gender::kNone;
}

}  // namespace

// --- Controls ---

void ProfileUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  portrait_ = project().Find("PortraitPanel");
  portrait_->on_after_draw = [this] { DrawPortrait(); };
  OnClick("PhotoButton", [this] { PickPhoto(); });
  OnClick("PortraitPanel", [this] {
    if (is_editing_) PickPhoto();
  });
  OnClick("PayeeLabel", [] { GetGameCenter()->getPayeeInfo(); });
  BindFields();
}

void ProfileUI::BindFields() {
  for (int i = 0; i < kFieldCount; ++i) {
    fields_[i] = project().Find<KW_EditBase>("Edit" + std::to_string(i + 1));
    if (auto* const edit = dynamic_cast<KW_RichEdit*>(fields_[i])) {
      edit->on_text_changed = [this, edit] { FitEditToText(*edit); };
    }
  }
  LinkFields(
      {fields_[kName], fields_[kPhone], fields_[kEmail], fields_[kAddress], fields_[kZipCode]},
      [this] { Save(); });
  town_.Bind(*fields_[kCity], *fields_[kDistrict]);
  const std::function<void()> ask[] = {[this] { AskForGender(); }, [this] { town_.AskForCity(); },
                                       [this] { town_.AskForDistrict(); }};
  for (int i = 0; i < 3; ++i) {
    OnClick("EditPanel" + std::to_string(i + 1), ask[i]);
    OnClick("DropButton" + std::to_string(i + 1), ask[i]);
  }
}

// --- What the form shows ---

void ProfileUI::ShowUser() {
  const UserData& user = GetGameCenter()->user;
  const std::pair<Field, std::string> texts[] = {
      {kName, user.name},       {kPhone, user.phone},     {kGender, GetGenderText(user.gender)},
      {kEmail, user.email},     {kCity, user.city},       {kDistrict, user.district},
      {kAddress, user.address}, {kZipCode, user.zipcode},
  };
  for (const auto& [field, text] : texts) fields_[field]->SetText(text);
  new_photo_path_.clear();
  SetEditMode(false);
}

void ProfileUI::SetEditMode(bool edit) {
  is_editing_ = edit;
  for (int i = 0; i < kFieldCount; ++i) {
    const bool is_typed = i != kGender && i != kCity && i != kDistrict;
    fields_[i]->SetPickable(edit && is_typed);
    project().Find("FieldPlate" + std::to_string(i + 1))->SetVisible(edit);
  }
  for (const char* control : {"EditPanel1", "EditPanel2", "EditPanel3", "DropButton1",
                              "DropButton2", "DropButton3", "PhotoButton"}) {
    project().Find(control)->SetVisible(edit);
  }
  manager().desktop().SetFocus(nullptr);
  if (IsVisible()) ShowBars();
}

void ProfileUI::ShowBars() {
  MainFrameUI::SetTitle(GetText(Text::Profile));
  if (!is_editing_) {
    return MainFrameUI::ShowOptionButtons({OptionButton::kBack, OptionButton::kEdit});
  }
  MainFrameUI::ShowOptionButtons({OptionButton::kCancel, OptionButton::kAction});
  MainFrameUI::SetOptionCaption(OptionButton::kAction, GetText(Text::Save));
}

void ProfileUI::OnVisibleChanged(bool visible) {
  if (new_photo_path_.empty()) new_photo_ = nullptr;
  if (!visible) return;
  HideChildren();
  for (KW_EditBase* field : fields_) {
    if (auto* const edit = dynamic_cast<KW_RichEdit*>(field)) FitEditToText(*edit);
  }
  auto* const bar = project().Find<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  bar->SetValue(bar->min());
  ShowBars();
  GameCenter& store = *GetGameCenter();
  store.user.LoadAvatar();
  store.getUserData("");
}

// --- The photo ---

void ProfileUI::DrawPortrait() {
  Bitmap* const shape = GetDefaultAvatar();
  Bitmap* const stored = GetGameCenter()->user.avatar;
  Bitmap* const photo = new_photo_ ? new_photo_.get() : stored ? stored : shape;
  DrawBitmapInRect(portrait_->bounds(), photo, shape, portrait_->opacity(), Fit::kFill);
}

void ProfileUI::PickPhoto() {
  ImageFileDialog& dialog = ImageFileDialog::GetInstance();
  dialog.SetAllowSeveral(false);
  dialog.SetIncludeVideos(false);
  dialog.PickMedia();
}

void ProfileUI::TakePhoto(const std::vector<PickedFile>& files) {
  if (!is_editing_ || files.empty() || files[0].kind != PickedFile::Kind::kPicture) return;
  auto photo = LoadChosenPhoto(files[0].path);
  if (photo && photo->SaveToFile(MakeMediaPath("portrait", photo->has_alpha() ? ".png" : ".jpg"))) {
    new_photo_ = std::move(photo);
    new_photo_path_ = new_photo_->path();
  } else {
    ShowNotice(GetText(Text::PhotoUnreadable));
  }
}

// --- Editing ---

void ProfileUI::AskForGender() {
  genders_->SetTitle(GetText(Text::Gender));
  genders_->ShowSearchPanel(false);
  genders_->ClearOptions();
  for (const Gender gender : {Gender::kMale, Gender::kFemale}) {
    const std::string text = GetGenderText(gender);
    genders_->AddOption(text, "", text == fields_[kGender]->text());
  }
  genders_->ShowModal();
}

void ProfileUI::OnChildHidden(UI& child, DialogResult result) {
  CustomUI::OnChildHidden(child, result);
  town_.TakeChoice(child, result);
  if (genders_.Is(child) && result == DialogResult::kOk) {
    fields_[kGender]->SetText(genders_->GetChosenOption()->text);
  }
}

// Some fields wrap their text, and take a line break for it.
std::string ProfileUI::GetLine(Field field) const {
  std::string text = fields_[field]->text();
  std::ranges::replace(text, '\n', ' ');
  return text;
}

void ProfileUI::Save() {
  UserData draft;
  draft.name = GetLine(kName);
  draft.phone = GetLine(kPhone);
  draft.gender = FindGender(GetLine(kGender));
  draft.email = GetLine(kEmail);
  draft.city = GetLine(kCity);
  draft.district = GetLine(kDistrict);
  draft.address = GetLine(kAddress);
  draft.zipcode = GetLine(kZipCode);
  if (!CheckForm({{!draft.name.empty(), Text::EnterName},
                  {draft.email.empty() || IsValidEmail(draft.email), Text::InvalidEmail}})) {
    return;
  }
  GetGameCenter()->modifyUserData(draft, new_photo_path_);
}

void ProfileUI::OnSaved(int64_t state) {
  constexpr int64_t kRefused = 3;
  if (state == 1) {
    GetGameCenter()->user.LoadAvatar(/*again=*/true);
    ShowUser();
    ShowNotice(GetText(Text::ProfileSaved));
  } else {
    ShowNotice(GetText(state == kRefused ? Text::ProfileRefused : Text::ProfileNotSaved));
  }
}

// --- Events ---

bool ProfileUI::OnOptionButton(OptionButton button) {
  switch (button) {
    case OptionButton::kEdit:
      SetEditMode(true);
      return true;
    case OptionButton::kCancel:
      new_photo_ = nullptr;
      ShowUser();
      return true;
    case OptionButton::kAction:
      Save();
      return true;
    default:
      return false;
  }
}

bool ProfileUI::OnEvent(const UIEvent& event) {
  if (!IsVisible()) return false;
  switch (event.id) {
    case UIEventId::kBackRequested:
      SlideBack();
      return true;
    case UIEventId::kOptionButtonClicked:
      return OnOptionButton(static_cast<OptionButton>(event.value));
    case UIEventId::kUserDataChanged:
      // What the user is writing comes first.
      if (!is_editing_) ShowUser();
      return false;
    case UIEventId::kModifyUserDataAnswered:
      OnSaved(event.value);
      return true;
    case UIEventId::kPayeeInfoAnswered:
      if (event.value == 1) ShowPayee();
      return true;
    case UIEventId::kImageDownloaded:
      GetGameCenter()->user.LoadAvatar();
      return false;
    case UIEventId::kFilesPicked:
      TakePhoto(*event.Data<std::vector<PickedFile>>());
      return true;
    default:
      return CustomUI::OnEvent(event);
  }
}

void ProfileUI::ShowPayee() {
  payee_form_->SetPayee(GetGameCenter()->payee);
  payee_form_->SetEditable(is_editing_);
  SlideOutTo(*payee_form_);
}

}  // namespace quorli
