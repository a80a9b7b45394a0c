// Every area of the community's life, from the client's call to what the store shows afterwards.

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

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
#include "app/backend/calls/upload_calls.h"
#include "app/backend/calls/vote_calls.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
#include "app/backend/refusals.h"
#include "kit/base/date_time.h"
#include "kit/base/digest.h"
#include "tests/app/online/client.h"
#include "tests/server/test_client.h"
#include "tests/temporary_folder.h"

namespace quorli {
namespace {

using enum UIEventId;

// One green pixel.
constexpr char kPicture[] =
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAA"
    "AADElEQVR4nGNQaEgAAAHEAQHHmVStAAAAAElFTkSuQmCC";

// A member with a channel of their own. Without a chat server: its news may be late, and then
// replace what a call has answered.
class CommunityCallsTest : public testing::Test {
 protected:
  // gtest's fatal assertions can't be used in a constructor, so a failed step here is recorded and
  // the later steps still run. Tests that need room_ therefore check it themselves.
  CommunityCallsTest() {
    // Register also signs the new member in, and the calls below are made in that member's name.
    EXPECT_TRUE(client_.Register("ting@example.com"));
    Channel draft;
    draft.name = "茶與書";
    EXPECT_TRUE(Do(kSubmitChannelAnswered, [&] { return submitChannel(store_, draft); }));
    // An answer that was on its way would still replace the record.
    EXPECT_TRUE(Do(kChannelListChanged, [&] {
      // Asks for the channels that the member has joined; the loop below reads them from
      // store_.channels.
      return searchChannels(store_, "", /*is_serial=*/false, /*has_joined=*/true);
    }));
    // The list also holds channels that the member only belongs to, as Chats shows by taking a
    // second one from it. So the own channel is told by its creator, not by its place.
    for (const RefPtr<Channel>& channel : store_.channels) {
      if (channel->IsCreatedByUser()) channel_ = channel;
    }
    // An answer that was on its way doesn't know of the new channel.
    for (int i = 0; i < 10 && !room_; ++i) {
      // Each round waits for a whole answer before the lookup. The loop ends as soon as the room
      // is known, and after ten rounds at the latest, so a room that never comes fails the tests
      // instead of hanging them.
      EXPECT_TRUE(
          Do(kChatSessionListAnswered, [&] { return getChatSessionList(store_, nullptr); }));
      room_ = store_.FindChannelChatSession(channel_.get(), SessionType::kChannelRoom);
    }
  }

  // What the call returns decides how the wait ends: a CallHandle is waited for by its own answer,
  // any other result by the next event with this id. Either way only the value 1 counts as
  // success.
  template <class Call>
  bool Do(UIEventId event, const Call& call) {
    return client_.Do(event, call);
  }

  // The order of these members matters. The client is built from the server's port, and since
  // members are destroyed in reverse, the client is gone before its server stops.
  ServerProcess server_;
  Client client_{server_, server_.call_port(), /*chat_server=*/""};
  // Another name for the client's public store, so that tests and calls work on the same records.
  // It is valid only as long as client_.
  GameCenter& store_ = client_.store;
  // Both are found by the constructor. gtest makes a new fixture for each test, so what one test
  // does to them isn't seen by the next.
  RefPtr<Channel> channel_;
  RefPtr<ChatSession> room_;
};

// Two saves start from the same state, and just one may win. After a fresh fetch the member can
// save again.
TEST_F(CommunityCallsTest, WhatOthersHaveSavedMeanwhileIsNotOverwritten) {
  // The draft is copied from the store at the moment of the call, so a save builds on whatever the
  // store knows by then.
  const auto save = [&](const std::string& name) {
    UserData draft = store_.user;
    draft.name = name;
    // The reply comes through the returned handle: the loop below collects it with Then, and the
    // last save gives it to Do.
    return store_.SaveFetched("", /*is_last_try=*/false,
                              [&] { return modifyUserData(store_, draft, ""); });
  };
  // Both know the same. Any answer in between would bring the second one up to date.
  std::vector<int64_t> states;
  for (const char* name : {"小婷", "小亭"}) {
    // Replies are noted in the order in which they arrive, which needn't be the order of the
    // calls.
    save(name).Then([&](const Reply& reply) { states.push_back(reply.state); });
  }
  // Waits for both, since the refusal is as much an answer as the success. Stopping at the first
  // would leave half of the result unchecked.
  EXPECT_TRUE(client_.WaitUntil([&] { return states.size() == 2; }));
  // Either name may reach the server first, so the states can be 1 and then kOutdated, or the
  // other way round. Two successes would mean that one save had overwritten the other.
  EXPECT_THAT(states,
              testing::UnorderedElementsAre(1, static_cast<int64_t>(CommonRefusal::kOutdated)));
  // Brings the store's record up to date, so that the draft of the next save starts from what the
  // server holds now.
  EXPECT_TRUE(Do(kUserDataChanged, [&] { return getUserData(store_, ""); }));
  EXPECT_TRUE(Do(kModifyUserDataAnswered, [&] { return save("亭亭"); }));
}

// Goes through the user's own record, the password, the payee and the blocked users. The draft
// made first is needed again for the payee.
TEST_F(CommunityCallsTest, Account) {
  UserData draft = store_.user;
  draft.name = "小婷";
  draft.city = "臺北市";
  EXPECT_TRUE(Do(kModifyUserDataAnswered, [&] { return modifyUserData(store_, draft, ""); }));
  EXPECT_EQ(store_.user.name, "小婷");
  // Blanks the name on this side only. Without this the check after the fetch would pass on the
  // value that the save had left in the store.
  store_.user.name = "";
  EXPECT_TRUE(Do(kUserDataChanged, [&] { return getUserData(store_, ""); }));
  EXPECT_EQ(store_.user.name, "小婷");
  // Ask instead of Do, because the other member's record comes with the event and is read from
  // there.
  const UIEvent other =
      client_.Ask(kUserDataChanged, [&] { return getUserData(store_, "1000000001"); });
  // Data gives a pointer that may be null, so this has to stop the test before the next line
  // follows it.
  ASSERT_TRUE(other.Data<RefPtr<UserData>>());
  EXPECT_FALSE((*other.Data<RefPtr<UserData>>())->name.empty());

  EXPECT_TRUE(Do(kModifyPasswordAnswered, [&] { return store_.modifyPassword("secret34"); }));
  // Forgets the session, so that signing in again really depends on the new password. Without this
  // the member would simply have stayed signed in.
  store_.ResetSession();
  EXPECT_TRUE(client_.SignIn("ting@example.com", "secret34"));

  Payee payee;
  payee.account_type = PayeeType::kPerson;
  payee.recipient = "小婷";
  payee.tax_id = "A123456789";
  // The user's draft goes along with the payee, with the name and city that were set at the
  // beginning.
  EXPECT_TRUE(Do(kSetPayeeDataAnswered, [&] { return setPayeeData(store_, payee, draft); }));
  EXPECT_TRUE(Do(kPayeeInfoAnswered, [&] { return getPayeeInfo(store_); }));
  // Has to stop the test, since the next line reads through the pointer.
  ASSERT_TRUE(store_.payee);
  EXPECT_EQ(store_.payee->recipient, "小婷");

  EXPECT_TRUE(Do(kBlockUserAnswered, [&] { return blockUser(store_, "1000000001"); }));
  EXPECT_TRUE(Do(kBlockedUserListAnswered, [&] { return getBlockedUserList(store_); }));
  // The member is new and has blocked one user, so the list must hold exactly that one.
  EXPECT_EQ(store_.blocked_users.size(), 1u);
  EXPECT_TRUE(Do(kUnblockUserAnswered, [&] { return unblockUser(store_, "1000000001"); }));
  EXPECT_TRUE(Do(kSendCustomMailAnswered, [&] { return sendCustomMail(store_, "a", "b", "c"); }));
  EXPECT_TRUE(Do(kAppBuildAnswered, [&] { return store_.appBuild(); }));
  // The flag is looked at after appBuild has been answered.
  EXPECT_TRUE(store_.quiz_enabled);
}

// First the life of a channel that belongs to somebody else, from finding it to leaving it, then
// what the owner does with their own.
TEST_F(CommunityCallsTest, Channels) {
  EXPECT_TRUE(
      Do(kChannelListChanged, [&] { return searchChannels(store_, "廚房", false, false); }));
  ASSERT_FALSE(store_.channel_search.empty());
  // This comes from the search results. The reference keeps the record alive, since its id is
  // still read after the member has left.
  const RefPtr<Channel> found = store_.channel_search.At(0);
  const UIEvent joined =
      client_.Ask(kJoinChannelAnswered, [&] { return joinChannel(store_, found->id, "", ""); });
  EXPECT_EQ(joined.value, 1);
  // The lookup goes to the member's own list and not to the search results, which proves that
  // joining has put the channel there.
  const RefPtr<Channel> known = store_.channels.FindById(found->id);
  ASSERT_TRUE(known);
  // The answer to joining needn't bring the room with it, so frames are run until the store can
  // find one for this channel.
  EXPECT_TRUE(client_.WaitUntil([&] {
    return store_.FindChannelChatSession(known.get(), SessionType::kChannelRoom).IsSet();
  }));
  // The pin is kept as a time: pinning sets pin_time, and unpinning makes it unset again. Both
  // directions are checked on the same record.
  EXPECT_TRUE(Do(kPinChannelAnswered, [&] { return pinChannel(store_, *known, true); }));
  EXPECT_TRUE(IsTimeSet(known->pin_time));
  EXPECT_TRUE(Do(kPinChannelAnswered, [&] { return pinChannel(store_, *known, false); }));
  EXPECT_FALSE(IsTimeSet(known->pin_time));
  EXPECT_TRUE(Do(kSetChannelNotifStatusAnswered,
                 [&] { return setChannelNotifStatus(store_, *known, false); }));
  EXPECT_TRUE(Do(kSetChannelPersonalInfoAnswered,
                 [&] { return setChannelPersonalInfo(store_, channel_->id, "婷婷", ""); }));
  // The RefPtr keeps the record valid during the call, though the store drops it from its list.
  EXPECT_TRUE(Do(kLeaveChannelAnswered, [&] { return leaveChannel(store_, *known); }));
  EXPECT_FALSE(store_.channels.FindById(found->id));

  EXPECT_TRUE(Do(kChannelRankListAnswered, [&] { return getChannelRankList(store_, false); }));
  EXPECT_FALSE(store_.channel_ranks.empty());
  EXPECT_TRUE(Do(kExAppInfoAnswered, [&] { return getExAppInfo(store_); }));
  EXPECT_TRUE(Do(kExSubscriptionProductsAnswered,
                 [&] { return getExSubscriptionProducts(store_, *channel_); }));

  // The number of new serials is checked twice, first as the total on the channel and then by the
  // length of the fetched list: 3 and 3.
  EXPECT_TRUE(Do(kGenerateJoinSerialsAnswered,
                 [&] { return generateJoinSerials(store_, channel_->id, 3); }));
  EXPECT_EQ(channel_->serials_total, 3);
  EXPECT_TRUE(
      Do(kJoinSerialListAnswered, [&] { return getJoinSerialList(store_, channel_->id, 50, ""); }));
  EXPECT_EQ(store_.join_serials.size(), 3u);
  // An empty name narrows nothing down. The channel was made by this test's member and nobody has
  // joined, so one user is found.
  EXPECT_TRUE(Do(kSearchUsersAnswered,
                 [&] { return searchUsers(store_, *channel_, UserSearch::kByName, "", 0, 50); }));
  EXPECT_EQ(store_.users.size(), 1u);

  HashTag tag;
  tag.text = "綠茶";
  EXPECT_TRUE(Do(kSubmitHashTagAnswered, [&] { return submitHashTag(store_, *channel_, tag); }));
  EXPECT_TRUE(Do(kHashTagListAnswered, [&] { return getHashTagList(store_, ""); }));
  ASSERT_EQ(channel_->hashtag_list.size(), 1u);
  // Holds on to the tag after its removal, so that the very same record can be put back further
  // down.
  const RefPtr<HashTag> removed = channel_->hashtag_list.At(0);
  // The tag is passed from the list, so the list must still hold it at this point.
  EXPECT_TRUE(Do(kRemoveHashTagAnswered,
                 [&] { return removeHashTag(store_, *channel_, *channel_->hashtag_list.At(0)); }));
  EXPECT_TRUE(channel_->hashtag_list.empty());
  // As on a computer that hasn't heard of it.
  channel_->hashtag_list.Add(removed);
  // The tag is now in the local list but no longer on the server. Fetching the channels has to
  // replace the local list, not add to it, or the tag would stay.
  EXPECT_TRUE(Do(kChannelListChanged, [&] { return searchChannels(store_, "", false, true); }));
  EXPECT_TRUE(channel_->hashtag_list.empty());
}

// One message goes through everything that can be done with it, up to its removal, then the room's
// own settings are changed, and last a second room is opened.
TEST_F(CommunityCallsTest, Chats) {
  ASSERT_TRUE(room_);
  Chat draft;
  // The two characters in the middle are control characters that nobody sees. The hexadecimal
  // escape ends at the next backslash; a letter from a to f or a digit there would become part of
  // it.
  draft.text = "大家\x01\u0085好";  // as some programs copy it
  const UIEvent sent = client_.Ask(kSendChatAnswered, [&] {
    // The cast to bool makes Ask wait for the next kSendChatAnswered event, and that event carries
    // the id read below.
    return bool(sendChat(store_, channel_.get(), room_.get(), draft));
  });
  ASSERT_EQ(sent.value, 1);
  // The id is read only after the value was found to be 1, since it is dereferenced without a
  // check of its own.
  const std::string id = *sent.Data<std::string>();
  // Finding the record under the id from the event shows that the message is in the room's list
  // and known by that id.
  const RefPtr<Chat> chat = room_->chat_list.FindById(id);
  ASSERT_TRUE(chat);
  EXPECT_EQ(chat->sender->uid, store_.GetUid());
  // Both control characters are gone and the visible ones are untouched: 大家, two hidden characters
  // and 好 have become 大家好.
  EXPECT_EQ(chat->text, "大家好");

  // Fetches a message that the room has already. The list must still have one entry, so known
  // messages are merged by the fetch and not added again.
  EXPECT_TRUE(Do(kChatListChanged, [&] { return getChatList(store_, *room_, {}); }));
  EXPECT_EQ(room_->chat_list.size(), 1u);
  EXPECT_TRUE(
      Do(kChatListChanged, [&] { return getChatList(store_, *room_, {.page = {.last_id = id}}); }));
  // A filtered fetch has an event of its own, and its results go to store_.chat_search instead of
  // the room's list.
  EXPECT_TRUE(
      Do(kChatSearchAnswered, [&] { return getChatList(store_, *room_, {.filter = "大家"}); }));
  EXPECT_EQ(store_.chat_search.size(), 1u);
  // The message was sent moments ago, so asking for the present time has to lead to it.
  const UIEvent dated = client_.Ask(kChatByDateAnswered,
                                    [&] { return getChatByDate(store_, *room_, LocalTimeNow()); });
  ASSERT_TRUE(dated.Data<RefPtr<Chat>>());
  EXPECT_EQ((*dated.Data<RefPtr<Chat>>())->id, id);

  EXPECT_TRUE(Do(kShareChatAnswered, [&] { return shareChat(store_, *channel_, *chat, true); }));
  // The option sends the results to room_->shared_chats and raises another event than the plain
  // fetch does.
  EXPECT_TRUE(Do(kSharedChatListChanged,
                 [&] { return getChatList(store_, *room_, {.options = kSharedChats}); }));
  EXPECT_EQ(room_->shared_chats.size(), 1u);
  EXPECT_TRUE(
      Do(kSetPinnedChatAnswered, [&] { return setPinnedChat(store_, *room_, chat.get()); }));
  EXPECT_EQ(room_->pinned_chat_id, id);
  EXPECT_TRUE(Do(kAddKeepAnswered, [&] { return addKeep(store_, id, true, false); }));
  EXPECT_TRUE(Do(kKeepListAnswered, [&] { return getKeepList(store_, 50, ""); }));
  ASSERT_EQ(store_.keeps.size(), 1u);
  // A keep is removed by its own id, not by that of the message it was made from.
  EXPECT_TRUE(Do(kRemoveKeepAnswered, [&] { return removeKeep(store_, store_.keeps.At(0)->id); }));
  // Removal doesn't take the record away from whoever holds it: `chat` stays valid and says that
  // it is hidden.
  EXPECT_TRUE(Do(kRemoveChatAnswered, [&] { return removeChat(store_, *channel_, *chat); }));
  EXPECT_TRUE(chat->IsHidden());

  EXPECT_TRUE(Do(kSetChatSessionPinnedAnswered,
                 [&] { return setChatSessionPinned(store_, *room_, true); }));
  EXPECT_TRUE(Do(kSetChatSessionHiddenAnswered,
                 [&] { return setChatSessionHidden(store_, *room_, true); }));
  // The value of this event isn't compared with 1 as in the two calls before. The flag checked
  // below tells whether it worked.
  client_.Ask(kChatSessionMuteChanged, [&] { return setChatSessionMuted(store_, *room_, true); });
  EXPECT_TRUE(room_->is_pinned && room_->is_hidden && room_->is_muted);
  // The member belongs to at least one more channel. Either of the first two may be their own: if
  // it is at 0 the test takes 1, and otherwise 0.
  const RefPtr<Channel> other =
      store_.channels.At(0) == channel_ ? store_.channels.At(1) : store_.channels.At(0);
  EXPECT_TRUE(Do(kJoinChatAnswered, [&] {
    // The owner's room needs somebody else's channel, and the creator of that channel is the one
    // to talk to.
    return joinChat(store_, *other, SessionType::kOwnerRoom, other->creator);
  }));
}

// Posts and topics are built alike, from a root and its replies, but are listed differently: a
// reply counts among the channel's posts, while a topic keeps its replies to itself.
TEST_F(CommunityCallsTest, PostsAndTopics) {
  Post draft;
  draft.text = "第一篇";
  draft.sharable = true;
  EXPECT_TRUE(Do(kSendPostAnswered, [&] { return sendPost(store_, *channel_, draft); }));
  ASSERT_EQ(channel_->post_list.size(), 1u);
  const RefPtr<Post> post = channel_->post_list.At(0);
  // The same draft is used again. With root_id set it becomes a reply to the first post, and the
  // text stays as it was.
  draft.root_id = post->id;
  EXPECT_TRUE(Do(kSendPostAnswered, [&] { return sendPost(store_, *channel_, draft); }));
  EXPECT_TRUE(Do(kPostListChanged, [&] { return getPostList(store_, channel_.get(), {}); }));
  // The root and its reply are both in this list, hence 2.
  EXPECT_EQ(channel_->post_list.size(), 2u);
  // No channel is given here, and with a filter the answer comes as kPostSearchAnswered instead of
  // kPostListChanged.
  EXPECT_TRUE(
      Do(kPostSearchAnswered, [&] { return getPostList(store_, nullptr, {.filter = "第一"}); }));
  // The 2 isn't added to the likes: one member has liked the post, and like_count is 1.
  EXPECT_TRUE(Do(kLikePostAnswered, [&] { return likePost(store_, post->id, 2); }));
  EXPECT_TRUE(post->liked);
  EXPECT_EQ(post->like_count, 1);
  EXPECT_TRUE(Do(kPostLikerListAnswered, [&] { return getPostLikerList(store_, *post, 50, ""); }));
  EXPECT_EQ(store_.post_likers.size(), 1u);
  EXPECT_TRUE(Do(kBookmarkPostAnswered, [&] { return bookmarkPost(store_, *post, true); }));
  EXPECT_TRUE(post->bookmarked);
  EXPECT_TRUE(
      Do(kSetPinnedPostAnswered, [&] { return setPinnedPost(store_, *channel_, post.get()); }));
  // The post is removed although it is pinned, liked and has a reply. It is looked up by id,
  // because the reply may still be in the list.
  EXPECT_TRUE(Do(kRemovePostAnswered, [&] { return removePost(store_, post->id); }));
  EXPECT_FALSE(channel_->post_list.FindById(post->id));

  Topic topic_draft;
  topic_draft.text = "泡茶的水溫";
  EXPECT_TRUE(Do(kSendTopicAnswered, [&] { return sendTopic(store_, *channel_, topic_draft); }));
  ASSERT_EQ(channel_->topics.size(), 1u);
  // Held for the whole test, since the replies are fetched into this record.
  const RefPtr<Topic> topic = channel_->topics.At(0);
  topic_draft.root_id = topic->id;
  EXPECT_TRUE(Do(kSendTopicAnswered, [&] { return sendTopic(store_, *channel_, topic_draft); }));
  EXPECT_TRUE(Do(kTopicListAnswered, [&] { return getTopicList(store_, *channel_, nullptr, {}); }));
  // With a topic the call fetches its replies into topic->replies; with nullptr, as just before,
  // it asks for the channel's topics.
  EXPECT_TRUE(
      Do(kTopicListAnswered, [&] { return getTopicList(store_, *channel_, topic.get(), {}); }));
  ASSERT_EQ(topic->replies.size(), 1u);
  EXPECT_EQ(topic->replies.At(0)->sender->uid, store_.GetUid());
  // The like goes to the reply, so the flag has to appear there. The list of likers asked for
  // afterwards is that of the topic itself.
  EXPECT_TRUE(Do(kLikeTopicAnswered, [&] { return likeTopic(store_, *topic->replies.At(0), 1); }));
  EXPECT_TRUE(topic->replies.At(0)->liked);
  EXPECT_TRUE(
      Do(kTopicLikerListAnswered, [&] { return getTopicLikerList(store_, *topic, 50, ""); }));
  EXPECT_TRUE(Do(kRemoveTopicAnswered, [&] { return removeTopic(store_, *topic); }));
  // The topic was the only entry, because its reply was never in this list. Removing it therefore
  // leaves nothing.
  EXPECT_TRUE(channel_->topics.empty());
}

TEST_F(CommunityCallsTest, Votes) {
  VoteEvent draft;
  draft.channel_id = channel_->id;
  draft.name = "喝什麼？";
  // The deadline lies an hour ahead, so the vote is still open when the member votes below.
  draft.expired_time = AddSeconds(LocalTimeNow(), 3600);
  for (const char* text : {"綠茶", "紅茶"}) {
    // Each option needs a record of its own, since the list keeps references. One record used
    // twice would show the last text in both places.
    const auto option = MakeRef<VoteOption>();
    option->text = text;
    draft.options.Add(option);
  }
  EXPECT_TRUE(Do(kSubmitVoteEventAnswered, [&] { return submitVoteEvent(store_, draft); }));
  ASSERT_EQ(store_.votes.size(), 1u);
  const RefPtr<VoteEvent> vote = store_.votes.At(0);
  EXPECT_TRUE(IsTimeSet(vote->expired_time));
  // A copy of the stored record, id included, so that submitting it changes this vote instead of
  // making another.
  VoteEvent open = *vote;
  open.expired_time = {};
  EXPECT_TRUE(Do(kSubmitVoteEventAnswered, [&] { return submitVoteEvent(store_, open); }));
  // Reads the record that was fetched before the change and not the copy, so the store has to have
  // updated it in place.
  EXPECT_FALSE(IsTimeSet(vote->expired_time)) << "the deadline was taken away";
  // The local variable `vote` hides the function of that name, so the call has to be qualified.
  EXPECT_TRUE(
      Do(kVoteAnswered, [&] { return quorli::vote(store_, *vote, {vote->options.At(1)}); }));
  // Fetches the vote again by its id, so that the numbers checked below are the ones the server
  // has counted.
  EXPECT_TRUE(
      Do(kVoteEventListAnswered, [&] { return getVoteEventList(store_, nullptr, vote->id, 1); }));
  EXPECT_EQ(vote->options.At(1)->votes, 1);
  EXPECT_TRUE(vote->options.At(1)->user_voted);
  EXPECT_TRUE(
      Do(kVoteResultListAnswered, [&] { return getVoteResultList(store_, *vote, 50, ""); }));
  EXPECT_EQ(store_.vote_results.size(), 1u);
}

// A class is planned, signed up for, taken live and given a material. Later steps read what
// earlier ones have put into the same schedule record.
TEST_F(CommunityCallsTest, Classes) {
  Schedule draft;
  draft.channel_id = channel_->id;
  draft.name = "泡茶入門";
  draft.start_time = AddSeconds(LocalTimeNow(), 3600);
  draft.est_hours = 1;
  EXPECT_TRUE(Do(kSubmitScheduleAnswered, [&] { return submitSchedule(store_, draft); }));
  EXPECT_TRUE(Do(kScheduleListChanged, [&] { return getScheduleList(store_, channel_.get()); }));
  // The list may hold classes of other channels, so the new one is found by its channel. A default
  // Schedule has no place of its own to go by.
  const auto found = std::ranges::find(store_.schedules, channel_, &Schedule::channel);
  ASSERT_NE(found, store_.schedules.end());
  const RefPtr<Schedule> schedule = *found;
  EXPECT_TRUE(Do(kSignupScheduleAnswered, [&] { return signupSchedule(store_, *schedule, ""); }));
  EXPECT_TRUE(
      Do(kSignupUsersAnswered, [&] { return getSignupUsers(store_, *schedule, "", 0, 50); }));
  // The member has signed up for their own class and is the only one. The list is store_.users,
  // which searchUsers fills too.
  EXPECT_EQ(store_.users.size(), 1u);
  EXPECT_TRUE(Do(kScheduleStatusChanged,
                 [&] { return setScheduleStatus(store_, *schedule, ScheduleStatus::kLive); }));
  EXPECT_TRUE(schedule->IsLive());
  // Once the class is live there has to be a chat session for it, found by the id of the schedule.
  ASSERT_TRUE(store_.FindScheduleChatSession(schedule->id));
  EXPECT_TRUE(
      Do(kLiveStreamChanged, [&] { return setLiveStreamStatus(store_, *schedule, true, ""); }));
  // The stream is given as an HLS playlist, whose name ends in .m3u8. Only the ending is checked,
  // as the rest depends on the server.
  EXPECT_THAT(schedule->video_url, testing::EndsWith(".m3u8"));
  EXPECT_NE(schedule->upload_key, "");
  EXPECT_TRUE(Do(kScheduleAnswered, [&] { return getSchedule(store_, schedule->id); }));
  EXPECT_TRUE(schedule->room);

  Material material;
  material.text = "講義";
  EXPECT_TRUE(Do(kSendMaterialAnswered, [&] { return sendMaterial(store_, *schedule, material); }));
  // The number on the schedule has to rise with the answer to sending, before any list is fetched.
  // After the removal it has to fall back to 0 in the same way.
  EXPECT_EQ(schedule->material_count, 1);
  EXPECT_TRUE(Do(kMaterialListChanged, [&] { return getMaterialList(store_, *schedule, {}); }));
  ASSERT_EQ(schedule->materials.size(), 1u);
  EXPECT_TRUE(Do(kRemoveMaterialAnswered,
                 [&] { return removeMaterial(store_, schedule->materials.At(0)->id); }));
  EXPECT_EQ(schedule->material_count, 0);
}

// The order follows what depends on what: a bank, its question, the options, a result and a
// response, and then the bank is deleted. Study cards go the same way, from a set to its pages.
TEST_F(CommunityCallsTest, Quizzes) {
  EXPECT_TRUE(Do(kQuizTypeListAnswered, [&] { return getQuizTypeList(store_, 0); }));
  EXPECT_FALSE(store_.quiz_types.empty());
  EXPECT_TRUE(Do(kQuizAnnouncementListAnswered, [&] { return getQuizAnnouncementList(store_); }));
  EXPECT_TRUE(Do(kQuizActivityListAnswered, [&] { return getQuizActivityList(store_); }));
  EXPECT_TRUE(Do(kSetQuizBankListAnswered,
                 [&] { return setQuizBankList(store_, "茶葉小考", channel_->id, 1, 2); }));
  EXPECT_TRUE(
      Do(kQuizBankListAnswered, [&] { return getChannelQuizBankList(store_, channel_->id); }));
  ASSERT_EQ(store_.quiz_banks.size(), 1u);
  // A copy of the id, which stays good while the lists are fetched again and when the bank has
  // been deleted.
  const std::string bank = store_.quiz_banks.At(0)->id;
  EXPECT_TRUE(Do(kQuizListAnswered, [&] { return setQuiz(store_, bank, "哪個是綠茶？", 1); }));
  ASSERT_FALSE(store_.quiz_lists.empty());
  ASSERT_FALSE(store_.quiz_lists.At(0)->questions.empty());
  const RefPtr<Quiz> quiz = store_.quiz_lists.At(0)->questions.At(0);
  for (const char* text : {"龍井", "普洱"}) {
    const auto option = MakeRef<QuizOption>();
    option->text = text;
    // The options are put into the stored question itself, which is then submitted as a whole.
    quiz->options.Add(option);
  }
  // 龍井 is the green tea and comes first, so answers are counted from one. The response further
  // down names 普洱 with 2 accordingly.
  quiz->answer = 1;
  EXPECT_TRUE(Do(kSubmitQuizOptionAnswered, [&] { return submitQuizOption(store_, *quiz); }));
  EXPECT_TRUE(Do(kQuizListAnswered, [&] { return getQuizList(store_, bank); }));
  // The question is read through the list again and not through `quiz`, since the fetch may have
  // brought new records.
  EXPECT_EQ(store_.quiz_lists.At(0)->questions.At(0)->options.size(), 2u);
  EXPECT_TRUE(
      Do(kUpdatePostQuizBankAnswered, [&] { return updatePostQuizBank(store_, bank, true); }));
  EXPECT_TRUE(Do(kSendQuizLogAnswered, [&] { return sendQuizLog(store_, bank, 100, 0, 0, 0); }));
  EXPECT_TRUE(Do(kQuizLogRanksAnswered, [&] { return getQuizLogRanks(store_, bank); }));
  EXPECT_EQ(store_.quiz_ranks.size(), 1u);
  EXPECT_TRUE(Do(kSubmitQuizResponseAnswered,
                 [&] { return submitQuizResponse(store_, bank, quiz->id, 2, "普洱也綠"); }));
  EXPECT_TRUE(Do(kQuizResponseAnswered, [&] { return getQuizResponse(store_, bank, quiz->id); }));
  EXPECT_EQ(store_.quiz_responses.size(), 1u);
  EXPECT_TRUE(Do(kDelQuizBankListAnswered, [&] { return delQuizBankList(store_, bank); }));
  EXPECT_TRUE(store_.quiz_banks.empty());

  // The empty id asks for a new set. The ids of the set and the channel are both strings, so the
  // compiler wouldn't notice if they were exchanged.
  EXPECT_TRUE(Do(kSetStudyCardTitleAnswered,
                 [&] { return setStudyCardTitle(store_, "", channel_->id, "六大茶類"); }));
  EXPECT_TRUE(Do(kStudyCardListAnswered, [&] { return getStudyCardList(store_, channel_->id); }));
  ASSERT_EQ(store_.study_cards.size(), 1u);
  const std::string set = store_.study_cards.At(0)->id;
  EXPECT_TRUE(Do(kSetStudyCardContentAnswered,
                 [&] { return setStudyCardContent(store_, "", set, "綠茶", "不發酵", 0); }));
  EXPECT_TRUE(
      Do(kStudyCardContentListAnswered, [&] { return getStudyCardContentList(store_, set); }));
  ASSERT_EQ(store_.study_card_pages.size(), 1u);
  EXPECT_TRUE(
      Do(kEvaluateStudyCardListAnswered, [&] { return evaluateStudyCardList(store_, set, 4); }));
  // The evaluation has to show in the stored set without another fetch.
  EXPECT_EQ(store_.study_cards.At(0)->difficulty, 4);
  EXPECT_TRUE(Do(kRemoveStudyCardAnswered, [&] { return removeStudyCard(store_, set); }));
  EXPECT_TRUE(store_.study_cards.empty());
}

TEST_F(CommunityCallsTest, ThingsToOwn) {
  EXPECT_TRUE(Do(kItemListAnswered, [&] { return getItemList(store_, false); }));
  EXPECT_TRUE(Do(kPoolListAnswered, [&] { return getPoolList(store_, false); }));
  ASSERT_FALSE(store_.pools.empty());
  // Noted before the draw, which takes one rod. The assertion after it makes sure that there is
  // one to take.
  const int32_t rods = store_.user.rods;
  ASSERT_GT(rods, 0);
  const UIEvent caught =
      client_.Ask(kDrawPrizeAnswered, [&] { return drawPrize(store_, *store_.pools.At(0)); });
  EXPECT_EQ(caught.value, 1);
  EXPECT_EQ(store_.user.rods, rods - 1);

  Item share;
  share.type = ItemType::kStock;
  share.sub_type = "1006";
  share.name = "松風紙業";
  share.value = 999;  // the most that it may cost
  const int32_t coins = store_.user.coins;
  EXPECT_TRUE(Do(kBuyItemAnswered, [&] { return buyItem(store_, share); }));
  // Only the direction is checked. The value in the draft is a limit and not the price, so the
  // exact sum isn't known here.
  EXPECT_LT(store_.user.coins, coins);
  // Looks through the store's items anew each time, because buying, reading and selling may change
  // the list. Null when there is no such share, which is what the test expects in the end.
  const auto find_share = [&] {
    RefPtr<Item> found;
    for (const RefPtr<Item>& item : store_.items) {
      if (item->sub_type == share.sub_type) found = item;
    }
    return found;
  };
  ASSERT_TRUE(find_share());
  EXPECT_TRUE(Do(kReadItemsAnswered, [&] { return readItems(store_, ItemType::kStock, ""); }));
  EXPECT_TRUE(find_share()->is_read);
  EXPECT_TRUE(Do(kSellItemAnswered, [&] { return sellItem(store_, *find_share(), 1, 0.01f); }));
  // The only share was sold, so the item itself has to go instead of staying with nothing left.
  EXPECT_FALSE(find_share());

  EXPECT_TRUE(Do(kItemDeliveryListAnswered, [&] { return getItemDeliveryList(store_); }));
  EXPECT_TRUE(Do(kSubscribeListAnswered, [&] { return getSubscribeList(store_, false); }));
  // The last argument makes this a trial, and the test looks at the price that it brings.
  EXPECT_TRUE(Do(kBuyOneTimeUseEmojiAnswered, [&] { return buyOneTimeUseEmoji(store_, 1, true); }));
  EXPECT_GT(store_.one_time_emoji_price, 0);
  // This call reports its result with the event of the keep list.
  EXPECT_TRUE(Do(kKeepListAnswered, [&] { return queryMultiMediaList(store_, "", 1, 20); }));
  client_.Ask(kIapListAnswered, [&] { return getIAPList(store_); });
  EXPECT_FALSE(store_.iap_products.empty());
  EXPECT_TRUE(Do(kSubscribeSummaryListAnswered, [&] {
    // Taken once, so that both ends of the period come from the same moment: 86400 seconds, one
    // day, lie between them.
    const std::tm now = LocalTimeNow();
    return getSubscribeSummaryList(store_, channel_->id, {0, 1, 2, 3}, SummaryGroup::kDay,
                                   AddSeconds(now, -86400), now);
  }));
  // Nobody but its creator is in this channel.
  EXPECT_EQ(store_.summary->cur_members, 1);
  EXPECT_TRUE(
      Do(kNotificationListAnswered, [&] { return getNotificationList(store_, 50, nullptr); }));
  EXPECT_TRUE(Do(kSetNotificationStatusAnswered, [&] {
    return setNotificationStatus(store_, nullptr, NotificationStatus::kRead);
  }));
}

TEST_F(CommunityCallsTest, Uploads) {
  const TemporaryFolder folder;
  const std::string picture = folder / "me.png";
  const std::string film = folder / "film.mp4";
  // The stream is a temporary, so it is flushed and closed at the end of the statement, before the
  // upload reads the file.
  std::ofstream(picture) << Base64Decode(kPicture);
  // Three million bytes of one letter. Nothing here plays the film; only its size is compared.
  std::ofstream(film) << std::string(3'000'000, 'x');

  RefPtr<UploadState> upload;
  const auto send = [&](const std::string& first, const std::string& second) {
    // uploadFiles returns its state and not a CallHandle, so Do waits for the next
    // kUploadFinished. The assignment keeps the state for the checks, and a null one counts as a
    // call that wasn't made.
    return Do(kUploadFinished, [&] { return upload = uploadFiles(store_, first, second, false); });
  };
  EXPECT_TRUE(send(picture, ""));
  EXPECT_FALSE(upload->failed);
  // The file is fetched back from the address in the answer, and its size is compared with the
  // local one.
  EXPECT_EQ(Fetch(server_, upload->image_url).size(), std::filesystem::file_size(picture));
  EXPECT_TRUE(send(picture, film));
  EXPECT_EQ(upload->progress, 100);
  EXPECT_EQ(Fetch(server_, upload->content_url).size(), 3'000'000u);
  // A file that isn't there is refused at once with null, so there is no event to wait for.
  EXPECT_FALSE(uploadFiles(store_, folder / "missing.png", "", false));

  // The last argument is the path of a new photo, left empty by the other tests when the photo
  // isn't to change.
  EXPECT_TRUE(
      Do(kModifyUserDataAnswered, [&] { return modifyUserData(store_, store_.user, picture); }));
  EXPECT_FALSE(store_.user.photo.empty());
}

}  // namespace
}  // namespace quorli
