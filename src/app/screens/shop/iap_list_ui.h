/*
 * Declares the coin shop's list and its item, which is built from a product and keeps its id.
 */
#pragma once

#include "app/backend/records/item.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

struct ProductItem : ItemInfo {
  explicit ProductItem(const IAP_Product& product);

  // Handed to the IAP manager's Buy when the item's right button is clicked.
  std::string id;
};

// The coins that the system's shop sells for money.
class IAPListUI final : public CustomListUI<ProductItem> {
 public:
  const char* GetClassName() const override { return "IAPListUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  void FillItems() override;
  void OnItemClick(ProductItem& item, int part) override;
};

}  // namespace quorli
