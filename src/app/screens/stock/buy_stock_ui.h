#pragma once

#include <string>

#include "app/backend/records/item.h"
#include "app/core/dialogs/dialog_ui.h"

namespace quorli {

class KW_Edit;

// Asks for a number of shares and shows what they are worth now. It sends nothing: the opener
// reads quantity and price when it has ended with kYes.
class BuyStockUI final : public DialogUI {
 public:
  const char* GetClassName() const override { return "BuyStockUI"; }
  void BindControls(ContextObjects& context) override;

  // For buying, with the user's coins as the limit.
  void SetStock(const std::string& code, int32_t quantity = 1);
  // For selling.
  void SetItem(RefPtr<Item> item);

  const std::string& code() const { return code_; }
  int32_t quantity() const { return quantity_; }
  float price() const { return price_; }

 protected:
  std::string GetInput() const override { return {}; }  // a number is soon typed again

 private:
  void SetQuantity(int32_t quantity);
  void UpdateStock();
  void UpdateTotal();

  KW_Edit* edit_ = nullptr;
  std::string code_;
  RefPtr<Item> item_;  // null for buying
  int32_t quantity_ = 1;
  float price_ = 0;
};

}  // namespace quorli
