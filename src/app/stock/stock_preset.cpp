/*
 * Looks up stocks and market indices by their codes. Stocks come from a table that
 * LoadStockPresets fills, while the indices are a fixed list that is known without loading.
 * FindSecurity puts its input into upper case first; the other lookups compare the code as given,
 * so their callers must pass it normalized.
 */
#include "app/stock/stock_preset.h"

#include "kit/base/text_table.h"
#include "texts/stock_data.h"

namespace quorli {
namespace {

struct MarketIndex {
  const char* number;
  int32_t name;
  const char* code;
  const char* destination;
};

constexpr MarketIndex kIndices[] = {
    {"1", Text::MainIndexName, "IDX1", "/topic/index.1"},
    {"101", Text::SecondIndexName, "IDX101", "/topic/index.101"},
};

const MarketIndex* FindIndexByCode(std::string_view code) {
  for (const MarketIndex& index : kIndices) {
    if (code == index.code) return &index;
  }
  return nullptr;
}

}  // namespace

void StockPreset::Serialize(PresetRow& row) {
  row.Field("Code", code);
  row.Field("Name", name);
  row.Field("Class", stock_class);
  row.Field("IndustryCode", industry_code);
  row.Field("IndustryName", industry_name);
  row.Field("NumberOfShares", number_of_shares);
}

PresetDB<StockPreset>& StockPresets() {
  // Created on first use and never destroyed, so it can still be used while the program's other
  // static objects are being torn down.
  static auto& table = *new PresetDB<StockPreset>;
  return table;
}

bool LoadStockPresets(bool reload) { return StockPresets().Load("stock.txt", reload); }

bool IsIndexCode(std::string_view code) { return FindIndexByCode(code); }

std::optional<std::string> GetStockName(std::string_view code) {
  if (const StockPreset* stock = StockPresets().FindByKey(code)) return stock->name;
  if (const MarketIndex* index = FindIndexByCode(code)) return GetText(index->name);
  return std::nullopt;
}

std::string NormalizeStockCode(std::string_view code) {
  std::string upper(code);
  for (char& c : upper) {
    // Only ASCII letters change, whatever the locale; other bytes stay as they are.
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  }
  return upper;
}

std::optional<Security> FindSecurity(std::string_view text) {
  const std::string code = NormalizeStockCode(text);
  for (const MarketIndex& index : kIndices) {
    // The second test holds only for the row whose own code matches, so "1" and "idx1" both lead
    // to IDX1.
    if (code != index.number && &index != FindIndexByCode(code)) continue;
    return Security{index.code, GetText(index.name), index.destination};
  }
  const StockPreset* const stock = StockPresets().FindByKey(code);
  if (!stock) return std::nullopt;
  // The empty last field is what makes is_index() false for a stock.
  return Security{code, stock->name + " " + code, ""};
}

}  // namespace quorli
