#include "app/screens/profile/payee_form_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/core/main_frame_ui.h"
#include "kit/base/date_time.h"
#include "kit/base/doc_node.h"
#include "kit/base/text_table.h"
#include "kit/ui/check_box.h"
#include "kit/ui/label.h"
#include "kit/ui/rich_edit.h"
#include "kit/ui/scrollbar.h"
#include "platform/image_file_dialog.h"

namespace quorli {
namespace {

constexpr char kAllowAlbum[] = "AllowAlbum";
constexpr char kSent[] = "Sent";

}  // namespace

// --- Controls ---

void PayeeFormUI::BindControls(ContextObjects& context) {
  CustomUI::BindControls(context);
  context.anchor = project().FindObject("BgPanel");
  BindFields();
  BindChoice("AccountType", account_type_);
  BindChoice("Healthy", health_card_);
  BindPhoto(kIdCard, "Id");
  BindPhoto(kHealthCard, "HealthyCard");
  BindPhoto(kBankBook, "Bank");
}

void PayeeFormUI::BindFields() {
  for (int i = 0; i < kFieldCount; ++i) {
    fields_[i] = project().Find<KW_EditBase>("Edit" + std::to_string(i));
    if (auto* const edit = dynamic_cast<KW_RichEdit*>(fields_[i])) {
      edit->on_text_changed = [this, edit] { FitEditToText(*edit); };
    }
  }
  town_.Bind(*fields_[kCity], *fields_[kDistrict]);
  for (const char* control : {"EditPanel1", "DropButton1"}) {
    OnClick(control, [this] { town_.AskForCity(); });
  }
  for (const char* control : {"EditPanel2", "DropButton2"}) {
    OnClick(control, [this] { town_.AskForDistrict(); });
  }
}

void PayeeFormUI::BindChoice(const std::string& name, Choice& choice) {
  choice.value = project().Find<KW_Label>(name + "Value");
  for (int i = 0; i < 2; ++i) {
    choice.boxes[i] = project().Find<KW_CheckBox>(name + "Button" + std::to_string(i + 1));
    choice.boxes[i]->on_click = [this, &choice, i] { Choose(choice, i); };
  }
}

void PayeeFormUI::BindPhoto(PhotoKind kind, const std::string& name) {
  photos_[kind].Bind(*project().Find(name + "Panel"), "payee_" + name + ".jpg");
  for (const char* part : {"Panel", "Button"}) {
    OnClick(name + part, [this, kind] { PickPhoto(kind); });
  }
}

void PayeeFormUI::Choose(const Choice& choice, int chosen) {
  for (int i = 0; i < 2; ++i) choice.boxes[i]->SetChecked(i == chosen);
  choice.value->SetCaption(chosen < 0 ? "" : choice.boxes[chosen]->caption());
  const bool is_company = GetAccountType() == PayeeType::kCompany;
  for (const char* caption : {"NameCaption", "TaxCaption"}) {
    project().Find(caption + std::string("1"))->SetVisible(!is_company);
    project().Find(caption + std::string("2"))->SetVisible(is_company);
  }
}

// --- What the form shows ---

void PayeeFormUI::SetPayee(RefPtr<Payee> payee) {
  for (PayeePhoto& photo : photos_) photo.Forget();
  payee_ = std::move(payee);
  const Payee none;
  const Payee& shown = payee_ ? *payee_ : none;
  const PayeeType type = payee_ ? payee_->account_type : PayeeType::kPerson;
  const UserData& profile = GetGameCenter()->user;
  const std::string name = type == PayeeType::kPerson    ? shown.recipient
                           : type == PayeeType::kCompany ? shown.company_title
                                                         : "";
  const std::pair<Field, std::string> texts[] = {
      {kName, name},
      {kTaxId, shown.tax_id},
      {kBank, shown.bank_name},
      {kBranch, shown.branch_name},
      {kAccountHolder, shown.bank_account},
      {kAccountNumber, shown.account_number},
      {kContact, shown.contact},
      {kCity, profile.city},
      {kDistrict, profile.district},
      {kZipCode, profile.zipcode},
      {kAddress, profile.address},
      {kEmail, profile.email},
  };
  for (const auto& [field, text] : texts) fields_[field]->SetText(text);
  Choose(account_type_, static_cast<int>(type) - 1);
  Choose(health_card_, !payee_ || payee_->has_health_insurance ? 0 : 1);
  // The texts of the states follow each other.
  project().Find<KW_Label>("SubTitle")->SetCaption(GetText(Text::PayeeUnderReview + shown.status));
  photos_[kIdCard].SetStored(payee_ ? &payee_->id_image : nullptr);
  photos_[kHealthCard].SetStored(payee_ ? &payee_->health_insurance_image : nullptr);
  photos_[kBankBook].SetStored(payee_ ? &payee_->account_image : nullptr);
  SetEditable(false);
}

void PayeeFormUI::SetEditable(bool editable) {
  is_editable_ = editable || HasToBeSent();
  for (int i = 0; i < kFieldCount; ++i) {
    const bool is_typed = i != kCity && i != kDistrict;
    fields_[i]->SetPickable(is_editable_ && is_typed);
    project().Find("FieldPlate" + std::to_string(i))->SetVisible(is_editable_);
  }
  for (const Choice& choice : {account_type_, health_card_}) {
    for (KW_CheckBox* box : choice.boxes) box->SetVisible(is_editable_);
    choice.value->SetVisible(!is_editable_);
  }
  for (const char* control :
       {"EditPanel1", "EditPanel2", "IdPanel", "HealthyCardPanel", "BankPanel"}) {
    project().Find(control)->SetPickable(is_editable_);
  }
  for (const char* control :
       {"DropButton1", "DropButton2", "IdButton", "HealthyCardButton", "BankButton"}) {
    project().Find(control)->SetVisible(is_editable_);
  }
  manager().desktop().SetFocus(nullptr);
  if (IsVisible()) ShowBars();
}

void PayeeFormUI::ShowBars() {
  MainFrameUI::SetTitle(GetText(Text::PayeeForm));
  if (!is_editable_) {
    MainFrameUI::ShowOptionButtons({OptionButton::kBack, OptionButton::kEdit});
    return;
  }
  const OptionButton way_out = HasToBeSent() ? OptionButton::kBack : OptionButton::kCancel;
  MainFrameUI::ShowOptionButtons({way_out, OptionButton::kAction});
  MainFrameUI::SetOptionCaption(OptionButton::kAction, GetText(Text::Save));
}

void PayeeFormUI::OnVisibleChanged(bool visible) {
  if (!visible) {
    for (PayeePhoto& photo : photos_) photo.Forget();
    return;
  }
  HideChildren();
  for (KW_EditBase* field : fields_) {
    if (auto* const edit = dynamic_cast<KW_RichEdit*>(field)) FitEditToText(*edit);
  }
  has_agreed_ = false;
  auto* const bar = project().Find<KW_Scrollbar>("ScrollBar");
  SetScrollBar(bar);
  bar->SetValue(bar->min());
  ShowBars();
  LoadPhotos();
}

// --- Photos ---

void PayeeFormUI::PickPhoto(PhotoKind kind) {
  ImageFileDialog& dialog = ImageFileDialog::GetInstance();
  if (dialog.NeedsAlbumPermission()) {
    ShowMessageBox(
        {.text = GetText(Text::AllowAlbum), .key = kAllowAlbum, .buttons = MessageButtons::kYesNo});
    return;
  }
  picked_ = kind;
  dialog.SetAllowSeveral(false);
  dialog.SetIncludeVideos(false);
  dialog.PickMedia();
}

// One after the other; the next follows when it has arrived.
void PayeeFormUI::LoadPhotos() { std::ranges::find_if(photos_, &PayeePhoto::LoadStored); }

// --- Sending ---

PayeeType PayeeFormUI::GetAccountType() const {
  if (account_type_.boxes[0]->checked()) return PayeeType::kPerson;
  return account_type_.boxes[1]->checked() ? PayeeType::kCompany : PayeeType::kNone;
}

// Some fields wrap their text, and take a line break for it.
std::string PayeeFormUI::GetLine(Field field) const {
  std::string text = fields_[field]->text();
  std::ranges::replace(text, '\n', ' ');
  return text;
}

void PayeeFormUI::ReadForm(Payee& payee, UserData& profile) const {
  payee.account_type = GetAccountType();
  if (payee.account_type == PayeeType::kPerson) payee.recipient = GetLine(kName);
  if (payee.account_type == PayeeType::kCompany) payee.company_title = GetLine(kName);
  payee.tax_id = GetLine(kTaxId);
  payee.bank_name = GetLine(kBank);
  payee.branch_name = GetLine(kBranch);
  payee.bank_account = GetLine(kAccountHolder);
  payee.account_number = GetLine(kAccountNumber);
  payee.contact = GetLine(kContact);
  payee.has_health_insurance = health_card_.boxes[0]->checked();
  payee.id_image.image_path = photos_[kIdCard].address();
  payee.health_insurance_image.image_path = photos_[kHealthCard].address();
  payee.account_image.image_path = photos_[kBankBook].address();
  profile.city = GetLine(kCity);
  profile.district = GetLine(kDistrict);
  profile.zipcode = GetLine(kZipCode);
  profile.address = GetLine(kAddress);
  profile.email = GetLine(kEmail);
}

// Goes on with what is still to be done: the contract, the photos one by one, then all the rest.
void PayeeFormUI::Submit() {
  Payee payee;
  UserData profile;
  ReadForm(payee, profile);
  if (!CheckFields(payee, profile)) return;
  if (!has_agreed_) return ShowContract(payee, profile);
  const auto next = std::ranges::find_if(photos_, &PayeePhoto::NeedsUpload);
  if (next == photos_.end()) {
    GetGameCenter()->setPayeeData(payee, profile);
  } else if (!next->IsUploading() && !next->StartUpload()) {
    TellPhotoNotSent(*next);
  }
}

bool PayeeFormUI::CheckFields(const Payee& payee, const UserData& profile) {
  const bool is_person = payee.account_type == PayeeType::kPerson;
  const bool is_company = payee.account_type == PayeeType::kCompany;
  struct Rule {
    bool holds;
    int32_t complaint;
    Field field;
  };
  const Rule rules[] = {
      {!payee.recipient.empty() || !payee.company_title.empty(), Text::EnterPayee, kName},
      {!payee.tax_id.empty(), Text::EnterTaxId, kTaxId},
      {!profile.email.empty(), Text::EnterContactEmail, kEmail},
      {!profile.city.empty(), Text::ChooseTown, kCity},
      {!profile.district.empty(), Text::ChooseTown, kCity},
      {!profile.zipcode.empty(), Text::EnterZipCode, kZipCode},
      {!profile.address.empty(), Text::EnterAddress, kAddress},
      {!is_company || IsValidBusinessTaxId(payee.tax_id), Text::InvalidBusinessTaxId, kTaxId},
      {!is_person || IsValidNationalId(payee.tax_id), Text::InvalidNationalId, kTaxId},
      {IsValidEmail(profile.email), Text::InvalidEmail, kEmail},
      {photos_[kIdCard].Exists(), Text::AddIdPhoto, kName},
      {!payee.has_health_insurance || photos_[kHealthCard].Exists(), Text::AddHealthCardPhoto,
       kName},
      {!payee.bank_name.empty(), Text::EnterBank, kBank},
      {!payee.branch_name.empty(), Text::EnterBranch, kBranch},
      {!payee.bank_account.empty(), Text::EnterAccountHolder, kAccountHolder},
      {!payee.account_number.empty(), Text::EnterAccountNumber, kAccountNumber},
      {!payee.contact.empty(), Text::EnterContact, kContact},
  };
  const auto broken = std::ranges::find(rules, false, &Rule::holds);
  if (broken == std::end(rules)) return true;
  ScrollTo(*fields_[broken->field]);
  ShowMessageBox({.text = GetText(broken->complaint)});
  return false;
}

void PayeeFormUI::ScrollTo(const KW_Control& field) {
  auto* const bar = project().Find<KW_Scrollbar>("ScrollBar");
  const int margin = 2 * fields_[kBank]->height();
  bar->SetValue(bar->min() + field.top() - margin - GetPosition().y);
}

void PayeeFormUI::ShowContract(const Payee& payee, const UserData& profile) {
  const std::tm today = LocalTimeNow();
  contract_->SetTitle(GetText(Text::PayeeContract));
  contract_->LoadDocument(
      "contract.html",
      GetText(Text::ContractParty, EscapeXml(payee.contact),
              EscapeXml(profile.city + profile.district + profile.address), EscapeXml(payee.tax_id),
              today.tm_year + 1900, today.tm_mon + 1, today.tm_mday));
  contract_->ShowModal();
}

void PayeeFormUI::TellPhotoNotSent(const PayeePhoto& photo) {
  constexpr int32_t kTexts[] = {Text::IdPhotoNotSent, Text::HealthCardPhotoNotSent,
                                Text::BankBookPhotoNotSent};
  ShowMessageBox({.text = GetText(kTexts[&photo - photos_.data()])});
}

void PayeeFormUI::OnSent(int64_t state) {
  if (state == 1) {
    ShowMessageBox({.text = GetText(Text::PayeeSent), .key = kSent});
    return;
  }
  constexpr int64_t kFirstReason = 900, kLastReason = 999;  // the texts of these numbers
  const bool has_reason = state >= kFirstReason && state <= kLastReason;
  const std::string reason = has_reason ? GetText(static_cast<int32_t>(state)) : "";
  ShowMessageBox({.text = GetText(Text::PayeeNotSent) + (reason.empty() ? "" : "<br>" + reason)});
}

// --- Answers ---

void PayeeFormUI::OnMessageBoxResult(const MessageBoxRequest& request, DialogResult result) {
  if (request.key == kSent) SlideBack();
  if (request.key == kAllowAlbum && result == DialogResult::kYes) {
    ImageFileDialog::GetInstance().RequestAlbumPermission();
  }
}

void PayeeFormUI::OnChildHidden(UI& child, DialogResult result) {
  CustomUI::OnChildHidden(child, result);
  town_.TakeChoice(child, result);
  if (contract_.Is(child) && result == DialogResult::kOk) {
    has_agreed_ = true;
    Submit();
  }
}

bool PayeeFormUI::OnEvent(const UIEvent& event) {
  if (!IsVisible()) return false;
  switch (event.id) {
    case UIEventId::kBackRequested:
      SlideBack();
      return true;
    case UIEventId::kOptionButtonClicked:
      return OnOptionButton(static_cast<OptionButton>(event.value));
    case UIEventId::kFilesPicked:
      OnPicked(*event.Data<std::vector<PickedFile>>());
      return true;
    case UIEventId::kImageDownloaded:
      LoadPhotos();
      return false;
    case UIEventId::kUploadFinished:
      return OnUploadFinished(*event.Data<RefPtr<UploadState>>());
    case UIEventId::kSetPayeeDataAnswered:
      OnSent(event.value);
      return true;
    default:
      return CustomUI::OnEvent(event);
  }
}

bool PayeeFormUI::OnOptionButton(OptionButton button) {
  switch (button) {
    case OptionButton::kEdit:
      SetEditable(true);
      return true;
    case OptionButton::kCancel:
      SetPayee(payee_);
      LoadPhotos();
      return true;
    case OptionButton::kAction:
      Submit();
      return true;
    default:
      return false;
  }
}

void PayeeFormUI::OnPicked(const std::vector<PickedFile>& files) {
  const bool is_expected = picked_ != kPhotoCount && !files.empty();
  if (!is_expected || files[0].kind != PickedFile::Kind::kPicture) return;
  if (!photos_[picked_].Choose(files[0].path)) ShowNotice(GetText(Text::PhotoUnreadable));
}

bool PayeeFormUI::OnUploadFinished(const RefPtr<UploadState>& upload) {
  const auto photo =
      std::ranges::find_if(photos_, [&](PayeePhoto& photo) { return photo.TakeUpload(upload); });
  if (photo == photos_.end()) return false;
  if (upload->failed) {
    TellPhotoNotSent(*photo);
  } else {
    Submit();
  }
  return true;
}

}  // namespace quorli
