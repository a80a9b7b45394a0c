#pragma once

#include "app/backend/records/item.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

class DeliveryFormUI;

// One of the user's goods, or one that can be won.
struct GoodsItem : ItemInfo {
  explicit GoodsItem(RefPtr<Item> item);
  explicit GoodsItem(const RefPtr<PoolPrize>& prize);
  bool IsUnread() const { return item && !item->is_read; }

  RefPtr<Item> item;  // null for a prize
};

// A page of ItemFrameUI: the user's goods, or those of a fishing pool.
class ItemListUI final : public CustomListUI<GoodsItem> {
 public:
  const char* GetClassName() const override { return "ItemListUI"; }
  void BindControls(ContextObjects& context) override;

  // Null for the user's own.
  void SetTarget(RefPtr<Pool> pool);

 private:
  void FillItems() override;
  void OnItemClick(GoodsItem& goods, int part) override;
  void ShowForm(const RefPtr<Item>& item);

  RefPtr<Pool> pool_;
  bool knows_deliveries_ = false;
  LazyScreen<DeliveryFormUI> form_{*this};
};

}  // namespace quorli
