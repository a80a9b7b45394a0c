#include "app/backend/product_preset.h"

#include "kit/base/text_table.h"

namespace quorli {

void ProductPreset::Serialize(PresetRow& row) {
  row.Field("Name", name);
  row.Field("ProductType", product_type);
  row.Field("ProductAmount", product_amount);
  row.Field("PayType", pay_type);
  row.Field("PayAmount", pay_amount);
}

std::string ProductPreset::GetDisplayName() const {
  const std::string price =
      pay_amount <= 0 ? GetText(Text::Free) : GetText(Text::MonthlyPrice, pay_amount);
  return name + " (" + price + ")";
}

PresetDB<ProductPreset>& ProductPresets() {
  static PresetDB<ProductPreset> table;
  return table;
}

bool LoadProductPresets(bool reload) { return ProductPresets().Load("product.txt", reload); }

ProductPreset* FindProductPreset(int32_t product_type, int32_t quantity) {
  ProductPreset* best = nullptr;
  ProductPreset* free = nullptr;
  for (ProductPreset& product : ProductPresets().All()) {
    if (product.product_type != product_type) continue;
    if (product.pay_amount == 0) {
      free = &product;
    } else if (product.product_amount <= quantity &&
               (!best || product.product_amount > best->product_amount)) {
      best = &product;
    }
  }
  return best ? best : free;
}

}  // namespace quorli
