/*
 * Lists the user's subscriptions and cancels those that renew themselves. Each item works out its
 * texts once, in its constructor, from the subscription record. A click on the right button asks
 * for a reason in a dialog, and Cancel then sends it; after a success the list is requested again,
 * so the items are rebuilt from the server's data.
 */
#include "app/screens/shop/subscribe_list_ui.h"

#include <utility>

#include "app/backend/calls/purchase_calls.h"
#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/core/dialogs/cancel_message_ui.h"
#include "app/core/refusal_text.h"
#include "app/screens/shop/purchase_ui.h"
#include "kit/base/date_time.h"
#include "kit/ui/controls/label.h"
#include "texts/classes.h"
#include "texts/shop.h"

namespace quorli {
namespace {

// Compared with the code in the reply to cancelSubscription.
enum class CancelRefusal { kAlreadyCancelled = 903 };

}  // namespace

SubscriptionItem::SubscriptionItem(RefPtr<Subscription> shown) : subscription(std::move(shown)) {
  record = subscription;
  const bool is_endless = subscription->type == SubscriptionType::kEndless;
  validity = is_endless ? GetText(Text::SubscribedForGood)
                        : FormatDay(Text::SubscribedUntil, subscription->end_time);
  left_text = FormatPrice(subscription->cost, is_endless);
  const bool is_closed = subscription->status == SubscriptionStatus::kClosed;
  // The date doesn't hold then, so the price takes its place.
  if (is_closed) validity = std::exchange(left_text, "");
  // The texts of the statuses follow each other.
  if (subscription->cost > 0 || is_closed) {
    // The status is added to the first text's number, so the order of the enum and of the texts
    // must stay the same. A free subscription that isn't closed gets no status text.
    right_text = GetText(Text::TicketUnpaid + static_cast<int32_t>(subscription->status));
  }
  // Must come after the status, which it replaces.
  if (subscription->IsExpired()) right_text = GetText(Text::TicketExpired);
  if (subscription->IsRenewed()) button = ItemButton::kWorks;
}

void SubscribeListUI::BindControls(ContextObjects& context) {
  CustomListUI::BindControls(context);
  SetNoDataMessage("empty_tickets", Text::NoSubscriptions, Text::NoSubscriptionsHint);
  AddLabel("NameLabel", [](const SubscriptionItem& item) {
    return GetText(Text::SubscribedChannel, item.subscription->channel_name);
  });
  AddLabel("ValidLabel", &SubscriptionItem::validity);
  SetSource([] { return getSubscribeList(*GetGameCenter(), /*only_when_due=*/false); });
  Follow({UIEventId::kSubscribeListAnswered});
}

std::optional<PageBars> SubscribeListUI::GetBars() { return PageBars{Text::MySubscriptions}; }

void SubscribeListUI::FillItems() {
  for (const RefPtr<Subscription>& subscription : GetGameCenter()->subscriptions) {
    if (subscription->status != SubscriptionStatus::kUnpaid) AddItem(subscription);
  }
}

void SubscribeListUI::OnItemClick(SubscriptionItem& item, int part) {
  if (part != kRightButton) return;
  // The note is filled in before each showing, since the dialog is shared by all the items.
  reason_->Require<KW_Label>("NoteLabel")
      ->SetCaption(FormatDay(Text::WhatCancellingEnds, item.subscription->end_time));
  // The callback keeps its own reference to the subscription, because the item may be gone if the
  // list is refilled while the dialog is open.
  ShowDialog(*reason_, [this, subscription = item.subscription] { Cancel(subscription); });
}

void SubscribeListUI::Cancel(const RefPtr<Subscription>& subscription) {
  constexpr int kDay = 86400;
  // The date in the message is the day after the end: an end_time on 31 May is told as 1 June.
  Await(cancelSubscription(*GetGameCenter(), subscription->id, reason_->GetText()),
        [this, end = AddSeconds(subscription->end_time, kDay)](const Reply& reply) {
          if (reply.Is(CancelRefusal::kAlreadyCancelled)) return Tell(Text::AlreadyCancelled);
          if (!reply.ok()) return Tell(ExplainFailure(reply, Text::SubscriptionNotCancelled));
          AskServer();
          Tell(FormatDay(Text::SubscriptionEndsOn, end));
        });
}

}  // namespace quorli
