/*
 * Lists stocks with their live quotes, either the shares that the user holds or the stock prizes
 * of a pool. pool_ decides which: FillItems reads the pool if there is one, and the user's items
 * otherwise. Quotes are looked up as rows are drawn. A click opens the chart, while the button on
 * a held stock leads through a dialog to Sell, whose reply ends in a notice.
 */
#include "app/screens/stock/stock_list_ui.h"

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/item_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/refusals.h"
#include "app/core/list/item_painter.h"
#include "app/core/refusal_text.h"
#include "app/screens/stock/buy_stock_ui.h"
#include "app/screens/stock/chart/readouts.h"
#include "app/stock/chart/number_formats.h"
#include "app/stock/stock_center.h"
#include "kit/ui/controls/button.h"
#include "texts/stocks.h"

namespace quorli {
namespace {

enum class SellItemRefusal { kPriceMoved = 6 };

}  // namespace

// `held` is empty after the move, so code and title read from `item`; that needs `item` to be
// declared before them, and `code` before `title`.
StockItem::StockItem(RefPtr<Item> held)
    : item(std::move(held)), code(item->sub_type), title(item->name + " " + code) {
  right_text = GetText(Text::SharesHeld, item->quantity);
  button = ItemButton::kWorks;
}

// Leaves `item` null, which is how the other methods tell a prize from a holding.
StockItem::StockItem(const PoolPrize& prize)
    : code(prize.sub_type), title(prize.name + " " + code) {}

void StockItem::UpdateQuote() {
  const std::optional<LiveQuote> live = GetStockCenter()->FindStock(code).quote;
  // Without a live quote the former one is replaced by an empty one, so that no old price stays on
  // show.
  quote = live.value_or(LiveQuote());
  if (!live) {
    (item ? left_text : figures) = ExplainMissingPrice(code);
  } else if (item) {
    left_text = GetText(Text::CostAndReturn, item->init_value,
                        FormatPercentChange(item->init_value, quote.price));
  } else {
    figures = GetText(Text::PrizeQuote, FormatKnownPrice(quote.open), FormatKnownPrice(quote.high),
                      FormatKnownPrice(quote.low), quote.volume);
  }
}

float StockItem::GetReturn() const {
  // 0 also stands for an unknown price, so neither the earn mark nor the loss mark appears.
  return item && quote.price > 0 ? GetPercentChange(item->init_value, quote.price) : 0;
}

void StockListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  // Passes the present pool back in, to set the message for an empty list that suits it.
  SetItemList(pool_);
  AddLabel("ItemLabel", &StockItem::title);
  AddLabel("FiguresLabel", &StockItem::figures);
  AddMark("EarnPanel", [](const StockItem& stock) { return stock.GetReturn() > 0; });
  AddMark("LossPanel", [](const StockItem& stock) { return stock.GetReturn() < 0; });
  price_ = RequireTemplate<KW_Label>("PriceLabel");
  change_ = RequireTemplate<KW_Label>("DiffLabel");
  SetSource([] { return getItemList(*GetGameCenter(), /*only_when_due=*/false); });
  Follow({UIEventId::kItemListAnswered});
}

void StockListUI::SetItemList(RefPtr<Pool> pool) {
  pool_ = std::move(pool);
  pool_ ? SetNoDataMessage("empty_stocks", Text::NoStockPrizes)
        : SetNoDataMessage("empty_stocks", Text::NoStocksHeld, Text::NoStocksHint);
}

void StockListUI::FillItems() {
  if (pool_) {
    for (const RefPtr<PoolPrize>& prize : pool_->prizes) {
      if (prize->type == ItemType::kStock) AddItem(*prize);
    }
    return;
  }
  for (const RefPtr<Item>& item : GetGameCenter()->items) {
    if (item->type == ItemType::kStock) AddItem(item);
  }
}

// Only the rows in view are drawn, so only their stocks are subscribed.
void StockListUI::DrawItem(StockItem& item, const ItemPainter& painter) {
  item.UpdateQuote();
  CustomListUI::DrawItem(item, painter);
  // Without a reference, the price is compared with itself and gets the colour of no change; the
  // change itself is then left out.
  const float price = item.quote.price,
              reference = item.quote.reference > 0 ? item.quote.reference : price;
  // The labels are templates shared by all rows, so their colour has to be set anew before each
  // row's text.
  for (KW_Label* label : {price_, change_})
    label->SetTextColor(GetPriceTextColor(reference, price));
  painter.DrawText(price_, price > 0 ? FormatPrice(price) : "--.--");
  if (item.quote.reference > 0) painter.DrawText(change_, FormatChange(reference, price));
}

void StockListUI::OnItemClick(StockItem& item, int part) {
  if (part != kRightButton) return charts_.Open(item.code);
  sell_dialog_->SetItem(item.item);
  // The callback holds its own reference to the item, as the list may be refilled while the dialog
  // is open.
  ShowDialog(*sell_dialog_, [this, held = item.item] { Sell(*held); });
}

void StockListUI::Sell(const Item& item) {
  GameCenter& store = *GetGameCenter();
  std::string key;  // of its own: another sale isn't a change of this one
  const CallHandle sale = store.AskOnce(
      key, [&] { return sellItem(store, item, sell_dialog_->quantity(), sell_dialog_->price()); });
  // The code is copied, because `item` may be gone by the time the reply arrives.
  Await(sale, [this, code = item.sub_type](const Reply& reply) {
    // The two refusals with a remedy of their own have to be tested before the general failure,
    // which would catch them too.
    if (reply.Is(SellItemRefusal::kPriceMoved)) {
      GetStockCenter()->RenewQuote(code);
      return ShowNotice(Text::SharePriceMoved);
    }
    if (reply.Is(CommonRefusal::kGone)) {
      getUserData(*GetGameCenter(), "");  // who sold them elsewhere has more coins
      return ShowNotice(Text::SharesHeldChanged);
    }
    if (!reply.ok()) return ShowNotice(ExplainFailure(reply, Text::SharesNotSold));
    const int32_t coins = GetGameCenter()->user.coins;
    // With 1200 coins now and 1000 in the reply, the text gets 200 and 1200.
    ShowNotice(GetText(Text::SharesSold, coins - *reply.Data<int32_t>(), coins));
    RefreshItems();
  });
}

}  // namespace quorli
