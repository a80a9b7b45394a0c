#pragma once

#include "app/backend/records/channel.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/session_part.h"

namespace quorli {

class PurchaseUI;

// Offers the subscription to one who enters a locked room, or taps what is locked.
class SubscriptionOffer final : public SessionPart {
 public:
  explicit SubscriptionOffer(ChatSessionUI& screen);

  void OnOpened() override;
  bool OnTap(const MessageHit& hit) override;

  // Null is the screen's channel. A locked room is left when the user doesn't buy.
  void JoinOrPurchase(RefPtr<Channel> channel = nullptr);

 private:
  bool was_locked_ = false;  // in the last frame; false on entering the room
  LazyScreen<PurchaseUI> purchase_{screen_};
};

}  // namespace quorli
