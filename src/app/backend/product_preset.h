#pragma once

#include <cstdint>
#include <string>

#include "kit/base/presets/preset_db.h"

namespace quorli {

// An entry of the price list.
class ProductPreset : public BasePreset {
 public:
  static constexpr int32_t kTypeId = 107;
  void Serialize(PresetRow& row) override;

  // The name with the price in brackets.
  std::string GetDisplayName() const;

  std::string name;
  int32_t product_type = 0;
  int32_t product_amount = 0;
  int32_t pay_type = 0;
  int32_t pay_amount = 0;  // 0 is free
};

PresetDB<ProductPreset>& ProductPresets();
bool LoadProductPresets(bool reload = false);

// What to offer for a quantity: the largest paid product that it covers, else the free one, or
// null.
ProductPreset* FindProductPreset(int32_t product_type, int32_t quantity);

}  // namespace quorli
