/*
 * Lists the goods that the user owns, or the prizes of a pool when one is set, and leads from an
 * owned item to its delivery form. Items and deliveries are asked for together but arrive
 * separately, so the list remembers whether the deliveries are known. The form opens only once
 * they are.
 */
#include "app/screens/items/item_list_ui.h"

#include <utility>

#include "app/backend/calls/item_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/core/markup_links.h"
#include "app/screens/items/delivery_form_ui.h"
#include "kit/base/date_time.h"
#include "texts/items.h"

namespace quorli {

// Everything below reads the member, since the argument has been moved from.
GoodsItem::GoodsItem(RefPtr<Item> owned) : item(std::move(owned)) {
  record = item;
  text = "<b>" + EscapeHtml(item->name) + "</b><br>" + std::to_string(item->quantity) + " " +
         EscapeHtml(item->unit);
  // Deliveries are found by the id of their item. The status of a delivery takes the place of the
  // expiry date, which is told only while there is none.
  const RefPtr<ItemDelivery> delivery = GetGameCenter()->item_deliveries.FindById(item->id);
  if (delivery) {
    // The texts of the statuses follow each other.
    left_text = GetText(Text::DeliveryOpen + static_cast<int32_t>(delivery->status));
  } else if (IsTimeSet(item->expired_time)) {
    left_text = FormatDay(Text::ItemValidUntil, item->expired_time);
  }
  right_text = FormatDay(Text::ItemReceivedOn, item->create_time);
  button = ItemButton::kWorks;
  button_text = GetText(delivery || !item->redeem_code.empty() ? Text::ShowItem : Text::ClaimItem);
}

GoodsItem::GoodsItem(const RefPtr<PoolPrize>& prize) {
  record = prize;
  text = "<b>" + EscapeHtml(prize->name) + "</b>";
  left_text = GetText(Text::PrizeValue, prize->value);
}

void ItemListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  AddMark("DotPanel", &GoodsItem::IsUnread);
  SetSource([] {
    getItemList(*GetGameCenter(), /*only_when_due=*/false);
    // Both lists are asked for, but the handle that is returned follows only the deliveries.
    return getItemDeliveryList(*GetGameCenter());
  });
  // Once set it stays set: a later answer with another value doesn't make the deliveries unknown
  // again.
  Listen(UIEventId::kItemDeliveryListAnswered,
         [this](const UIEvent& event) { knows_deliveries_ |= event.value == 1; });
  Follow({UIEventId::kItemListAnswered});
}

void ItemListUI::SetTarget(RefPtr<Pool> pool) {
  pool_ = std::move(pool);
  pool_ ? SetNoDataMessage("empty_items", Text::NoPrizes)
        : SetNoDataMessage("empty_items", Text::NoItems, Text::NoItemsHint);
}

void ItemListUI::FillItems() {
  // Prizes and owned items are different record types, so the loop is generic and the type picks
  // the constructor of GoodsItem.
  const auto add_goods = [this](const auto& records) {
    for (const auto& record : records) {
      if (record->type == ItemType::kGoods) AddItem(record);
    }
  };
  pool_ ? add_goods(pool_->prizes) : add_goods(GetGameCenter()->items);
}

// Without the known address the form would look as if there were none.
void ItemListUI::OnItemClick(GoodsItem& goods, int part) {
  // The form needs an owned item, and the constructor for prizes sets no button.
  if (part != kRightButton) return;
  if (knows_deliveries_) return ShowForm(goods.item);
  // The item is captured itself and not the entry of the list, which may have been rebuilt when
  // the reply comes.
  Await(getItemDeliveryList(*GetGameCenter()), [this, item = goods.item](const Reply& reply) {
    reply.ok() ? ShowForm(item) : ShowNotice(Text::Offline);
  });
}

void ItemListUI::ShowForm(const RefPtr<Item>& item) {
  GameCenter& store = *GetGameCenter();
  if (!item->is_read) readItems(store, item->type, item->id);
  form_->SetItem(item, store.item_deliveries.FindById(item->id));
  SlideOutTo(*form_);
}

}  // namespace quorli
