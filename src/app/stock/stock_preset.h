#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "kit/base/presets/preset_db.h"

namespace quorli {

// A listed stock. The table is loaded from "stock.txt" and updated by the service's daily list.
class StockPreset : public BasePreset {
 public:
  static constexpr int32_t kTypeId = 2;
  void Serialize(PresetRow& row) override;
  std::string_view Key() const override { return code; }

  std::string code;
  std::string name;
  std::string stock_class;
  std::string industry_code;
  std::string industry_name;
  int32_t number_of_shares = 0;
};

PresetDB<StockPreset>& StockPresets();
bool LoadStockPresets(bool reload = false);

// The two market indices are not in the table.
bool IsIndexCode(std::string_view code);
// Returns the name of a stock or an index, or nothing for an unknown code.
std::optional<std::string> GetStockName(std::string_view code);
// Codes are kept in upper case.
std::string NormalizeStockCode(std::string_view code);

// What a chart is about.
struct Security {
  bool is_index() const { return !index_key.empty(); }

  std::string code;
  std::string title;
  std::string index_key;  // an index's destination on the feed
};

// Takes a code in any case, or the number of an index: "1" or "101".
std::optional<Security> FindSecurity(std::string_view code);

}  // namespace quorli
