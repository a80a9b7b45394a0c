// What each call sends, whom it refuses, and what the screens hear of its answer.

#include <functional>
#include <string>
#include <vector>

#include "app/backend/calls/account_calls.h"
#include "app/backend/calls/channel_calls.h"
#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/hash_tag_calls.h"
#include "app/backend/calls/item_calls.h"
#include "app/backend/calls/keep_calls.h"
#include "app/backend/calls/material_calls.h"
#include "app/backend/calls/member_calls.h"
#include "app/backend/calls/notification_calls.h"
#include "app/backend/calls/people_calls.h"
#include "app/backend/calls/post_calls.h"
#include "app/backend/calls/purchase_calls.h"
#include "app/backend/calls/quiz_calls.h"
#include "app/backend/calls/schedule_calls.h"
#include "app/backend/calls/stream_calls.h"
#include "app/backend/calls/ticket_calls.h"
#include "app/backend/calls/topic_calls.h"
#include "app/backend/calls/vote_calls.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
#include "kit/base/value_text.h"
#include "tests/app/backend/store_fixture.h"

namespace quorli {
namespace {

using enum UIEventId;
using testing::ElementsAre;

// Builds the date fixtures from text that ReadValue parses. Fields go out unpadded where a request
// uses the same form: "2024/3/5 9:5:3" comes back as expired_time=2024/3/5 9:5:3, without leading
// zeros. getChatByDate is the exception, expecting 2024/03/05 for a date given here as "2024/3/5
// 0:0:0".
std::tm Time(std::string_view text) {
  // The braces zero the whole struct, so a field that parsing does not write is zero instead of
  // indeterminate.
  std::tm time{};
  ReadValue(text, time);
  return time;
}

// The records that the calls below are about.
struct Records {
  // Fills in just enough for the expected parameter strings of kCalls. A change to a value here
  // must be matched in each row that sends it. Fields left alone are part of the test too: they
  // show which defaults a call sends, as is_public=1 and auth_type=0 in submitChannel, or the bare
  // book_time= in submitSchedule.
  Records() {
    // The ids differ in their first letter by kind of record, so a call that put the wrong
    // record's id in a parameter would fail on the text. The session, the topics, the vote and the
    // schedule all point back to c1, which is what lets a call given only one of them send
    // channel_sn=c1.
    channel.id = "c1";
    channel.name = "Name";
    channel.text = "Text";
    channel.image_path = "pic";
    channel.price = 30;
    channel.wallpaper = 4;
    channel.welcome_msg = "Hi";
    channel.join_passwd = "pw";
    tag.id = "g1";
    tag.text = "Tag";
    // A fraction, to pin down how the number is printed: submitHashTag must send seq=1.500000.
    // Halves are exact in binary, so no rounding creeps into the expected text.
    tag.seq = 1.5f;
    session.id = "r1";
    // getChatList gets no channel argument and still sends channel_sn=c1, taken from here.
    // sendChat with a null channel and this same session leaves channel_sn out, so the session's
    // channel is not a fallback there.
    session.channel_id = "c1";
    chat.id = "h1";
    // Sent as type=2 by sendChat. The copy below keeps its default type and goes out as type=0
    // with empty text and zero sizes.
    chat.type = ContentType::kPicture;
    chat.text = "Hello";
    chat.image_path = "pic";
    chat.content = "file";
    chat.size = 10;
    chat.duration = 20;
    // A chat that stands for another one. Its own id never appears in the expected requests:
    // shareChat sends chat_sn=h1, the root, and sendChat sends root_sn=h1. For a chat without a
    // root, such as the one above, the own id is sent instead, as in shareless calls like
    // removeChat with chat_sn=h1.
    copy.id = "h2";
    copy.root_id = "h1";
    // The reply has to be created before its id can be set on the next line. sendChat turns it
    // into reply_chat_sn=h0, a parameter that is absent when a chat answers nothing.
    copy.reply_chat = MakeRef<Chat>();
    copy.reply_chat->id = "h0";
    post.id = "p1";
    post.text = "Post";
    post.locked = true;
    post.tag_id = "g1";
    // Has no root, which removeTopic sends as an empty root_sn= and does not leave out. Passed as
    // the root to getTopicList, it becomes root_topic_sn=t1.
    topic.id = "t1";
    topic.channel_id = "c1";
    topic.text = "Topic";
    // A topic below t1. sendTopic must keep the two ids apart: topic_sn=t2 for the reply itself,
    // root_sn=t1 for what it answers.
    reply.id = "t2";
    reply.channel_id = "c1";
    reply.root_id = "t1";
    vote.id = "v1";
    vote.channel_id = "c1";
    vote.name = "Vote";
    // Only the expiry is set, so submitVoteEvent is also checked for sending start_time= and
    // end_time= empty when those times were never given.
    vote.expired_time = Time("2024/3/5 9:5:3");
    for (const char* text : {"Yes", "No"}) {
      // Each option is added first and then filled in through the last index, size() - 1. Order
      // counts, because the calls number the options from 1: submitVoteEvent sends option1=Yes
      // option2=No.
      vote.options.Add(MakeRef<VoteOption>());
      vote.options.At(vote.options.size() - 1)->text = text;
      // Gives the ids oYes and oNo, which differ from the texts so that the two cannot be
      // confused: vote sends option_sn1=oYes, while submitVoteEvent sends option1=Yes. The
      // explicit std::string is needed because two character pointers cannot be added.
      vote.options.At(vote.options.size() - 1)->id = std::string("o") + text;
    }
    material.text = "Page";
    // A whole number, yet sendMaterial is expected to send it as seq=3.000000.
    material.seq = 3;
    schedule.id = "s1";
    schedule.channel_id = "c1";
    schedule.name = "Class";
    schedule.start_time = Time("2024/3/5 9:0:0");
    schedule.est_hours = 2;
    schedule.price = 5;
    ticket.id = "k1";
    notification.id = "n1";
    item.id = "i1";
    item.name = "Share";
    item.type = ItemType::kStock;
    item.sub_type = "2330";
    // The same value is printed in two ways: sellItem sends ref_price=12.50 and buyItem sends
    // price=12.500000. Called with a price of 0, sellItem falls back on this value.
    item.value = 12.5f;
    // buyItem sends this as quantity=2, whereas sellItem sends the amount it is called with, 1, so
    // the two sources can be told apart.
    item.quantity = 2;
    pool.id = "l1";
    delivery.item_id = "i1";
    delivery.recipient = "Ting";
    delivery.city = "Taipei";
    quiz.id = "q1";
    quiz.bank_id = "b1";
    quiz.text = "Why?";
    quiz.answer = 2;
    quiz.seq = 2.5f;
    quiz.image = "pic";
    // Unlike the vote options these get no ids, since submitQuizOption sends only their texts,
    // numbered from 1: option1=So option2=Thus.
    for (const char* text : {"So", "Thus"}) {
      quiz.options.Add(MakeRef<QuizOption>());
      quiz.options.At(quiz.options.size() - 1)->text = text;
    }
    // setPayeeData draws on two records. From the payee come accountType=1, healthyType=1 for the
    // insurance flag and bankImage=book for the account image; city=Taipei comes from the profile
    // below.
    payee.account_type = PayeeType::kPerson;
    payee.recipient = "Ting";
    payee.has_health_insurance = true;
    payee.account_image.image_path = "book";
    profile.name = "Ting";
    profile.city = "Taipei";
    // Sent by modifyUserData as gender=2. The profile fields not set here, such as phone and
    // zipcode, are sent with empty values and not dropped.
    profile.gender = Gender::kFemale;
  }

  Channel channel;
  HashTag tag;
  ChatSession session;
  Chat chat;
  Chat copy;
  Post post;
  Topic topic;
  Topic reply;
  VoteEvent vote;
  Material material;
  Schedule schedule;
  ScheduleTicket ticket;
  Notification notification;
  Item item;
  Pool pool;
  ItemDelivery delivery;
  Quiz quiz;
  Payee payee;
  UserData profile;
};

// Bits that are combined with |, so each must stay a separate power of two: resetNimbraPassword
// has all three, 2 + 1 + 4 = 7. kGuests adds guests to those allowed and does not shut members
// out. kBusyCall means that sending raises exactly one event before any answer arrives; without
// it, sending must raise none. kOtherValue means that the closing event carries something other
// than the state, so only its id is checked.
enum Kind { kQuiet = 0, kGuests = 1, kBusyCall = 2, kOtherValue = 4 };

// One row of the table that all three tests walk through. The same row gives the expected request,
// the expected event and who may make the call, so a new call needs only a new row to be covered
// by each test.
struct CallCase {
  std::string name;
  // Takes the store and the records as arguments, because the table is built once while each test
  // has its own store and records. The result says whether the call was accepted, which is how a
  // refusal shows.
  std::function<bool(GameCenter&, Records&)> call;
  // Compared as one string, so the order of the parameters matters as much as their values.
  // Encoded arguments are written out as sent: the types {2, 5} of getSubscribeSummaryList become
  // the bit mask 4 + 32 = 36, and kSharedChats | kJumpToChat becomes options=9.
  std::string sent;  // with the names alone of what signs the request
  // Left empty where no closing event is checked. Such a row can still have kBusyCall, as
  // setChatSessionMuted does; its one event on sending is then counted all the same.
  UIEventId event{};
  // An int and not a Kind, since combining two values of a plain enum with | gives an int, which
  // does not convert back to the enum by itself.
  int kind = kQuiet;  // unless it says so, a call is for members, and its event tells the state
};

// Wraps a call in a lambda without captures, so the expression can use only the parameter names
// store and r, and its arguments are worked out anew each time the row is run. The explicit bool()
// also accepts results that convert to bool only on request. Commas inside the call's own
// parentheses are fine, even within braces as in {2, 5}; one outside them would split the macro's
// argument.
#define CALL(expression) [](GameCenter& store, Records& r) -> bool { return bool(expression); }

// clang-format off
const CallCase kCalls[] = {
  // The account.
  {"deleteAccount", CALL(store.deleteAccount()), "uid otp chsm sig", kDeleteAccountAnswered, kGuests},
  {"appBuild", CALL(store.appBuild()), "", kAppBuildAnswered, kGuests},
  {"setPushNotifToken", CALL(store.setPushNotifToken(false)), "uid otp device_token= device_type=a notif_sound=1 chsm sig"},
  {"bindAccount", CALL(store.bindAccount(AuthType::kExistingMember, "a@b.tw", "pw")), "uid otp auth_type=6 email=a@b.tw token=pw chsm sig", kBindAccountAnswered, kBusyCall | kGuests},
  {"findPassword", CALL(findPassword(store, "a@b.tw")), "email=a@b.tw sig", kFindPasswordAnswered, kBusyCall | kGuests},
  {"resetNimbraPassword", CALL(resetNimbraPassword(store, "a@b.tw")), "email=a@b.tw device_id=device device_token= device_type=a sig", kNoticeRequested, kBusyCall | kGuests | kOtherValue},
  {"modifyPassword", CALL(store.modifyPassword("new1")), "uid otp new_pwd=new1 chsm sig", kModifyPasswordAnswered, kBusyCall},
  {"getUserData", CALL(getUserData(store, "u2")), "uid otp chsm target_uid=u2 sig", kUserDataChanged},
  {"modifyUserData", CALL(modifyUserData(store, r.profile, "")), "uid otp name=Ting phone= email= city=Taipei district= address= zipcode= gender=2 sig", kModifyUserDataAnswered, kBusyCall},
  {"getPayeeInfo", CALL(getPayeeInfo(store)), "uid otp chsm sig", kPayeeInfoAnswered},
  {"setPayeeData", CALL(setPayeeData(store, r.payee, r.profile)), "uid otp accountType=1 recipient=Ting tax_id= bank_name= bank_account= branch_name= swift_code= accountNumber= healthyType=1 idImage= healthyCardImage= bankImage=book contact= city=Taipei district= zipcode= address= email= chsm sig", kSetPayeeDataAnswered, kBusyCall},
  // People.
  {"blockUser", CALL(blockUser(store, "u2")), "uid otp target_uid=u2 chsm sig", kBlockUserAnswered, kBusyCall},
  {"unblockUser", CALL(unblockUser(store, "u2")), "uid otp target_uid=u2 chsm sig", kUnblockUserAnswered, kBusyCall},
  {"getBlockedUserList", CALL(getBlockedUserList(store)), "uid otp chsm sig", kBlockedUserListAnswered},
  {"searchUsers", CALL(searchUsers(store, r.channel, UserSearch::kByEmail, "a b", 50, 50)), "uid otp channel_sn=c1 filter=a b start_index=50 max_users=50 type=2 chsm sig", kSearchUsersAnswered, kGuests},
  {"sendCustomMail", CALL(sendCustomMail(store, "to", "about", "words")), "uid otp content=words model=PC currentVersion=1.5.4 os=6.1 receiver=to subject=about device_type=a device_token= device_id=device chsm sig", kSendCustomMailAnswered, kBusyCall | kGuests},
  // Channels.
  {"searchChannels", CALL(searchChannels(store, "tea", false, true)), "uid otp filter=tea is_serial=0 has_joined=1 has_hidden=0 sig", kChannelListChanged, kGuests},
  {"searchChannels", CALL(searchChannels(store, "c1", true, false)), "uid otp filter=c1 is_serial=1 has_joined=0 has_hidden=0 sig", kChannelListChanged, kGuests},
  {"getChannelRankList", CALL(getChannelRankList(store, false)), "sig", kChannelRankListAnswered, kGuests},
  {"joinChannel", CALL(joinChannel(store, "c1", "because", "")), "uid otp channel_sn=c1 join_answer=because chsm sig", kJoinChannelAnswered, kBusyCall},
  {"leaveChannel", CALL(leaveChannel(store, r.channel)), "uid otp channel_sn=c1 chsm sig", kLeaveChannelAnswered, kBusyCall},
  {"pinChannel", CALL(pinChannel(store, r.channel, true)), "uid otp channel_sn=c1 flag=1 chsm sig", kPinChannelAnswered, kBusyCall},
  {"setChannelPersonalInfo", CALL(setChannelPersonalInfo(store, "c1", "Nick", "pic")), "uid otp channel_sn=c1 nickname=Nick avatar_url=pic chsm sig", kSetChannelPersonalInfoAnswered, kBusyCall},
  {"setChannelNotifStatus", CALL(setChannelNotifStatus(store, r.channel, false)), "uid otp channel_sn=c1 is_on=0 chsm sig", kSetChannelNotifStatusAnswered},
  {"submitChannel", CALL(submitChannel(store, r.channel)), "uid otp channel_sn=c1 name=Name text=Text image_url=pic is_public=1 is_searchable=1 is_hidden=0 auth_type=0 price=30 pay_type=1 auth_bypass_pay=0 welcome_msg=Hi join_quiz= join_passwd=pw wallpaper=4 chsm sig", kSubmitChannelAnswered, kBusyCall},
  {"getExAppInfo", CALL(getExAppInfo(store)), "sig", kExAppInfoAnswered, kBusyCall | kGuests},
  {"getExSubscriptionProducts", CALL(getExSubscriptionProducts(store, r.channel)), "uid otp channel_sn=c1 chsm sig", kExSubscriptionProductsAnswered, kBusyCall | kGuests},
  {"handleChannelMember", CALL(handleChannelMember(store, r.channel, "u2", MemberAction::kRemove)), "uid otp channel_sn=c1 target_uid=u2 method=3 chsm sig", kHandleChannelMemberAnswered, kBusyCall},
  {"handleJoinRequest", CALL(handleJoinRequest(store, r.channel, "u2", true, "Hi")), "uid otp channel_sn=c1 target_uid=u2 is_accept=1 response=Hi chsm sig", kHandleJoinRequestAnswered, kBusyCall},
  {"channelBlockUser", CALL(channelBlockUser(store, r.channel, "u2")), "uid otp channel_id=c1 target_uid=u2 chsm sig", kBlockUserAnswered, kBusyCall},
  {"channelUnblockUser", CALL(channelUnblockUser(store, r.channel, "u2")), "uid otp channel_id=c1 target_uid=u2 chsm sig", kUnblockUserAnswered, kBusyCall},
  {"getChannelBlockedUserList", CALL(getChannelBlockedUserList(store, r.channel)), "uid otp channel_id=c1 chsm sig", kBlockedUserListAnswered},
  {"generateJoinSerials", CALL(generateJoinSerials(store, "c1", 5)), "uid otp channel_sn=c1 amount=5 chsm sig", kGenerateJoinSerialsAnswered, kBusyCall},
  {"getJoinSerialList", CALL(getJoinSerialList(store, "c1", 50, "e1")), "uid otp channel_sn=c1 max_count=50 last_serial_id=e1 chsm sig", kJoinSerialListAnswered},
  // Rooms and chats.
  {"getChatSessionList", CALL(getChatSessionList(store, nullptr)), "uid otp has_hidden=0 chsm sig", kChatSessionListAnswered},
  {"getChatSessionList", CALL(getChatSessionList(store, &r.channel)), "uid otp channel_sn=c1 has_hidden=0 chsm sig", kChatSessionListAnswered},
  {"getPublicChatSessionList", CALL(getPublicChatSessionList(store, "c1,c2", "now")), "channelList=c1,c2 lastReadTime=now", {}, kGuests},
  {"getLastChatList", CALL(getLastChatList(store, RefPtr(&r.session), false)), "uid otp session_sn=r1 chsm sig"},
  {"joinChat", CALL(joinChat(store, r.channel, SessionType::kOwnerRoom, "u2")), "uid otp channel_sn=c1 type=1 peer_uid=u2 chsm sig", kJoinChatAnswered, kBusyCall},
  {"joinChat", CALL(joinChat(store, r.channel, SessionType::kChannelRoom, "u2")), "uid otp channel_sn=c1 type=0 chsm sig", kJoinChatAnswered, kBusyCall},
  {"setChatSessionPinned", CALL(setChatSessionPinned(store, r.session, true)), "uid otp session_sn=r1 enabled=1 chsm sig", kSetChatSessionPinnedAnswered, kBusyCall},
  {"setChatSessionHidden", CALL(setChatSessionHidden(store, r.session, true)), "uid otp session_sn=r1 hidden=1 chsm sig", kSetChatSessionHiddenAnswered, kBusyCall},
  {"setChatSessionMuted", CALL(setChatSessionMuted(store, r.session, true)), "uid otp session_sn=r1 muted=1 chsm sig", {}, kBusyCall},
  {"getChatList", CALL(getChatList(store, r.session, {.page = {.max_count = 0, .first_id = "h1"}})), "uid otp channel_sn=c1 session_sn=r1 chsm max_chats=0 first_chat_sn=h1 options=0 sig", kChatListChanged},
  {"getChatList", CALL(getChatList(store, r.session, {.page = {.last_id = "h9"}, .options = kSharedChats | kJumpToChat})), "uid otp channel_sn=c1 session_sn=r1 chsm max_chats=50 last_chat_sn=h9 options=9 sig", kSharedChatListChanged},
  {"getChatList", CALL(getChatList(store, r.session, {.options = kSharedChats, .filter = "tea"})), "uid otp channel_sn=c1 session_sn=r1 chsm max_chats=50 options=8 filter=tea sig", kChatSearchAnswered},
  {"getChatByDate", CALL(getChatByDate(store, r.session, Time("2024/3/5 0:0:0"))), "uid otp session_sn=r1 channel_sn=c1 date=2024/03/05 chsm sig", kChatByDateAnswered},
  {"sendChat", CALL(sendChat(store, &r.channel, &r.session, r.chat, {"u2", "u3"})), "uid otp channel_sn=c1 session_sn=r1 type=2 text=Hello image_url=pic content_url=file content_size=10 duration=20 tag_users=u2,u3 shared=0 chsm sig", kSendChatAnswered},
  {"sendChat", CALL(sendChat(store, nullptr, &r.session, r.copy)), "uid otp session_sn=r1 type=0 text= image_url= content_url= content_size=0 duration=0 reply_chat_sn=h0 root_sn=h1 shared=0 chsm sig", kSendChatAnswered},
  {"sendOpenGraphChat", CALL(sendOpenGraphChat(store, r.session, r.chat, "https://a.tw")), "uid otp session_sn=r1 url=https://a.tw root_chat_sn=h1 chsm sig", kSendChatAnswered},
  {"removeChat", CALL(removeChat(store, r.channel, r.chat)), "uid otp chat_sn=h1 channel_sn=c1 chsm sig", kRemoveChatAnswered, kBusyCall},
  {"reportChat", CALL(reportChat(store, r.chat, 3)), "uid otp chat_sn=h1 type=3 chsm sig", kReportChatAnswered, kBusyCall},
  {"shareChat", CALL(shareChat(store, r.channel, r.copy, true)), "uid otp chat_sn=h1 channel_sn=c1 flag=1 chsm sig", kShareChatAnswered, kBusyCall},
  {"setPinnedChat", CALL(setPinnedChat(store, r.session, nullptr)), "uid otp session_sn=r1 chat_sn= chsm sig", kSetPinnedChatAnswered, kBusyCall},
  {"getHashTagList", CALL(getHashTagList(store, "")), "uid otp channel_sn= chsm sig", kHashTagListAnswered},
  {"submitHashTag", CALL(submitHashTag(store, r.channel, r.tag)), "uid otp channel_sn=c1 tag_sn=g1 text=Tag seq=1.500000 chsm sig", kSubmitHashTagAnswered, kBusyCall},
  {"removeHashTag", CALL(removeHashTag(store, r.channel, r.tag)), "uid otp channel_sn=c1 tag_sn=g1 chsm sig", kRemoveHashTagAnswered, kBusyCall},
  {"getChatFxEventList", CALL(getChatFxEventList(store, false)), "sig", kChatFxEventListAnswered, kGuests},
  // Notifications.
  {"getNotificationList", CALL(getNotificationList(store, 50, &r.notification)), "uid otp chsm max_notif_count=50 last_notif_sn=n1 sig", kNotificationListAnswered},
  {"setNotificationStatus", CALL(setNotificationStatus(store, &r.notification, NotificationStatus::kRead)), "uid otp notif_sn=n1 status=1 chsm sig", kSetNotificationStatusAnswered},
  {"setNotificationStatus", CALL(setNotificationStatus(store, nullptr, NotificationStatus::kRemoved)), "uid otp status=2 chsm sig", kSetNotificationStatusAnswered},
  // Posts.
  {"getPostList", CALL(getPostList(store, &r.channel, {.tag_id = "g1"})), "uid otp channel_sn=c1 max_posts=50 with_tag_sn=g1 bookmarked=0 sig", kPostListChanged, kGuests},
  {"getPostList", CALL(getPostList(store, nullptr, {.page = {.last_id = "p1"}})), "uid otp max_posts=50 last_post_sn=p1 bookmarked=0 sig", kPostListChanged, kGuests},
  {"getPostList", CALL(getPostList(store, nullptr, {.filter = "tea"})), "uid otp max_posts=50 bookmarked=0 filter=tea sig", kPostSearchAnswered, kGuests},
  {"sendPost", CALL(sendPost(store, r.channel, r.post)), "uid otp channel_sn=c1 type=0 text=Post image_url= content_url= content_size=0 duration=0 post_sn=p1 locked=1 sharable=0 tag_sn=g1 seq=0 chsm sig", kSendPostAnswered},
  {"likePost", CALL(likePost(store, "p1", -1)), "uid otp post_sn=p1 like_type=-1 chsm sig", kLikePostAnswered},
  {"setPinnedPost", CALL(setPinnedPost(store, r.channel, &r.post)), "uid otp channel_sn=c1 post_sn=p1 chsm sig", kSetPinnedPostAnswered, kBusyCall},
  {"removePost", CALL(removePost(store, "p1")), "uid otp post_sn=p1 chsm sig", kRemovePostAnswered, kBusyCall},
  {"reportPost", CALL(reportPost(store, r.post, 2)), "uid otp post_sn=p1 type=2 chsm sig", kReportPostAnswered, kBusyCall},
  {"bookmarkPost", CALL(bookmarkPost(store, r.post, true)), "uid otp post_sn=p1 is_on=1 chsm sig", kBookmarkPostAnswered, kBusyCall},
  {"getPostLikerList", CALL(getPostLikerList(store, r.post, 50, "")), "uid otp post_sn=p1 first_liker_uid= max_count=50 chsm sig", kPostLikerListAnswered},
  // Topics.
  {"getTopicList", CALL(getTopicList(store, r.channel, nullptr, {.last_id = "t1"})), "uid otp channel_sn=c1 max_count=50 last_topic_sn=t1 sig", kTopicListAnswered},
  {"getTopicList", CALL(getTopicList(store, r.channel, &r.topic, {})), "uid otp channel_sn=c1 max_count=50 root_topic_sn=t1 sig", kTopicListAnswered},
  {"sendTopic", CALL(sendTopic(store, r.channel, r.reply)), "uid otp channel_sn=c1 type=0 text= image_url= content_url= topic_sn=t2 root_sn=t1 chsm sig", kSendTopicAnswered, kBusyCall},
  {"likeTopic", CALL(likeTopic(store, r.topic, 1)), "uid otp topic_sn=t1 channel_sn=c1 like_type=1 chsm sig", kLikeTopicAnswered},
  {"getTopicLikerList", CALL(getTopicLikerList(store, r.topic, 50, "u2")), "uid otp topic_sn=t1 channel_sn=c1 first_liker_uid=u2 max_count=50 chsm sig", kTopicLikerListAnswered},
  {"removeTopic", CALL(removeTopic(store, r.topic)), "uid otp topic_sn=t1 channel_sn=c1 root_sn= chsm sig", kRemoveTopicAnswered, kBusyCall},
  // Votes.
  {"submitVoteEvent", CALL(submitVoteEvent(store, r.vote)), "uid otp channel_sn=c1 event_sn=v1 name=Vote expired_time=2024/3/5 9:5:3 start_time= end_time= multi_vote=0 notif_status=0 option1=Yes option2=No chsm sig", kSubmitVoteEventAnswered, kBusyCall},
  {"vote", CALL(vote(store, r.vote, r.vote.options.Snapshot())), "uid otp channel_sn=c1 event_sn=v1 edition=0 option_sn1=oYes option_sn2=oNo chsm sig", kVoteAnswered, kBusyCall},
  {"getVoteEventList", CALL(getVoteEventList(store, nullptr, "v1", 1)), "uid otp channel_sn= event_sn=v1 max_events=1 chsm sig", kVoteEventListAnswered},
  {"getVoteResultList", CALL(getVoteResultList(store, r.vote, 50, "")), "uid otp event_sn=v1 first_uid= max_count=50 chsm sig", kVoteResultListAnswered},
  // Kept items and media.
  {"getKeepList", CALL(getKeepList(store, 50, "")), "uid otp max_keeps=50 chsm sig", kKeepListAnswered},
  {"addKeep", CALL(addKeep(store, "h1", true, false)), "uid otp type=1 target_sn=h1 add_child=0 chsm sig", kAddKeepAnswered, kBusyCall},
  {"removeKeep", CALL(removeKeep(store, "x1")), "uid otp keep_sn=x1 chsm sig", kRemoveKeepAnswered, kBusyCall},
  {"queryMultiMediaList", CALL(queryMultiMediaList(store, "7", 2, 20)), "uid otp categoryId=7 page=2 pageSize=20 chsm sig", kKeepListAnswered, kGuests},
  // Classes.
  {"getScheduleList", CALL(getScheduleList(store, &r.channel)), "uid otp channel_sn=c1 chsm sig", kScheduleListChanged},
  {"getSchedule", CALL(getSchedule(store, "s1")), "uid otp schedule_sn=s1 chsm sig", kScheduleAnswered},
  {"submitSchedule", CALL(submitSchedule(store, r.schedule)), "uid otp channel_sn=c1 schedule_sn=s1 name=Class text= speaker= theme= start_time=2024/3/5 9:0:0 book_time= price=5 est_hours=2 subscriber_only=0 material_sharable=0 valid_days=0 chsm sig", kSubmitScheduleAnswered, kBusyCall},
  {"setScheduleStatus", CALL(setScheduleStatus(store, r.schedule, ScheduleStatus::kLive)), "uid otp channel_sn=c1 schedule_sn=s1 status=1 chsm sig", kScheduleStatusChanged, kBusyCall},
  {"setLiveStreamStatus", CALL(setLiveStreamStatus(store, r.schedule, true, "url")), "uid otp schedule_sn=s1 status=1 play_url=url chsm sig", kLiveStreamChanged, kBusyCall},
  {"setScheduleAudioRoom", CALL(setScheduleAudioRoom(store, r.schedule, "a1")), "uid otp schedule_sn=s1 audio_room_id=a1 chsm sig", kScheduleAudioRoomChanged, kBusyCall},
  {"getMaterialList", CALL(getMaterialList(store, r.schedule, {.last_id = "m1"})), "uid otp schedule_sn=s1 max_count=50 last_sn=m1 sig", kMaterialListChanged, kGuests},
  {"sendMaterial", CALL(sendMaterial(store, r.schedule, r.material)), "uid otp schedule_sn=s1 type=0 text=Page image_url= content_url= content_size=0 duration=0 seq=3.000000 chsm sig", kSendMaterialAnswered},
  {"removeMaterial", CALL(removeMaterial(store, "m1")), "uid otp material_sn=m1 chsm sig", kRemoveMaterialAnswered, kBusyCall},
  {"getScheduleTicketList", CALL(getScheduleTicketList(store, false)), "uid otp chsm sig", kScheduleTicketListAnswered},
  {"signupSchedule", CALL(signupSchedule(store, r.schedule, "half")), "uid otp schedule_sn=s1 discount_code=half chsm sig", kSignupScheduleAnswered, kBusyCall},
  {"signup3rdPartySchedule", CALL(signup3rdPartySchedule(store, r.schedule, "me", "pw")), "uid otp schedule_sn=s1 account=me passwd=pw chsm sig", kSignup3rdPartyScheduleAnswered, kBusyCall},
  {"useScheduleTicket", CALL(useScheduleTicket(store, r.ticket)), "uid otp ticket_sn=k1 chsm sig", kUseScheduleTicketAnswered},
  {"getSignupUsers", CALL(getSignupUsers(store, r.schedule, "", 0, 50)), "uid otp schedule_sn=s1 filter= start_index=0 max_users=50 chsm sig", kSignupUsersAnswered, kGuests},
  // Subscriptions and purchases.
  {"getSubscribeList", CALL(getSubscribeList(store, false)), "uid otp chsm sig", kSubscribeListAnswered},
  {"addSubscription", CALL(addSubscription(store, r.channel, "", true)), "uid otp channel_sn=c1 use_combo=1 chsm sig", kAddSubscriptionAnswered, kBusyCall},
  {"add3rdPartySubscription", CALL(add3rdPartySubscription(store, r.channel, "me", "pw")), "uid otp channel_sn=c1 account=me passwd=pw chsm sig", kAdd3rdPartySubscriptionAnswered, kBusyCall},
  {"recoverSubscription", CALL(recoverSubscription(store, r.channel)), "uid otp channel_sn=c1 chsm sig", kRecoverSubscriptionAnswered, kBusyCall},
  {"cancelSubscription", CALL(cancelSubscription(store, "b1", "dear")), "uid otp subscriptionId=b1 content=dear model=PC currentVersion=1.5.4 os=6.1 chsm sig", kCancelSubscriptionAnswered, kBusyCall},
  {"getSubscribeSummaryList", CALL(getSubscribeSummaryList(store, "c1", {2, 5}, SummaryGroup::kWeek, Time("2024/3/5 0:0:0"), Time("2024/4/5 0:0:0"))), "uid otp channel_sn=c1 types=36 group_type=2 start_time=2024/3/5 0:0:0 end_time=2024/4/5 0:0:0 chsm sig", kSubscribeSummaryListAnswered, kBusyCall},
  {"addIAPRecord", CALL(addIAPRecord(store, 3, "paid")), "uid otp product_id=3 vender=1 chsm receipt=paid sig", {}, kBusyCall},
  {"getIAPList", CALL(getIAPList(store)), "uid otp chsm sig", kIapListAnswered, kBusyCall | kOtherValue},
  // Items.
  {"getItemList", CALL(getItemList(store, false)), "uid otp chsm sig", kItemListAnswered},
  {"readItems", CALL(readItems(store, ItemType::kStock, "")), "uid otp type=1 item_sn= chsm sig", kReadItemsAnswered},
  {"sellItem", CALL(sellItem(store, r.item, 1, 0)), "uid otp item_sn=i1 quantity=1 ref_price=12.50 chsm sig", kSellItemAnswered, kBusyCall},
  {"buyItem", CALL(buyItem(store, r.item)), "uid otp type=1 sub_type=2330 quantity=2 price=12.500000 ref_name=Share ref_unit= ref_image= chsm sig", kBuyItemAnswered, kBusyCall},
  {"removeItem", CALL(removeItem(store, r.item)), "uid otp item_sn=i1 chsm sig", kRemoveItemAnswered, kBusyCall},
  {"getPoolList", CALL(getPoolList(store, false)), "", kPoolListAnswered},
  {"drawPrize", CALL(drawPrize(store, r.pool)), "uid otp pool_sn=l1 chsm sig", kDrawPrizeAnswered},
  {"redeemCode", CALL(redeemCode(store, "abc", true)), "uid otp code=abc redeem=1 chsm sig", kRedeemCodeAnswered, kBusyCall | kOtherValue},
  {"buyOneTimeUseEmoji", CALL(buyOneTimeUseEmoji(store, 8, false)), "uid otp emoji_id=8 test=0 chsm sig", kBuyOneTimeUseEmojiAnswered, kBusyCall | kGuests},
  {"buyOneTimeUseEmoji", CALL(buyOneTimeUseEmoji(store, 8, true)), "uid otp emoji_id=8 test=1 chsm sig", kBuyOneTimeUseEmojiAnswered, kGuests},
  {"buyNimbraMedia", CALL(buyNimbraMedia(store, 5, "d1")), "uid otp media_id=d1 coins=5 chsm sig", kBuyNimbraMediaAnswered, kBusyCall},
  {"getItemDeliveryList", CALL(getItemDeliveryList(store)), "uid otp chsm sig", kItemDeliveryListAnswered},
  {"setItemDelivery", CALL(setItemDelivery(store, r.delivery)), "uid otp item_id=i1 recipient=Ting phone= city=Taipei district= address= note= chsm sig", kSetItemDeliveryAnswered, kBusyCall},
  // Quizzes.
  {"getQuizTypeList", CALL(getQuizTypeList(store, 3)), "type=3 uid otp sig", kQuizTypeListAnswered, kGuests},
  {"getQuizAnnouncementList", CALL(getQuizAnnouncementList(store)), "uid otp sig", kQuizAnnouncementListAnswered, kGuests},
  {"getQuizActivityList", CALL(getQuizActivityList(store)), "uid otp sig", kQuizActivityListAnswered, kGuests},
  {"getQuizBankList", CALL(getQuizBankList(store, "y1")), "uid otp type_id=y1 sig", kQuizBankListAnswered, kGuests},
  {"getChannelQuizBankList", CALL(getChannelQuizBankList(store, "c1")), "uid otp type_id=c1 sig", kQuizBankListAnswered, kGuests},
  {"getPostQuizBankList", CALL(getPostQuizBankList(store, "c1")), "uid otp type_id=c1 sig", kQuizBankListAnswered, kGuests},
  {"setQuizBankList", CALL(setQuizBankList(store, "Bank", "y1", 4, 2)), "uid otp name=Bank id=y1 seq=4 difficulty=2 sig", kSetQuizBankListAnswered, kBusyCall | kGuests},
  {"updateQuizBankList", CALL(updateQuizBankList(store, "Bank", "b1", 4, 2)), "uid otp name=Bank id=b1 seq=4 difficulty=2 sig", kQuizBankListAnswered, kBusyCall | kGuests},
  {"updatePostQuizBank", CALL(updatePostQuizBank(store, "b1", true)), "uid otp id=b1 post=1 sig", kUpdatePostQuizBankAnswered, kBusyCall | kGuests},
  {"delQuizBankList", CALL(delQuizBankList(store, "b1")), "uid otp id=b1 sig", kDelQuizBankListAnswered, kBusyCall | kGuests},
  {"cloneQuizBank", CALL(cloneQuizBank(store, "b1", "y2")), "uid otp bank_id=b1 target_type_id=y2 sig", kCloneQuizBankAnswered, kBusyCall | kGuests},
  {"getQuizList", CALL(getQuizList(store, "b1")), "uid otp bank_id=b1 sig", kQuizListAnswered, kBusyCall | kGuests},
  {"setQuiz", CALL(setQuiz(store, "b1", "Why?", 2.5f)), "uid otp bank_id=b1 text=Why? seq=2.500000 sig", kQuizListAnswered, kBusyCall | kGuests},
  {"updateQuiz", CALL(updateQuiz(store, "q1", "Why?", 1)), "uid otp id=q1 text=Why? seq=1.000000 sig", kQuizListAnswered, kBusyCall | kGuests},
  {"removeQuiz", CALL(removeQuiz(store, "q1")), "uid otp id=q1 sig", kRemoveQuizAnswered, kBusyCall | kGuests},
  {"submitQuizOption", CALL(submitQuizOption(store, r.quiz)), "uid otp quiz_id=q1 quiz_text=Why? quiz_bankId=b1 answer=2 quiz_seq=2.500000 option1=So option2=Thus url_image=pic url_vedio= description=", kSubmitQuizOptionAnswered, kBusyCall | kGuests},
  {"sendQuizLog", CALL(sendQuizLog(store, "b1", 90, 1, 2, 3)), "uid otp bank_id=b1 score=90 type=1 reward_count=2 reward_type=3 sig", kSendQuizLogAnswered, kBusyCall | kGuests},
  {"submitQuizResponse", CALL(submitQuizResponse(store, "b1", "q1", 2, "no")), "uid otp bank_id=b1 quiz_id=q1 response_ans=2 reason=no sig", kSubmitQuizResponseAnswered, kBusyCall | kGuests},
  {"updateQuizResponse", CALL(updateQuizResponse(store, 1, "b1", "q1")), "uid otp bank_id=b1 quiz_id=q1 read_flag=1 sig", kUpdateQuizResponseAnswered, kBusyCall | kGuests},
  {"getQuizResponse", CALL(getQuizResponse(store, "b1", "q1")), "uid otp bank_id=b1 quiz_id=q1 sig", kQuizResponseAnswered, kGuests},
  {"getQuizLogRanks", CALL(getQuizLogRanks(store, "b1")), "uid otp bank_id=b1 sig", kQuizLogRanksAnswered, kGuests},
  {"getQuizRewardList", CALL(getQuizRewardList(store, "w1")), "uid otp action_id=w1 sig", kQuizRewardListAnswered, kGuests},
  // Study cards.
  {"getStudyCardList", CALL(getStudyCardList(store, "c1")), "uid otp channel_id=c1 sig", kStudyCardListAnswered, kBusyCall | kGuests},
  {"setStudyCardTitle", CALL(setStudyCardTitle(store, "d1", "c1", "Cards")), "uid otp id=d1 channel_id=c1 name=Cards sig", kSetStudyCardTitleAnswered, kBusyCall | kGuests},
  {"getStudyCardContentList", CALL(getStudyCardContentList(store, "d1")), "uid otp card_id=d1 sig", kStudyCardContentListAnswered, kBusyCall | kGuests},
  {"setStudyCardContent", CALL(setStudyCardContent(store, "", "d1", "Page", "Text", 4)), "uid otp id= card_id=d1 title=Page content=Text wallpaperId=4 sig", kSetStudyCardContentAnswered, kBusyCall | kGuests},
  {"updateStudyCardPage", CALL(updateStudyCardPage(store, "e1", "d1", 2)), "uid otp id=e1 card_id=d1 page=2.000000 sig", kStudyCardContentListAnswered, kBusyCall | kGuests},
  {"updateStudyCardListSort", CALL(updateStudyCardListSort(store, "d1", 3)), "uid otp id=d1 sort=3.000000 sig", kStudyCardListAnswered, kBusyCall | kGuests},
  {"evaluateStudyCardList", CALL(evaluateStudyCardList(store, "d1", 4)), "uid otp id=d1 difficulty=4 sig", kEvaluateStudyCardListAnswered, kBusyCall | kGuests},
  {"removeStudyCard", CALL(removeStudyCard(store, "d1")), "uid otp id=d1 sig", kRemoveStudyCardAnswered, kBusyCall | kGuests},
  {"removeStudyCardContent", CALL(removeStudyCardContent(store, "e1")), "uid otp id=e1 sig", kRemoveStudyCardContentAnswered, kBusyCall | kGuests},
};
// clang-format on

std::string Describe(const HTTPRequest& request) {
  // Collects the parameters in the order the request holds them, with single spaces between, for
  // example "uid otp post_sn=p1 chsm sig". A request without parameters gives an empty string,
  // which is what the rows for appBuild and getPoolList expect.
  std::string text;
  for (const auto& [name, value] : request.params()) {
    // For these four the value is left out but the name stays, so a request that loses its sig, or
    // puts chsm in another place, still fails the comparison.
    const bool signs = name == "uid" || name == "otp" || name == "chsm" || name == "sig";
    // A parameter with an empty value keeps its equals sign, which tells it from one that was not
    // sent. Given an empty id, getPostLikerList sends first_liker_uid= while getKeepList sends no
    // such parameter at all. The parentheses around both choices are needed because + binds more
    // tightly than ?:.
    text += (text.empty() ? "" : " ") + name + (signs ? "" : "=" + value);
  }
  return text;
}

// Adds the records and a signed-in member to the store fixture. GoogleTest builds a new object for
// each TEST_F, so no sign-in, request or record carries over from one test to another, though they
// do carry over between the rows within a test.
class CallsTest : public StoreTest {
 protected:
  // Rows without kGuests would be refused otherwise. The test about guests has to undo this first.
  CallsTest() { SignIn(); }
  // The requests still refer to the records, which go first.
  ~CallsTest() override {
    // The body of the destructor runs before the members of this class are destroyed, and those go
    // before the members of the base. Letting the base clean up by itself would therefore leave
    // requests alive after records_ is gone. The store goes first, then the server.
    store_.reset();
    // Assigning a fresh server drops the requests that the old one still held.
    server_ = ScriptedServer();
  }

  // What the call was answered leaves others on their way.
  void FailTheRest() {
    while (!server_.waiting().empty()) server_.Fail(server_.waiting()[0]);
    // The events raised by these failures are thrown away, so that the next round starts with
    // none. The loop above looks at the waiting list anew each time, which also covers a request
    // that was sent in reaction to a failure.
    TakeEvents();
  }

  // Checks that the call's closing event was raised with the given state. It takes the pending
  // events, so it has to run after the answer and before FailTheRest, which would discard them.
  void ExpectEvent(const CallCase& test, int state) {
    // Nothing is checked for a row without an event, and its events stay where they are until
    // FailTheRest clears them.
    if (test.event == UIEventId{}) return;
    const std::vector<UIEvent> events = TakeEvents();
    const auto tells = [&](const UIEvent& event) {
      // The & is applied before the ||, so a row with kOtherValue passes on the id alone. For the
      // others the value must equal the state too: after an answer with state 4,
      // kJoinChannelAnswered with value 1 does not count.
      return event.id == test.event && (test.kind & kOtherValue || event.value == state);
    };
    // One match is enough. Other events may come before or after it, since an answer can also tell
    // the screens about things that changed along with it.
    EXPECT_TRUE(std::ranges::any_of(events, tells)) << "after state " << state;
  }

  // Shared by all rows of a test and passed by non-const reference. Whatever a call or its answer
  // changes in a record is seen by the rows after it, so their expected strings depend on the
  // records staying as constructed.
  Records records_;
};

// Runs each row as a member and looks at the request while it is still unanswered: that it is the
// only one, what it carries, and whether sending it raised an event.
TEST_F(CallsTest, SendWhatTheServerExpects) {
  for (const CallCase& test : kCalls) {
    // Several rows share a name, getChatList among them, so the parameters are added to show which
    // row failed.
    SCOPED_TRACE(test.name + " " + test.sent);
    // Clears what signing in or the row before may have left, because the events are counted
    // below.
    events_.Take();
    // Must stop the test, not just note the failure: a refused call leaves no request for the
    // lines below to look at.
    ASSERT_TRUE(test.call(*store_, records_));
    // Exactly one request may be waiting, so a call that sent a second one alongside would fail
    // here. It also guarantees that Find has something to return before its result is
    // dereferenced.
    ASSERT_THAT(server_.waiting(), ElementsAre(test.name));
    EXPECT_EQ(Describe(*server_.Find(test.name)), test.sent);
    // Counts instead of searching, so a quiet call that raises an event fails as well. The two
    // rows of buyOneTimeUseEmoji differ in this: with test=0 one event is expected, with test=1
    // none.
    EXPECT_EQ(events_.Take().size(), test.kind & kBusyCall ? 1u : 0u);
    // The request was never answered. Left waiting, it would be a second entry in the next row's
    // list.
    FailTheRest();
  }
}

// Makes each call three times, once for each way it can end: a failed request must give state 0,
// an answer that names a state must give that state, and an answer that names none must give 1.
// The screens thus get a closing event in each case, and none is left waiting for one.
TEST_F(CallsTest, TellTheScreensHoweverTheyEnd) {
  for (const CallCase& test : kCalls) {
    SCOPED_TRACE(test.name + " " + test.sent);
    ASSERT_TRUE(test.call(*store_, records_));
    // Fails the call by name, so the event checked next comes from this request and not from
    // others that may be waiting.
    server_.Fail(test.name);
    ExpectEvent(test, 0);
    // Also ends follow-up requests that the outcome set off, so that only the repeated call is
    // waiting by that name in the next round.
    FailTheRest();
    // Whatever was marked as pending is not for ever.
    ASSERT_TRUE(test.call(*store_, records_));
    // The raw string holds "state":4 with its quotes, a bare field without braces. The number is
    // neither 0 nor 1, so a call that reduced the state to success or failure would be caught by
    // the check for 4.
    server_.Answer(test.name, R"("state":4)");
    ExpectEvent(test, 4);
    FailTheRest();
    // The third round shows that a call is accepted again after an answered one, as the second did
    // after a failed one.
    ASSERT_TRUE(test.call(*store_, records_));
    // Answered without naming a state, which counts as success and is told as 1.
    server_.Answer(test.name);
    ExpectEvent(test, 1);
    FailTheRest();
  }
}

// Checks the kGuests bit in both directions: rows with it must be accepted without a session, and
// rows without it must be turned away before anything is sent.
TEST_F(CallsTest, RefuseGuestsWhatIsForMembers) {
  // Ends the session that the fixture's constructor opened.
  store_->ResetSession();
  // Clears any request or event that ending the session caused; a waiting request would make the
  // first member-only row look as if it had been sent.
  FailTheRest();
  for (const CallCase& test : kCalls) {
    SCOPED_TRACE(test.name);
    // The parentheses are needed because != binds more tightly than &. EXPECT is used here so that
    // one wrong row does not hide the rest; nothing below depends on the call having been
    // accepted.
    EXPECT_EQ(test.call(*store_, records_), (test.kind & kGuests) != 0);
    // Looks at the server as well as at the result, so a call that returned false but sent its
    // request anyway is caught. For deleteAccount, with kGuests, the list must not be empty; for
    // blockUser, without it, the list must be.
    EXPECT_EQ(server_.waiting().empty(), (test.kind & kGuests) == 0);
    // An accepted call leaves its request waiting, which would spoil the check for an empty list
    // in the next row.
    FailTheRest();
  }
}

}  // namespace
}  // namespace quorli
