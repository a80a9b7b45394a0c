#include "app/screens/shop/subscription_offer.h"

#include <utility>

#include "app/backend/game_center.h"
#include "app/core/screen/main_frame_ui.h"
#include "app/screens/shop/purchase_ui.h"
#include "texts/shop.h"

namespace quorli {

SubscriptionOffer::SubscriptionOffer(ChatSessionUI& screen) : SessionPart(screen) {
  screen.EachFrame([this](float) {
    // The subscription may also end while the room is open, or while the user is asked something.
    if (!screen_.IsVisible() || !screen_.IsEnabled() || screen_.IsSliding()) return;
    const bool is_locked = screen_.IsContentLocked();
    if (!std::exchange(was_locked_, is_locked) && is_locked) JoinOrPurchase();
  });
}

void SubscriptionOffer::OnOpened() { was_locked_ = false; }

bool SubscriptionOffer::OnTap(const MessageHit& hit) {
  if (!hit.item->is_locked || screen_.is_board()) return false;
  JoinOrPurchase();
  return true;
}

void SubscriptionOffer::JoinOrPurchase(RefPtr<Channel> channel) {
  if (!channel) channel = screen_.channel();
  if (!channel || !channel->NeedsPayment()) return;
  if (GetGameCenter()->GetUid().empty()) {
    return screen_.Confirm(Text::AskRegisterToSubscribe, [] {
      GetUIManager()->PostEvent(UIEventId::kSessionEnded,
                                static_cast<int64_t>(SessionEnd::kToRegister));
    });
  }
  purchase_->SetChannel(std::move(channel));
  screen_.ShowDialog(*purchase_, [this](DialogResult result) {
    // What was paid for elsewhere may still have to be fetched.
    if (result != DialogResult::kOk && screen_.IsContentLocked()) screen_.SlideBack();
  });
}

}  // namespace quorli
