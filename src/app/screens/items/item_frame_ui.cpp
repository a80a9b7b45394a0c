/*
 * Shows stocks and goods on four pages that share two child lists: two pages for a fishing pool
 * and two for the user's own. Whose they are is settled when the frame is shown, by handing the
 * pool, or null, to both lists and by showing only the matching tab buttons.
 */
#include "app/screens/items/item_frame_ui.h"

#include "app/backend/game_center.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/items/item_list_ui.h"
#include "app/screens/stock/stock_list_ui.h"
#include "app/stock/stock_center.h"
#include "texts/home.h"

namespace quorli {
namespace {

// These are page indexes, so they have to follow the order of the AddPage() calls. Those of the
// pool come first, which OnVisibleChanged() relies on.
enum Page { kPoolStocks, kPoolGoods, kOwnStocks, kOwnGoods };

}  // namespace

void ItemFrameUI::BindControls(ContextObjects& context) {
  ChildFrameUI::BindControls(context);
  stocks_ = &MakeChild<StockListUI>(*this);
  goods_ = &MakeChild<ItemListUI>(*this);
  // The same two lists are added twice: pages 0 and 2 are the stocks, 1 and 3 the goods.
  for (int owner = 0; owner < 2; ++owner) {
    AddPage(*stocks_);
    AddPage(*goods_);
  }
  Listen({UIEventId::kItemListAnswered, UIEventId::kReadItemsAnswered}, [this] { UpdateDot(); });
}

std::optional<PageBars> ItemFrameUI::GetBars() {
  return PageBars{pool_ ? Text::Prizes : Text::MyItems};
}

void ItemFrameUI::OnVisibleChanged(bool visible) {
  if (!visible) return ChildFrameUI::OnVisibleChanged(visible);
  stocks_->SetItemList(pool_);
  goods_->SetTarget(pool_);
  const bool has_stocks = HasStockService();
  for (const char* part : {"TopPanel", "TopLine", "StripPanel"})
    Require(part)->SetVisible(has_stocks);
  for (int page = 0; page < GetPageCount(); ++page) {
    const bool is_of_pool = page < kOwnStocks;
    // The buttons are numbered from 1, so page 2, the user's stocks, has "PageButton3".
    Require("PageButton" + std::to_string(page + 1))
        ->SetVisible(has_stocks && is_of_pool == (pool_ != nullptr));
  }
  const int stocks = pool_ ? kPoolStocks : kOwnStocks, goods = pool_ ? kPoolGoods : kOwnGoods;
  // Coming back keeps the page that was left. Otherwise the stocks come first, unless there is no
  // stock service or unread goods are waiting.
  SelectPage(IsReturning() ? selected_page() : has_stocks && !HasUnreadGoods() ? stocks : goods);
}

std::optional<int> ItemFrameUI::GetPageTop(const UI& child) const {
  const std::optional<int> below_tabs = ChildFrameUI::GetPageTop(child);
  // Without tabs the child begins at the top of the page; when the base class gives no top, none
  // is given here either.
  return below_tabs && !HasStockService() ? MainFrameUI::GetPageRect().top : below_tabs;
}

void ItemFrameUI::SelectPage(int index) {
  ChildFrameUI::SelectPage(index);
  UpdateDot();
}

bool ItemFrameUI::HasUnreadGoods() const {
  return !pool_ && GetGameCenter()->CountUnreadItems(ItemType::kGoods) > 0;
}

// It is as faint as the caption beside it.
void ItemFrameUI::UpdateDot() {
  KW_Control& dot = *Require("DotPanel");
  dot.SetVisible(HasStockService() && HasUnreadGoods());
  dot.SetOpacity(selected_page() == kOwnGoods ? 1 : 0.5f);
}

}  // namespace quorli
