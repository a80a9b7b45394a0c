/*
 * Turns a notification into the screen or dialog it leads to. Open deals at once with the kinds
 * that need no channel and passes the rest to FindChannel, which asks the server if the channel is
 * unknown here, then to OpenInChannel. Content goes one step further, to OpenContent, which reads
 * the target words. Many steps end in a reply that comes later, so their callbacks hold copies of
 * IDs and counted references instead of the caller's locals.
 */
#include "app/screens/notifications/notification_actions.h"

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/item_calls.h"
#include "app/backend/calls/notification_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/quiz_calls.h"
#include "app/backend/calls/topic_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/core/refusal_text.h"
#include "app/core/screen/menu_screens.h"
#include "app/screens/channels/joining/search_channel_ui.h"
#include "app/screens/channels/members/review_joiner_ui.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/quizzes/editor/quiz_response_list_ui.h"
#include "app/screens/shop/purchase_ui.h"
#include "app/screens/shop/subscribe_list_ui.h"
#include "app/screens/topics/topic_content_ui.h"
#include "kit/base/string_list.h"
#include "texts/notifications.h"

namespace quorli {
namespace {

// Amounts of zero are left out, and the separator goes only between entries: 10 coins, no rods and
// one item give two entries with one "、". Without rewards the text is empty.
std::string DescribeRewards(const RedeemResult& result) {
  std::string text;
  const auto add = [&](const std::string& reward) { text += (text.empty() ? "" : "、") + reward; };
  if (result.coins > 0) add(GetText(Text::RewardCoins, result.coins));
  if (result.rods > 0) add(GetText(Text::RewardRods, result.rods));
  for (const RefPtr<Item>& item : result.items)
    add(GetText(Text::RewardItem, item->name, item->quantity));
  return text;
}

// Reply codes of redeemCode. They count on from 3, so kExpired is 4, kNotBegun 5 and kUsedUp 6; a
// new name in between would shift those behind it.
enum Refusal { kAlreadyRedeemed = 3, kExpired, kNotBegun, kUsedUp };

// kAlreadyRedeemed has no text here, because Redeem and RedeemAgain both take that case before
// they call this.
ScreenText DescribeRefusal(const Reply& reply, bool redeem) {
  if (reply.Is(kNotBegun)) return Text::CodeNotValidYet;
  if (reply.Is(kExpired)) return Text::CodeExpired;
  if (reply.Is(kUsedUp)) return Text::CodeUsedUp;
  return ExplainFailure(reply, redeem ? Text::NotRedeemed : Text::CodeNotFound);
}

// Where it leads, unless that follows from its type: "room ID", "topic ID", "question BANK ID" or
// "price".
std::vector<std::string> GetTarget(const Notification& notification) {
  std::vector<std::string> words = SplitText(notification.redeem_code, ' ');
  // Callers read up to three words without checking the size. "topic 12" becomes "topic", "12" and
  // an empty word, and words beyond the third are dropped.
  words.resize(3);
  return words;
}

}  // namespace

void NotificationActions::Open(const RefPtr<Notification>& notification) {
  switch (notification->GetKind()) {
    case NotificationType::kInvitation:
      return OfferJoining(*notification);
    case NotificationType::kSubscription:
      return screen_.SlideOutTo(*subscriptions_);
    case NotificationType::kRedeemCode:
      // The first pass only looks the code up; redeeming follows once the user has agreed.
      return Redeem(notification->redeem_code, /*redeem=*/false);
    case NotificationType::kSchedule:  // a ticket admits to it without the channel
      return classes_.OpenById(notification->content_id);
    default:
      FindChannel(notification);
  }
}

// The channel may be newer than what is known here.
void NotificationActions::FindChannel(const RefPtr<Notification>& notification) {
  GameCenter& store = *GetGameCenter();
  // Runs twice, now and again in the reply, so it holds its own reference to the notification.
  const auto find = [&store, notification] {
    return store.channels.FindById(notification->channel_id);
  };
  if (const RefPtr<Channel> channel = find()) return OpenInChannel(notification, channel);
  // Without a channel ID there is nothing to search for, and the tap has no further effect.
  if (notification->channel_id.empty()) return;
  const bool is_request = notification->GetKind() == NotificationType::kJoinRequest;
  // The reply isn't read for the channel; the lookup is simply repeated in the store. If it fails
  // again, the user is told only when the notification names content or is a join request, since
  // others had nothing more to open.
  screen_.Await(searchChannels(store, "", /*is_serial=*/false, /*has_joined=*/true),
                [=, this](const Reply& reply) {
                  if (!reply.ok()) return screen_.ShowNotice(ExplainFailure(reply));
                  if (const RefPtr<Channel> channel = find()) {
                    OpenInChannel(notification, channel);
                  } else if (!notification->content_id.empty() || is_request) {
                    screen_.ShowNotice(Text::NoLongerInChannel);
                  }
                });
}

// Kinds that aren't listed open nothing, even though their channel was found.
void NotificationActions::OpenInChannel(const RefPtr<Notification>& notification,
                                        const RefPtr<Channel>& channel) {
  switch (notification->GetKind()) {
    case NotificationType::kContent:
      return OpenContent(*notification, channel);
    case NotificationType::kJoinRequest:
      return Review(notification, channel);
    case NotificationType::kMention:
    case NotificationType::kOwnerRoomChat:
    case NotificationType::kOwnerRoomMention:
      return OpenRoom(*notification, channel, GetGameCenter()->FindRoomOf(*notification));
    default:
      return;
  }
}

void NotificationActions::OpenContent(const Notification& notification,
                                      const RefPtr<Channel>& channel) {
  const std::vector<std::string> target = GetTarget(notification);
  if (target[0] == "room") {
    OpenRoom(notification, channel, GetGameCenter()->chat_sessions.FindById(target[1]));
  } else if (target[0] == "topic") {
    OpenTopic(notification, channel, target[1]);
  } else if (target[0] == "question") {
    // Both IDs are references into the local word list here; OpenResponses copies them into its
    // callback before that list is gone.
    OpenResponses(target[1], target[2]);
  } else if (target[0] == "price" && channel->NeedsPayment()) {
    purchase_->SetChannel(channel);
    screen_.ShowDialog(*purchase_);
  } else {
    OpenPost(notification, channel);
  }
}

// What others have said about a question.
void NotificationActions::OpenResponses(const std::string& bank_id, const std::string& quiz_id) {
  screen_.Await(getQuizResponse(*GetGameCenter(), bank_id, quiz_id), [=, this](const Reply& reply) {
    if (!reply.ok()) return screen_.ShowNotice(ExplainFailure(reply));
    responses_->SetQuiz(bank_id, quiz_id);
    screen_.SlideOutTo(*responses_);
  });
}

void NotificationActions::OpenRoom(const Notification& notification, const RefPtr<Channel>& channel,
                                   const RefPtr<ChatSession>& session) {
  // Callers pass the result of a lookup straight on, so null is the ordinary case of a room that
  // isn't in the store.
  if (!session) return screen_.ShowNotice(Text::RoomIsGone);

  // The list may have been opened from this very room. Then the room below jumps to the message
  // and the list slides away, instead of a second screen for the same session piling up on top.
  auto* const opener = dynamic_cast<ChatSessionUI*>(screen_.GetParentScreen());
  if (opener && opener->session() == session) {
    opener->ShowChat(notification.content_id, /*jump=*/true);
    return screen_.SlideBack();
  }
  // One screen is kept for each session type and used again for other rooms of that type, which is
  // why channel and session are set anew each time. The cast below holds because only
  // ChatSessionUI is ever put in this map.
  UIRef& screen = rooms_[session->type];
  if (!screen) screen = &MakeChild<ChatSessionUI>(screen_, session->type);
  auto& room = static_cast<ChatSessionUI&>(*screen.get());
  room.SetChannel(channel);
  room.SetChatSession(session);
  room.ShowChat(notification.content_id, /*jump=*/true);
  screen_.SlideOutTo(room);
}

// One that isn't known yet is fetched alone.
void NotificationActions::OpenTopic(const Notification& notification,
                                    const RefPtr<Channel>& channel, const std::string& id) {
  // Tries to open the topic and tells whether it was there, so the same steps serve before and
  // after fetching. The reply's ID is copied, as the notification is only a reference here.
  const auto open = [=, this, reply_id = notification.content_id] {
    const RefPtr<Topic> topic = channel->topics.FindById(id);
    if (!topic) return false;
    topic_->SetTopic(channel, topic, reply_id);
    screen_.SlideOutTo(*topic_);
    return true;
  };
  if (open()) return;
  // A string with a space added sorts right behind the string itself: "a7" comes before "a7 ", and
  // "a7 " before "a70". The range from one to the other therefore narrows the request to this
  // topic.
  const std::string just_behind = id + " ";
  screen_.Await(
      getTopicList(*GetGameCenter(), *channel, nullptr, {.first_id = id, .last_id = just_behind}),
      [=, this](const Reply& reply) {
        if (!reply.ok()) return screen_.ShowNotice(ExplainFailure(reply));
        // The request may succeed and still bring no such topic, so the store is asked once more
        // before giving up.
        if (!open()) screen_.ShowNotice(Text::TopicIsGone);
      });
}

// News about the channel itself names no post.
void NotificationActions::OpenPost(const Notification& notification,
                                   const RefPtr<Channel>& channel) {
  board_->SetChannel(channel);
  board_->ShowChat(notification.content_id, /*jump=*/true);
  screen_.SlideOutTo(*board_);
}

// The notification has the applicant's answer; the picture with it has to be fetched.
void NotificationActions::Review(const RefPtr<Notification>& notification,
                                 const RefPtr<Channel>& channel) {
  GameCenter& store = *GetGameCenter();
  // A provisional record made from the notification, so the screen has a name and an answer to
  // show before the search replies. It stays if the search fails or doesn't find the user.
  const auto applicant = MakeRef<Subscriber>();
  applicant->uid = notification->sender_id;
  applicant->channel_id = channel->id;
  applicant->name = notification->name;
  applicant->thumbnail = notification->image_path;
  // In a join request this field carries the applicant's answer, not a code.
  applicant->join_answer = notification->redeem_code;
  review_->SetJoiner(channel, applicant);
  // The screen gets the removal of the notification as a callback, which keeps the record alive by
  // its own reference.
  review_->Review(screen_, [&store, notification] {
    setNotificationStatus(store, notification.get(), NotificationStatus::kRemoved);
  });
  review_->Await(searchUsers(store, *channel, UserSearch::kByUid, applicant->uid, 0, 0),
                 [this, &store, channel, uid = applicant->uid](const Reply& reply) {
                   const RefPtr<Subscriber> found = store.users.FindById(uid);
                   if (reply.ok() && found) review_->SetJoiner(channel, found);
                 });
}

// Of an invitation, the code is the channel's name.
void NotificationActions::OfferJoining(const Notification& notification) {
  const std::string& name = notification.redeem_code;
  // An empty name would leave a gap in the question, so a general wording takes its place. The ID
  // is copied because the dialog is answered after this returns.
  screen_.Confirm(
      GetText(Text::AskSeeChannel, name.empty() ? GetText(Text::ThisChannel) : name),
      [id = notification.channel_id] { GetMenuScreen<SearchChannelUI>().OpenById(id); });
}

// Goes through twice for an ordinary code: first with `redeem` false to learn the rewards, then,
// after the user confirms, with it true. The order of the checks matters, since the later ones
// take a lost answer or an earlier redemption as already dealt with.
void NotificationActions::Redeem(const std::string& code, bool redeem) {
  screen_.Await(redeemCode(*GetGameCenter(), code, redeem), [=, this](const Reply& reply) {
    // Without an answer nobody knows whether the code was redeemed. The second try settles it: if
    // the server then says it already was, the lost one had worked and the user reads Redeemed.
    if (redeem && !reply.answered()) return RedeemAgain(code, Text::Redeemed);
    if (reply.Is(kAlreadyRedeemed)) return RedeemAgain(code, Text::CodeAlreadyRedeemed);
    if (!reply.ok()) return screen_.Tell(DescribeRefusal(reply, redeem));
    if (redeem) return screen_.Tell(Text::Redeemed);
    screen_.Confirm(GetText(Text::AskRedeem) + DescribeRewards(*reply.Data<RedeemResult>()),
                    [this, code] { Redeem(code, /*redeem=*/true); });
  });
}

// No code is redeemed twice, but the answer to an earlier try may have got lost.
void NotificationActions::RedeemAgain(const std::string& code, int32_t text_if_redeemed) {
  GameCenter& store = *GetGameCenter();
  // Tries once and never calls itself, so a connection that stays down ends in a message and not
  // in a loop.
  screen_.Await(redeemCode(store, code, /*redeem=*/true), [=, this, &store](const Reply& reply) {
    if (reply.ok()) return screen_.Tell(Text::Redeemed);
    if (!reply.Is(kAlreadyRedeemed)) return screen_.Tell(DescribeRefusal(reply, /*redeem=*/true));
    // The code was redeemed by a request whose answer may not have arrived, so the user's data is
    // fetched again and the items are marked as due before the user is told.
    getUserData(store, "");
    store.items.MakeDue();
    screen_.Tell(text_if_redeemed);
  });
}

}  // namespace quorli
