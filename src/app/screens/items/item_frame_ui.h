#pragma once

#include "app/backend/records/item.h"
#include "app/core/screen/child_frame_ui.h"

namespace quorli {

class ItemListUI;
class StockListUI;

// The stocks and goods that the user owns, or those that a fishing pool holds. Without a stock
// service there are only the goods, and no tabs.
class ItemFrameUI final : public ChildFrameUI {
 public:
  const char* GetClassName() const override { return "ItemFrameUI"; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;
  void OnVisibleChanged(bool visible) override;
  std::optional<int> GetPageTop(const UI& child) const override;
  int GetPageCount() const override { return 4; }
  void SelectPage(int index) override;

  // Null for the user's own. Takes effect when it is next shown.
  void SetTarget(RefPtr<Pool> pool) { pool_ = std::move(pool); }

 private:
  bool HasUnreadGoods() const;
  void UpdateDot();

  RefPtr<Pool> pool_;
  StockListUI* stocks_ = nullptr;
  ItemListUI* goods_ = nullptr;
};

}  // namespace quorli
