#include "app/screens/items/item_frame_ui.h"

#include "app/backend/game_center.h"
#include "app/screens/items/item_list_ui.h"
#include "app/screens/stock/stock_list_ui.h"
#include "texts/home.h"

namespace quorli {
namespace {

enum Page { kPoolStocks, kPoolGoods, kOwnStocks, kOwnGoods };

}  // namespace

void ItemFrameUI::BindControls(ContextObjects& context) {
  ChildFrameUI::BindControls(context);
  stocks_ = &MakeChild<StockListUI>(*this);
  goods_ = &MakeChild<ItemListUI>(*this);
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
  for (int page = 0; page < GetPageCount(); ++page) {
    const bool is_of_pool = page < kOwnStocks;
    Require("PageButton" + std::to_string(page + 1))->SetVisible(is_of_pool == (pool_ != nullptr));
  }
  SelectPage(IsReturning()      ? selected_page()
             : pool_            ? kPoolStocks
             : HasUnreadGoods() ? kOwnGoods
                                : kOwnStocks);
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
  dot.SetVisible(HasUnreadGoods());
  dot.SetOpacity(selected_page() == kOwnGoods ? 1 : 0.5f);
}

}  // namespace quorli
