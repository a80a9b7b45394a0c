#pragma once

#include <string>

#include "app/backend/records/item.h"
#include "app/core/list/custom_list_ui.h"
#include "app/screens/stock/stock_opener.h"
#include "app/stock/live_quote.h"

namespace quorli {

class BuyStockUI;

// A stock that the user holds, or one that can be won.
class StockItem : public ItemInfo {
 public:
  explicit StockItem(RefPtr<Item> held);
  explicit StockItem(const PoolPrize& prize);

  const RefCountable* GetRecord() const override { return item.get(); }
  // Also subscribes the stock.
  void UpdateQuote();
  // In percent.
  float GetReturn() const;

  const RefPtr<Item> item;  // null for a prize
  const std::string code;
  const std::string title;
  LiveQuote quote;      // its figures are 0 while there is none
  std::string figures;  // of a prize: the day so far
};

// The user's stocks with their live gains, which can be sold here, or the stocks of a fishing pool.
// It is a page of ItemFrameUI.
class StockListUI final : public CustomListUI<StockItem> {
 public:
  const char* GetClassName() const override { return "StockListUI"; }
  void BindControls(ContextObjects& context) override;

  // Selects a pool's prizes, or the user's stocks for null. Takes effect when next shown.
  void SetItemList(RefPtr<Pool> pool);

 protected:
  void FillItems() override;
  void DrawItem(StockItem& item, const ItemPainter& painter) override;
  void OnItemClick(StockItem& item, int part) override;

 private:
  void Sell(const Item& item);

  RefPtr<Pool> pool_;
  KW_Label* price_ = nullptr;
  KW_Label* change_ = nullptr;
  StockOpener charts_{*this};
  LazyScreen<BuyStockUI> sell_dialog_{*this};
};

}  // namespace quorli
