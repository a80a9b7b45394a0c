#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "app/backend/edits.h"
#include "app/core/input/radio_group.h"
#include "app/core/screen/lazy_screen.h"
#include "app/core/screen/personal_form_ui.h"
#include "app/screens/payee/payee_photo.h"
#include "kit/base/text_table.h"
#include "texts/profile.h"

namespace quorli {

class EULA_UI;
class KW_Label;

// To whom a channel's income is paid: who it is, the bank account, an address, and photos of the
// documents that prove it. Whoever sends it agrees to a contract first.
//
//   payee_form_->SetPayee(GetGameCenter()->payee);
//   SlideOutTo(*payee_form_);
class PayeeFormUI final : public PersonalFormUI {
 public:
  const char* GetClassName() const override { return "PayeeFormUI"; }
  void BindControls(ContextObjects& context) override;
  void OnVisibleChanged(bool visible) override;

  // Fills the form, to be read. Null when the user has sent none yet.
  void SetPayee(RefPtr<Payee> payee);
  // One that has still to be sent can be edited in any case.
  void SetEditMode(bool edit) override;

 protected:
  int32_t GetTitle() const override { return Text::PayeeForm; }
  bool CanBeRead() const override { return payee_ && payee_->status != kPayeeNotSubmitted; }
  // Goes on with what is still to be done: the contract, the photos one by one, then all the rest.
  void Save() override;
  void Restore() override;

 private:
  enum PhotoKind { kIdCard, kHealthCard, kBankBook, kPhotoCount };
  // While the form is only read, the label stands in place of the boxes.
  struct Choice {
    RadioGroup boxes;
    KW_Label* value = nullptr;
  };

  void BindPhoto(PhotoKind kind, const std::string& name);
  void BindChoice(const std::string& name, Choice& choice);
  void ShowChoice(const Choice& choice);

  void LoadPhotos();

  PayeeType GetAccountType() const;
  PayeeData ReadForm() const;
  // Marks all that isn't right yet, and goes to the first of it.
  bool CheckFields(const Payee& payee, const UserData& profile);
  KW_Label& MarkCaption(const std::string& name);
  void FocusFieldBeside(const KW_Label& caption);
  void ClearMarks();
  void ShowContract(const Payee& payee, const UserData& profile);
  void Upload(PayeePhoto& photo);
  void OnSent(const Reply& reply);

  RefPtr<Payee> payee_;
  PayeeData opened_;  // as the form was filled
  std::array<PayeePhoto, kPhotoCount> photos_{PayeePhoto(*this), PayeePhoto(*this),
                                              PayeePhoto(*this)};
  Choice account_type_;
  Choice health_card_;
  LazyScreen<EULA_UI> contract_{*this};
  bool has_agreed_ = false;  // to the contract
};

}  // namespace quorli
