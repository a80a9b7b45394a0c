/*
 * Brings links and picks from a list down to a plain code, which Open then tries on the chart
 * screen before sliding to it.
 */
#include "app/screens/stock/stock_opener.h"

#include "app/screens/stock/analyse_big_k_ui.h"
#include "app/screens/stock/stock_option_list_ui.h"
#include "app/stock/stock_center.h"
#include "texts/stocks.h"

namespace quorli {

void StockOpener::Open(const std::string& code) {
  if (!HasStockService() || !chart_->SetStock(code)) return screen_.ShowNotice(Text::UnknownStock);
  chart_->SetSharable(on_share && may_share());
  screen_.SlideOutTo(*chart_, [this] { on_share(chart_->MakeSharedDraft()); });
}

bool StockOpener::OpenLink(const std::string& link) {
  if (link.size() < 2 || !link.starts_with('#')) return false;
  // "#1001" is opened as "1001". The result is true for an unknown code too, since Open deals with
  // that itself.
  Open(link.substr(1));
  return true;
}

void StockOpener::Pick() {
  screen_.ShowDialog(*picker_, [this] { Open(picker_->GetChosenOption()->key); });
}

}  // namespace quorli
