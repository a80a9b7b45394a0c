/*
 * Shows a payee's details together with the address in the user's profile, and sends what was
 * changed. SetPayee fills the controls and then reads them back into opened_, the state that later
 * edits are compared with. Save is the centre of sending: it checks the fields, shows the contract
 * and uploads photos, and each of these steps calls it again until nothing is left but the request
 * itself. Photos are loaded only while the form is visible and are dropped when it hides.
 */
#include "app/screens/payee/payee_form_ui.h"

#include <algorithm>
#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/identity_checks.h"
#include "app/core/markup_links.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/eula_ui.h"
#include "kit/base/date_time.h"
#include "kit/ui/controls/edit_base.h"
#include "kit/ui/controls/label.h"
#include "kit/ui/look.h"
#include "texts/profile.h"

namespace quorli {

// --- Controls ---

void PayeeFormUI::BindControls(ContextObjects& context) {
  PersonalFormUI::BindControls(context);
  SetTypedFields({"Name", "Tax", "Bank", "Branch", "Holder", "Number", "Contact", "Email",
                  "ZipCode", "Address"});
  SetTownFields();
  BindChoice("AccountType", account_type_);
  BindChoice("Healthy", health_card_);
  BindPhoto(kIdCard, "Id");
  BindPhoto(kHealthCard, "HealthyCard");
  BindPhoto(kBankBook, "Bank");
  // LoadPhotos walks the photos only up to the first whose LoadStored returns true, so each
  // arrival has to call it again for the next one.
  Listen(UIEventId::kImageDownloaded, [this] { LoadPhotos(); });
}

void PayeeFormUI::BindChoice(const std::string& name, Choice& choice) {
  choice.value = Require<KW_Label>(name + "Value");
  choice.boxes.Bind(*this, {name + "Button1", name + "Button2"});
  // The callback keeps a reference to the choice, so only members that live as long as the form
  // may be passed in.
  choice.boxes.on_changed = [this, &choice] { ShowChoice(choice); };
}

void PayeeFormUI::BindPhoto(PhotoKind kind, const std::string& name) {
  photos_[kind].Bind(*Require(name + "Panel"));
  for (const char* part : {"Panel", "Button"}) {
    OnClick(name + part, [this, kind] { photos_[kind].Pick(); });
  }
}

void PayeeFormUI::ShowChoice(const Choice& choice) {
  choice.value->SetCaption(choice.boxes.GetCaption());
  // Changing the health card choice comes through here too, but the captions depend on the account
  // type alone. Those ending in "1" are for every type except companies, those in "2" for
  // companies.
  const bool is_company = GetAccountType() == PayeeType::kCompany;
  for (const char* caption : {"NameCaption", "TaxCaption"}) {
    Require(caption + std::string("1"))->SetVisible(!is_company);
    Require(caption + std::string("2"))->SetVisible(is_company);
  }
}

// --- What the form shows ---

void PayeeFormUI::SetPayee(RefPtr<Payee> payee) {
  // Photos picked for the payee shown before must not carry over to this one.
  for (PayeePhoto& photo : photos_) photo.Forget();
  ClearMarks();
  payee_ = std::move(payee);
  // Stands in for a missing payee, so that the same lines below empty the fields.
  const Payee none;
  const Payee& shown = payee_ ? *payee_ : none;
  const PayeeType type = payee_ ? payee_->account_type : PayeeType::kPerson;
  const UserData& profile = GetGameCenter()->user;
  const std::string name = type == PayeeType::kPerson    ? shown.recipient
                           : type == PayeeType::kCompany ? shown.company_title
                                                         : "";
  const std::pair<const char*, std::string> texts[] = {
      {"Name", name},
      {"Tax", shown.tax_id},
      {"Bank", shown.bank_name},
      {"Branch", shown.branch_name},
      {"Holder", shown.bank_account},
      {"Number", shown.account_number},
      {"Contact", shown.contact},
      {"City", profile.city},
      {"District", profile.district},
      {"ZipCode", profile.zipcode},
      {"Address", profile.address},
      {"Email", profile.email},
  };
  for (const auto& [field, text] : texts) GetField(field).SetText(text);
  // The boxes count from 0 and the types from 1: type 2 selects box 1, and GetAccountType adds the
  // 1 back.
  account_type_.boxes.Select(static_cast<int>(type) - 1);
  // Box 0 means insured, which is also what a new form starts with.
  health_card_.boxes.Select(!payee_ || payee_->has_health_insurance ? 0 : 1);
  // The texts of the states follow each other.
  Require<KW_Label>("SubTitle")->SetCaption(GetText(Text::PayeeUnderReview + shown.status));
  photos_[kIdCard].SetStored(payee_ ? &payee_->id_image : nullptr);
  photos_[kHealthCard].SetStored(payee_ ? &payee_->health_insurance_image : nullptr);
  photos_[kBankBook].SetStored(payee_ ? &payee_->account_image : nullptr);
  // Read from the controls and not from the record, so both sides of the later comparison have
  // gone through the same fields. It must follow SetStored, because the photos' paths are read as
  // well.
  opened_ = ReadForm();
  // Nothing is stored for a new payee yet, so the preselected type and insurance mustn't pass for
  // its earlier state. The profile exists already and keeps its values.
  if (!payee_) opened_.payee = {};
  SetEditMode(false);
}

void PayeeFormUI::SetEditMode(bool edit) {
  // A form that can't be just read stays in edit mode whatever is asked, so the lines below go by
  // IsEditing and not by `edit`.
  PersonalFormUI::SetEditMode(edit || !CanBeRead());
  for (Choice* choice : {&account_type_, &health_card_}) {
    choice->boxes.SetVisible(IsEditing());
    choice->value->SetVisible(!IsEditing());
  }
  for (const char* photo : {"Id", "HealthyCard", "Bank"}) {
    Require(photo + std::string("Panel"))->SetPickable(IsEditing());
    Require(photo + std::string("Button"))->SetVisible(IsEditing());
  }
}

void PayeeFormUI::Restore() {
  // Filling the form again from the kept record drops what was typed and picked.
  SetPayee(payee_);
  LoadPhotos();
}

void PayeeFormUI::OnVisibleChanged(bool visible) {
  PersonalFormUI::OnVisibleChanged(visible);
  if (!visible) {
    for (PayeePhoto& photo : photos_) photo.Forget();
    return;
  }
  // The contract has to be agreed to anew on each visit, but only once within it.
  has_agreed_ = false;
  LoadPhotos();
}

// --- Photos ---

// One after the other; the next follows when it has arrived.
void PayeeFormUI::LoadPhotos() { std::ranges::find_if(photos_, &PayeePhoto::LoadStored); }

// --- Sending ---

PayeeType PayeeFormUI::GetAccountType() const {
  return static_cast<PayeeType>(account_type_.boxes.selected() + 1);
}

PayeeData PayeeFormUI::ReadForm() const {
  PayeeData form;
  auto& [payee, profile] = form;
  payee.account_type = GetAccountType();
  // At most one of the two names is filled and the other stays empty; CheckFields relies on that
  // when it accepts either.
  if (payee.account_type == PayeeType::kPerson) payee.recipient = GetLine("Name");
  if (payee.account_type == PayeeType::kCompany) payee.company_title = GetLine("Name");
  payee.tax_id = GetLine("Tax");
  payee.bank_name = GetLine("Bank");
  payee.branch_name = GetLine("Branch");
  payee.bank_account = GetLine("Holder");
  payee.account_number = GetLine("Number");
  payee.contact = GetLine("Contact");
  payee.has_health_insurance = health_card_.boxes.selected() == 0;
  payee.id_image.image_path = photos_[kIdCard].image_url();
  payee.health_insurance_image.image_path = photos_[kHealthCard].image_url();
  payee.account_image.image_path = photos_[kBankBook].image_url();
  profile.city = GetLine("City");
  profile.district = GetLine("District");
  profile.zipcode = GetLine("ZipCode");
  profile.address = GetLine("Address");
  profile.email = GetLine("Email");
  return form;
}

// Starts over after each step and reads the form afresh. With the contract open and two photos to
// upload, the first call shows the contract, the second and third send a photo each, and the
// fourth sends the form.
void PayeeFormUI::Save() {
  const PayeeData draft = ReadForm();
  const auto& [payee, profile] = draft;
  if (!CheckFields(payee, profile)) return;
  if (!has_agreed_) return ShowContract(payee, profile);
  const auto next = std::ranges::find_if(photos_, &PayeePhoto::NeedsUpload);
  if (next != photos_.end()) return Upload(*next);
  Await(SaveChanges(opened_, draft), [this](const Reply& reply) { OnSent(reply); });
}

bool PayeeFormUI::CheckFields(const Payee& payee, const UserData& profile) {
  const bool is_person = payee.account_type == PayeeType::kPerson;
  const bool is_company = payee.account_type == PayeeType::kCompany;
  struct Rule {
    bool holds;
    int32_t complaint;
    const char* caption;
  };
  // The order decides which complaint is told, as only the first broken rule gets a message. An
  // empty tax ID is therefore reported as missing and not as malformed. Rules for one type begin
  // with its negation, so they hold for the others.
  const Rule rules[] = {
      {!payee.recipient.empty() || !payee.company_title.empty(), Text::EnterPayee, "NameCaption"},
      {!payee.tax_id.empty(), Text::EnterTaxId, "TaxCaption"},
      {!profile.email.empty(), Text::EnterContactEmail, "EmailCaption"},
      {!profile.city.empty(), Text::ChooseTown, "CityCaption"},
      {!profile.district.empty(), Text::ChooseTown, "DistrictCaption"},
      {!profile.zipcode.empty(), Text::EnterZipCode, "ZipCodeCaption"},
      {!profile.address.empty(), Text::EnterAddress, "AddressCaption"},
      {!is_company || IsValidBusinessTaxId(payee.tax_id), Text::InvalidBusinessTaxId, "TaxCaption"},
      {!is_person || IsValidNationalId(payee.tax_id), Text::InvalidNationalId, "TaxCaption"},
      {IsValidEmail(profile.email), Text::InvalidEmail, "EmailCaption"},
      {photos_[kIdCard].Exists(), Text::AddIdPhoto, "IdLabel"},
      {!payee.has_health_insurance || photos_[kHealthCard].Exists(), Text::AddHealthCardPhoto,
       "HealthyCardLabel"},
      {!payee.bank_name.empty(), Text::EnterBank, "BankCaption"},
      {!payee.branch_name.empty(), Text::EnterBranch, "BranchCaption"},
      {!payee.bank_account.empty(), Text::EnterAccountHolder, "HolderCaption"},
      {!payee.account_number.empty(), Text::EnterAccountNumber, "NumberCaption"},
      {!payee.contact.empty(), Text::EnterContact, "ContactCaption"},
  };
  // Marks of the last attempt go first, or captions of fields since corrected would stay red.
  ClearMarks();
  for (const Rule& rule : rules) {
    if (!rule.holds) MarkCaption(rule.caption);
  }
  const auto broken = std::ranges::find(rules, false, &Rule::holds);
  if (broken == std::end(rules)) return true;
  // It is marked already; this second call is for the label it returns.
  const KW_Label& caption = MarkCaption(broken->caption);
  ScrollToControl(caption);
  Tell(broken->complaint, [this, &caption] { FocusFieldBeside(caption); });
  return false;
}

void PayeeFormUI::FocusFieldBeside(const KW_Label& caption) {
  for (const char* name : {"Name", "Tax", "Bank", "Branch", "Holder", "Number", "Contact", "Email",
                           "ZipCode", "Address"}) {
    KW_EditBase& field = GetField(name);
    // The two belong together if their vertical ranges overlap. For a caption from 100 to 130, a
    // field from 95 to 135 gets the focus, and one from 140 to 180 doesn't. The town's fields
    // aren't in the list, as they aren't typed.
    if (field.top() < caption.bottom() && caption.top() < field.bottom()) field.SetFocus();
  }
}

// Persons and companies have two captions for one field.
KW_Label& PayeeFormUI::MarkCaption(const std::string& name) {
  KW_Label* marked = nullptr;
  // Marks each variant that exists, even a hidden one, so the mark is still there if the type
  // changes. The last one found is returned, and at least one has to exist.
  for (const char* variant : {"", "1", "2"}) {
    auto* const caption = project().Find<KW_Label>(name + variant);
    if (!caption) continue;
    caption->SetTextColor(look::kDanger);
    marked = caption;
  }
  return *marked;
}

void PayeeFormUI::ClearMarks() {
  for (const auto& object : project().objects()) {
    auto* const caption = dynamic_cast<KW_Label*>(&object->control());
    // Marks are known by their colour alone, so no label of this form can use kDanger for anything
    // else.
    const bool is_marked = caption && caption->font().color == look::kDanger;
    if (is_marked) caption->SetTextColor(look::kMuted);
  }
}

void PayeeFormUI::ShowContract(const Payee& payee, const UserData& profile) {
  const std::tm today = LocalTimeNow();
  contract_->SetTitle(GetText(Text::PayeeContract));
  contract_->LoadDocument(
      "contract.html",
      GetText(Text::ContractParty, EscapeHtml(payee.contact),
              EscapeHtml(profile.city + profile.district + profile.address),
              EscapeHtml(payee.tax_id), today.tm_year + 1900, today.tm_mon + 1, today.tm_mday));
  ShowDialog(*contract_, [this] {
    has_agreed_ = true;
    // Agreeing carries on with the sending that was interrupted, starting with the checks.
    Save();
  });
}

void PayeeFormUI::Upload(PayeePhoto& photo) {
  constexpr int32_t kNotSent[] = {Text::IdPhotoNotSent, Text::HealthCardPhotoNotSent,
                                  Text::BankBookPhotoNotSent};
  // The text is found by the photo's position in photos_, so the argument must be an element of
  // that array and the texts must keep the order of PhotoKind. The second photo gives index 1.
  photo.Upload([this] { Save(); }, kNotSent[&photo - photos_.data()]);
}

void PayeeFormUI::OnSent(const Reply& reply) {
  // After a failure the form stays open with its input, so that it can be sent again.
  if (!reply.ok()) return Tell(ExplainFailure(reply, Text::PayeeNotSent));
  RememberInput();
  Tell(Text::PayeeSent, [this] { SlideBack(); });
}

}  // namespace quorli
