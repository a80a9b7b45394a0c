/*
 * Declares the one object a screen needs to act on notifications: it calls Open, and the private
 * steps choose a destination and show it from that screen. Destinations are kept as members, so
 * they are used again from one notification to the next.
 */
#pragma once

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/classes/class_door.h"

namespace quorli {

class BoardUI;
class PurchaseUI;
class QuizResponseListUI;
class ReviewJoinerUI;
class SubscribeListUI;
class TopicContentUI;

// Does what a notification is for: opens a room, reviews a request, redeems a code, and so on.
class NotificationActions {
 public:
  explicit NotificationActions(CustomUI& screen) : screen_(screen) {}

  void Open(const RefPtr<Notification>& notification);

 private:
  void FindChannel(const RefPtr<Notification>& notification);
  void OpenInChannel(const RefPtr<Notification>& notification, const RefPtr<Channel>& channel);
  void OpenContent(const Notification& notification, const RefPtr<Channel>& channel);
  void OpenResponses(const std::string& bank_id, const std::string& quiz_id);
  // `session` may be null, which tells the user that the room is gone.
  void OpenRoom(const Notification& notification, const RefPtr<Channel>& channel,
                const RefPtr<ChatSession>& session);
  void OpenTopic(const Notification& notification, const RefPtr<Channel>& channel,
                 const std::string& id);
  void OpenPost(const Notification& notification, const RefPtr<Channel>& channel);
  void Review(const RefPtr<Notification>& notification, const RefPtr<Channel>& channel);
  void OfferJoining(const Notification& notification);
  // Without `redeem` it only asks what the code gives, and offers that.
  void Redeem(const std::string& code, bool redeem);
  // `text_if_redeemed` is shown when the server says the code was redeemed before; the caller
  // knows whether that is good news.
  void RedeemAgain(const std::string& code, int32_t text_if_redeemed);

  // Must outlive this object, and stay declared before the members below, whose initializers use
  // it.
  CustomUI& screen_;
  // Filled on first use, with one chat screen for each type.
  std::map<SessionType, UIRef> rooms_;
  ClassDoor classes_{screen_};
  LazyScreen<BoardUI> board_{screen_};
  LazyScreen<TopicContentUI> topic_{screen_};
  LazyScreen<ReviewJoinerUI> review_{screen_};
  LazyScreen<SubscribeListUI> subscriptions_{screen_};
  LazyScreen<QuizResponseListUI> responses_{screen_};
  LazyScreen<PurchaseUI> purchase_{screen_};
};

}  // namespace quorli
