/*
 * Fills the profile form from the stored user, and sends what was edited to the server. ShowUser
 * puts the data into the fields and keeps what it reads back as opened_; Save hands that and a
 * fresh reading to SaveChanges, and OnSaved fills the form anew on success. The photo goes its own
 * way: is_photo_unsaved_ tells whether new_photo_ still has to be sent, while the picture itself
 * may stay on show after that.
 */
#include "app/screens/profile/profile_ui.h"

#include <string_view>
#include <utility>

#include "app/backend/calls/account_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/backend/refusals.h"
#include "app/core/drawing.h"
#include "app/core/refusal_text.h"
#include "app/screens/payee/payee_form_ui.h"
#include "app/screens/photo/crop_when_picked.h"
#include "app/screens/photo/edit_photo_ui.h"
#include "kit/graphics/bitmap.h"
#include "kit/ui/controls/edit_base.h"
#include "texts/account.h"
#include "texts/profile.h"

namespace quorli {
namespace {

// In the texts that the form shows.
std::string GetGenderText(Gender gender) {
  if (gender == Gender::kMale) return GetText(Text::Male);
  return gender == Gender::kFemale ? GetText(Text::Female) : "";
}

// The reverse of GetGenderText. It compares with the texts shown to the user, so the field must
// hold one of exactly these; an empty field gives kNone.
Gender FindGender(std::string_view text) {
  for (const Gender gender : {Gender::kMale, Gender::kFemale}) {
    if (text == GetGenderText(gender)) return gender;
  }
  return Gender::kNone;
}

}  // namespace

void ProfileUI::BindControls(ContextObjects& context) {
  PersonalFormUI::BindControls(context);
  portrait_ = Require("PortraitPanel");
  portrait_->on_after_draw = [this] { DrawPortrait(); };
  CropWhenPicked(new_photo_);
  new_photo_.on_picked = [this] { is_photo_unsaved_ = true; };
  OnClick("PhotoButton", [this] { new_photo_.Pick(); });
  OnClick("PortraitPanel", [this] { IsEditing() ? new_photo_.Pick() : ViewPortrait(); });
  OnClick("PayeeLabel", [this] {
    Await(getPayeeInfo(*GetGameCenter()), [this](const Reply& reply) {
      if (reply.ok()) return ShowPayee();
      ShowNotice(ExplainFailure(reply));
    });
  });
  SetTypedFields({"Name", "Phone", "Email", "Address", "ZipCode"});
  SetQuestion("Gender", [this] { AskForGender(); });
  SetTownFields();
  // What the user is typing comes first.
  Listen({UIEventId::kUserDataChanged, UIEventId::kModifyUserDataAnswered}, [this] {
    if (!IsEditing()) ShowUser();
  });
  Listen(UIEventId::kImageDownloaded, [] { GetGameCenter()->user.LoadAvatar(); });
}

// --- What the form shows ---

void ProfileUI::ShowUser() {
  const UserData& user = GetGameCenter()->user;
  const std::pair<const char*, std::string> texts[] = {
      {"Name", user.name},       {"Phone", user.phone},     {"Gender", GetGenderText(user.gender)},
      {"Email", user.email},     {"City", user.city},       {"District", user.district},
      {"Address", user.address}, {"ZipCode", user.zipcode},
  };
  for (const auto& [field, text] : texts) GetField(field).SetText(text);
  // Read back from the fields instead of copied from the user, because Save reads its draft the
  // same way. Whatever the fields or GetLine alter in a text is then altered in both.
  opened_ = ReadForm();
  // Only the flag goes; new_photo_ stays, so after a save the portrait doesn't fall back to the
  // old avatar.
  is_photo_unsaved_ = false;
  SetEditMode(false);
}

void ProfileUI::OnVisibleChanged(bool visible) {
  PersonalFormUI::OnVisibleChanged(visible);
  // Runs on showing and on hiding. A photo that was saved is dropped in favour of the stored
  // avatar, but one still unsaved survives a visit to another screen.
  if (!is_photo_unsaved_) new_photo_.Clear();
  if (!visible) return;
  GameCenter& store = *GetGameCenter();
  store.user.LoadAvatar();
  // The form already shows the stored data meanwhile. When the user data changes, the listener in
  // BindControls fills it again, unless it is being edited.
  getUserData(store, "");
}

// --- The photo ---

Bitmap* ProfileUI::GetPortrait() const {
  Bitmap* const stored = GetGameCenter()->user.avatar;
  // The new photo goes before the stored avatar, and the default picture is used only when there
  // is neither.
  return new_photo_.IsSet() ? new_photo_.bitmap() : stored ? stored : GetDefaultAvatar();
}

void ProfileUI::DrawPortrait() {
  DrawBitmapInRect(portrait_->bounds(), GetPortrait(), GetDefaultAvatar(), portrait_->opacity(),
                   Fit::kFill);
}

void ProfileUI::ViewPortrait() {
  if (!GetPortrait()) return;
  viewer_->SetImage(GetPortrait()->path());
  viewer_->SetTool(PhotoTool::kView);
  ShowDialog(*viewer_);
}

// --- Editing ---

void ProfileUI::AskForGender() {
  Ask("Gender", Text::Gender, {GetGenderText(Gender::kMale), GetGenderText(Gender::kFemale)});
}

// Drops the new photo too, which ShowUser alone would leave on show.
void ProfileUI::Restore() {
  new_photo_.Clear();
  ShowUser();
}

UserData ProfileUI::ReadForm() const {
  UserData draft;
  draft.name = GetLine("Name");
  draft.phone = GetLine("Phone");
  draft.gender = FindGender(GetLine("Gender"));
  draft.email = GetLine("Email");
  draft.city = GetLine("City");
  draft.district = GetLine("District");
  draft.address = GetLine("Address");
  draft.zipcode = GetLine("ZipCode");
  return draft;
}

void ProfileUI::Save() {
  const UserData draft = ReadForm();
  // Each line pairs what must hold with the text for when it doesn't. Only the name is required;
  // an empty phone number or email passes, and a filled one must be valid.
  if (!CheckForm(
          {{!draft.name.empty(), Text::EnterName},
           {draft.phone.empty() || IsValidPhoneNumber(draft.phone), Text::InvalidPhoneNumber},
           {draft.email.empty() || IsValidEmail(draft.email), Text::InvalidEmail}})) {
    return;
  }
  // The path goes along only while the photo is unsaved. Otherwise a second save would send again
  // the photo that is still shown from the first.
  Await(SaveChanges(opened_, draft, is_photo_unsaved_ ? new_photo_.path() : ""),
        [this](const Reply& reply) { OnSaved(reply); });
}

// Only success fills the form again. After a refusal or a failure the typed texts, opened_ and the
// unsaved photo stay as they are, so the user can correct something and save once more.
void ProfileUI::OnSaved(const Reply& reply) {
  if (reply.ok()) {
    GetGameCenter()->user.LoadAvatar(/*again=*/true);
    ShowUser();
    ShowNotice(Text::ProfileSaved);
  } else if (reply.Is(ModifyUserDataRefusal::kInvalidValue)) {
    ShowNotice(Text::ProfileRefused);
  } else {
    Tell(ExplainFailure(reply, Text::ProfileNotSaved));
  }
}

// Called once getPayeeInfo has succeeded, as it takes the payee from the store. The payee form
// opens in the mode this form is in, for reading or for editing.
void ProfileUI::ShowPayee() {
  payee_form_->SetPayee(GetGameCenter()->payee);
  payee_form_->SetEditMode(IsEditing());
  SlideOutTo(*payee_form_);
}

}  // namespace quorli
