#pragma once

#include "app/backend/edits.h"
#include "app/core/screen/form_sections.h"
#include "app/core/screen/personal_form_ui.h"

namespace quorli {

// One of the user's goods: shows its redeem code, or takes the address that it is sent to.
class DeliveryFormUI final : public PersonalFormUI {
 public:
  const char* GetClassName() const override { return "DeliveryFormUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

  // The delivery is null until the user has given an address.
  void SetItem(RefPtr<Item> item, RefPtr<ItemDelivery> delivery);

 private:
  int32_t GetTitle() const override;
  void Save() override;
  void Restore() override;

  ItemDelivery ReadForm() const;
  void ShowRedeemCode();
  void Remove();

  RefPtr<Item> item_;
  RefPtr<ItemDelivery> delivery_;
  Opened<ItemDelivery> opened_;  // as the form was filled
  FormSections sections_;
};

}  // namespace quorli
