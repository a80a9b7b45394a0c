/*
 * Declares the list of subscriptions, and its item, which holds the record together with the texts
 * made from it.
 */
#pragma once

#include "app/backend/records/schedule.h"
#include "app/core/list/custom_list_ui.h"

namespace quorli {

class CancelMessageUI;

struct SubscriptionItem : ItemInfo {
  explicit SubscriptionItem(RefPtr<Subscription> subscription);

  // Read again on a click, for the end date and the id to cancel.
  RefPtr<Subscription> subscription;
  // The end date or the text for an endless subscription, but the price when it is closed.
  std::string validity;
};

// The user's subscriptions. One that renews itself can be cancelled here.
class SubscribeListUI final : public CustomListUI<SubscriptionItem> {
 public:
  const char* GetClassName() const override { return "SubscribeListUI"; }
  bool UsesFontScale() const override { return true; }
  void BindControls(ContextObjects& context) override;
  std::optional<PageBars> GetBars() override;

 private:
  void FillItems() override;
  void OnItemClick(SubscriptionItem& item, int part) override;
  void Cancel(const RefPtr<Subscription>& subscription);

  LazyScreen<CancelMessageUI> reason_{*this};
};

}  // namespace quorli
