/*
 * Fills the product table by hand and checks which offer is chosen for a type and a quantity, and
 * how it is worded.
 */
#include "app/backend/product_preset.h"

#include <gtest/gtest.h>

#include "kit/base/text_table.h"

namespace quorli {
namespace {

TEST(ProductPresetTest, OffersTheBestPriceForAQuantity) {
  PresetDB<ProductPreset>& products = ProductPresets();
  products.ParseHeader("Id\tType\tName\tProductType\tProductAmount\tPayType\tPayAmount");
  for (const char* row :
       {"1\t107\tone\t1\t1\t0\t30", "2\t107\tfive\t1\t5\t0\t140", "3\t107\tfive too\t1\t5\t0\t150",
        "4\t107\tten\t1\t10\t0\t250", "5\t107\ttry\t1\t0\t0\t0", "6\t107\tother\t2\t1\t0\t10"}) {
    ASSERT_TRUE(products.ParseRow(row));
  }
  // Offers for more than 7 are out, which leaves 1 for 30, 5 for 140 and 5 for 150. The cheaper
  // five wins.
  EXPECT_EQ(FindProductPreset(1, 7)->name, "five");
  EXPECT_EQ(FindProductPreset(1, 10)->name, "ten");
  EXPECT_EQ(FindProductPreset(1, 0)->name, "try");
  // The one offer of type 2 is for 1, more than the 0 asked for.
  EXPECT_EQ(FindProductPreset(2, 0), nullptr);
  EXPECT_EQ(FindProductPreset(3, 9), nullptr);

  StringPresets().ParseHeader("Id\tType\tText");
  StringPresets().ParseRow("1013\t104\tfree");
  StringPresets().ParseRow("1019\t104\t%d a month");
  EXPECT_EQ(FindProductPreset(1, 7)->GetDisplayName(), "five (140 a month)");
  EXPECT_EQ(FindProductPreset(1, 0)->GetDisplayName(), "try (free)");
  // Both tables are shared by the whole program, so the rows must go.
  StringPresets().Clear();
  products.Clear();
}

}  // namespace
}  // namespace quorli
