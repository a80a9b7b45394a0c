/*
 * Fills a searchable list with two indexes followed by the preset stocks, and fills it again when
 * shown and on each filling of the stock table.
 */
#include "app/screens/stock/stock_option_list_ui.h"

#include "app/stock/stock_preset.h"
#include "texts/stocks.h"

namespace quorli {

void StockOptionListUI::BindControls(ContextObjects& context) {
  OptionListUI::BindControls(context);
  SetTitle(GetText(Text::ChooseStock));
  search_edit().SetHint(GetText(Text::SearchStocks));
  Listen(UIEventId::kStockTableFilled, [this] {
    // The options are replaced here, so the search has to run again over the new ones.
    FillOptions();
    OnSearchChanged();
  });
}

void StockOptionListUI::OnVisibleChanged(bool visible) {
  if (visible) FillOptions();
  OptionListUI::OnVisibleChanged(visible);
  if (visible) search_edit().SetFocus();
}

void StockOptionListUI::FillOptions() {
  ClearOptions();
  const auto add = [this](const std::string& name, const std::string& code) {
    // A stock "Abc" with code "1001" reads "Abc (1001)" and has "1001" as its key.
    AddOption(name + " (" + code + ")", code);
  };
  for (const char* number : {"1", "101"}) {
    const Security index = *FindSecurity(number);
    add(index.title, index.code);
  }
  for (const StockPreset& stock : StockPresets().All()) add(stock.name, stock.code);
}

}  // namespace quorli
