// Every area of the community's life, from the client's call to what the store shows afterwards.

#include <filesystem>
#include <fstream>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"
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

// A member with a channel of their own.
class CommunityCallsTest : public testing::Test {
 protected:
  CommunityCallsTest() {
    EXPECT_TRUE(client_.Register("ting@example.com"));
    Channel draft;
    draft.name = "茶與書";
    EXPECT_TRUE(Do(kSubmitChannelAnswered, [&] { return store_.submitChannel(draft); }));
    // An answer that was on its way would still replace the record.
    EXPECT_TRUE(Do(kChannelListChanged, [&] {
      return store_.searchChannels("", /*is_serial=*/false, /*has_joined=*/true);
    }));
    for (const RefPtr<Channel>& channel : store_.channels) {
      if (channel->IsCreatedByUser()) channel_ = channel;
    }
    // An answer that was on its way doesn't know of the new channel.
    for (int i = 0; i < 10 && !room_; ++i) {
      EXPECT_TRUE(Do(kChatSessionListAnswered, [&] { return store_.getChatSessionList(nullptr); }));
      room_ = store_.FindChannelChatSession(channel_.get(), SessionType::kChannelRoom);
    }
  }

  template <class Call>
  bool Do(UIEventId event, const Call& call) {
    return client_.Do(event, call);
  }

  ServerProcess server_;
  Client client_{server_};
  GameCenter& store_ = client_.store;
  RefPtr<Channel> channel_;
  RefPtr<ChatSession> room_;
};

TEST_F(CommunityCallsTest, Account) {
  UserData draft = store_.user;
  draft.name = "小婷";
  draft.city = "臺北市";
  EXPECT_TRUE(Do(kModifyUserDataAnswered, [&] { return store_.modifyUserData(draft, ""); }));
  EXPECT_EQ(store_.user.name, "小婷");
  store_.user.name = "";
  EXPECT_TRUE(Do(kUserDataChanged, [&] { return store_.getUserData(""); }));
  EXPECT_EQ(store_.user.name, "小婷");
  const UIEvent other =
      client_.Ask(kUserDataChanged, [&] { return store_.getUserData("1000000001"); });
  ASSERT_TRUE(other.Data<RefPtr<UserData>>());
  EXPECT_FALSE((*other.Data<RefPtr<UserData>>())->name.empty());

  EXPECT_TRUE(Do(kModifyPasswordAnswered, [&] { return store_.modifyPassword("secret34"); }));
  store_.ResetSession();
  EXPECT_TRUE(client_.SignIn("ting@example.com", "secret34"));

  Payee payee;
  payee.account_type = PayeeType::kPerson;
  payee.recipient = "小婷";
  payee.tax_id = "A123456789";
  EXPECT_TRUE(Do(kSetPayeeDataAnswered, [&] { return store_.setPayeeData(payee, draft); }));
  EXPECT_TRUE(Do(kPayeeInfoAnswered, [&] { return store_.getPayeeInfo(); }));
  ASSERT_TRUE(store_.payee);
  EXPECT_EQ(store_.payee->recipient, "小婷");

  EXPECT_TRUE(Do(kBlockUserAnswered, [&] { return store_.blockUser("1000000001"); }));
  EXPECT_TRUE(Do(kBlockedUserListAnswered, [&] { return store_.getBlockedUserList(); }));
  EXPECT_EQ(store_.blocked_users.size(), 1u);
  EXPECT_TRUE(Do(kUnblockUserAnswered, [&] { return store_.unblockUser("1000000001"); }));
  EXPECT_TRUE(Do(kSendCustomMailAnswered, [&] { return store_.sendCustomMail("a", "b", "c"); }));
  EXPECT_TRUE(Do(kAppBuildAnswered, [&] { return store_.appBuild(); }));
  EXPECT_TRUE(store_.quiz_enabled);
}

TEST_F(CommunityCallsTest, Channels) {
  EXPECT_TRUE(Do(kChannelListChanged, [&] { return store_.searchChannels("廚房", false, false); }));
  ASSERT_FALSE(store_.channel_search.empty());
  const RefPtr<Channel> found = store_.channel_search.At(0);
  const UIEvent joined =
      client_.Ask(kJoinChannelAnswered, [&] { return store_.joinChannel(found->id, "", ""); });
  EXPECT_EQ(joined.value, 1);
  const RefPtr<Channel> known = store_.channels.FindById(found->id);
  ASSERT_TRUE(known);
  EXPECT_TRUE(client_.WaitUntil([&] {
    return store_.FindChannelChatSession(known.get(), SessionType::kChannelRoom).IsSet();
  }));
  EXPECT_TRUE(Do(kPinChannelAnswered, [&] { return store_.pinChannel(*known, true); }));
  EXPECT_TRUE(IsTimeSet(known->pin_time));
  EXPECT_TRUE(Do(kSetChannelNotifStatusAnswered,
                 [&] { return store_.setChannelNotifStatus(*known, false); }));
  EXPECT_TRUE(Do(kSetChannelPersonalInfoAnswered,
                 [&] { return store_.setChannelPersonalInfo(channel_->id, "婷婷", ""); }));
  EXPECT_TRUE(Do(kLeaveChannelAnswered, [&] { return store_.leaveChannel(*known); }));
  EXPECT_FALSE(store_.channels.FindById(found->id));

  EXPECT_TRUE(Do(kChannelRankListAnswered, [&] { return store_.getChannelRankList(false); }));
  EXPECT_FALSE(store_.channel_ranks.empty());
  EXPECT_TRUE(Do(kExAppInfoAnswered, [&] { return store_.getExAppInfo(); }));
  EXPECT_TRUE(Do(kExSubscriptionProductsAnswered,
                 [&] { return store_.getExSubscriptionProducts(*channel_); }));
  EXPECT_TRUE(channel_->products_fetched);

  EXPECT_TRUE(Do(kGenerateJoinSerialsAnswered,
                 [&] { return store_.generateJoinSerials(channel_->id, 3); }));
  EXPECT_EQ(channel_->serials_total, 3);
  EXPECT_TRUE(
      Do(kJoinSerialListAnswered, [&] { return store_.getJoinSerialList(channel_->id, 50, ""); }));
  EXPECT_EQ(store_.join_serials.size(), 3u);
  EXPECT_TRUE(Do(kSearchUsersAnswered,
                 [&] { return store_.searchUsers(*channel_, UserSearch::kByName, "", 0, 50); }));
  EXPECT_EQ(store_.users.size(), 1u);

  HashTag tag;
  tag.text = "綠茶";
  EXPECT_TRUE(Do(kSubmitHashTagAnswered, [&] { return store_.submitHashTag(*channel_, tag); }));
  EXPECT_TRUE(Do(kHashTagListAnswered, [&] { return store_.getHashTagList(""); }));
  ASSERT_EQ(channel_->hashtag_list.size(), 1u);
  EXPECT_TRUE(Do(kRemoveHashTagAnswered,
                 [&] { return store_.removeHashTag(*channel_, *channel_->hashtag_list.At(0)); }));
  EXPECT_TRUE(channel_->hashtag_list.empty());
}

TEST_F(CommunityCallsTest, Chats) {
  ASSERT_TRUE(room_);
  Chat draft;
  draft.text = "大家好";
  const UIEvent sent = client_.Ask(
      kSendChatAnswered, [&] { return bool(store_.sendChat(channel_.get(), room_.get(), draft)); });
  ASSERT_EQ(sent.value, 1);
  const std::string id = *sent.Data<std::string>();
  const RefPtr<Chat> chat = room_->chat_list.FindById(id);
  ASSERT_TRUE(chat);
  EXPECT_EQ(chat->sender->uid, store_.GetUid());

  EXPECT_TRUE(Do(kChatListChanged, [&] { return store_.getChatList(*room_, {}); }));
  EXPECT_EQ(room_->chat_list.size(), 1u);
  EXPECT_TRUE(
      Do(kChatListChanged, [&] { return store_.getChatList(*room_, {.page = {.last_id = id}}); }));
  EXPECT_TRUE(
      Do(kChatSearchAnswered, [&] { return store_.getChatList(*room_, {.filter = "大家"}); }));
  EXPECT_EQ(store_.chat_search.size(), 1u);
  const UIEvent dated = client_.Ask(kChatByDateAnswered,
                                    [&] { return store_.getChatByDate(*room_, LocalTimeNow()); });
  ASSERT_TRUE(dated.Data<RefPtr<Chat>>());
  EXPECT_EQ((*dated.Data<RefPtr<Chat>>())->id, id);

  EXPECT_TRUE(Do(kShareChatAnswered, [&] { return store_.shareChat(*channel_, *chat, true); }));
  EXPECT_TRUE(Do(kSharedChatListChanged,
                 [&] { return store_.getChatList(*room_, {.options = kSharedChats}); }));
  EXPECT_EQ(room_->shared_chats.size(), 1u);
  EXPECT_TRUE(Do(kSetPinnedChatAnswered, [&] { return store_.setPinnedChat(*room_, chat.get()); }));
  EXPECT_EQ(room_->pinned_chat_id, id);
  EXPECT_TRUE(Do(kAddKeepAnswered, [&] { return store_.addKeep(id, true, false); }));
  EXPECT_TRUE(Do(kKeepListAnswered, [&] { return store_.getKeepList(50, ""); }));
  ASSERT_EQ(store_.keeps.size(), 1u);
  EXPECT_TRUE(Do(kRemoveKeepAnswered, [&] { return store_.removeKeep(store_.keeps.At(0)->id); }));
  EXPECT_TRUE(Do(kRemoveChatAnswered, [&] { return store_.removeChat(*channel_, *chat); }));
  EXPECT_TRUE(chat->IsHidden());

  EXPECT_TRUE(
      Do(kSetChatSessionPinnedAnswered, [&] { return store_.setChatSessionPinned(*room_, true); }));
  EXPECT_TRUE(
      Do(kSetChatSessionHiddenAnswered, [&] { return store_.setChatSessionHidden(*room_, true); }));
  client_.Ask(kChatSessionMuteChanged, [&] { return store_.setChatSessionMuted(*room_, true); });
  EXPECT_TRUE(room_->is_pinned && room_->is_hidden && room_->is_muted);
  const RefPtr<Channel> other =
      store_.channels.At(0) == channel_ ? store_.channels.At(1) : store_.channels.At(0);
  EXPECT_TRUE(Do(kJoinChatAnswered,
                 [&] { return store_.joinChat(*other, SessionType::kOwnerRoom, other->creator); }));
}

TEST_F(CommunityCallsTest, PostsAndTopics) {
  Post draft;
  draft.text = "第一篇";
  draft.sharable = true;
  EXPECT_TRUE(Do(kSendPostAnswered, [&] { return store_.sendPost(*channel_, draft); }));
  ASSERT_EQ(channel_->post_list.size(), 1u);
  const RefPtr<Post> post = channel_->post_list.At(0);
  draft.root_id = post->id;
  EXPECT_TRUE(Do(kSendPostAnswered, [&] { return store_.sendPost(*channel_, draft); }));
  EXPECT_TRUE(Do(kPostListChanged, [&] { return store_.getPostList(channel_.get(), {}); }));
  EXPECT_EQ(channel_->post_list.size(), 2u);
  EXPECT_TRUE(
      Do(kPostSearchAnswered, [&] { return store_.getPostList(nullptr, {.filter = "第一"}); }));
  EXPECT_TRUE(Do(kLikePostAnswered, [&] { return store_.likePost(post->id, 2); }));
  EXPECT_TRUE(post->liked);
  EXPECT_EQ(post->like_count, 1);
  EXPECT_TRUE(Do(kPostLikerListAnswered, [&] { return store_.getPostLikerList(*post, 50, ""); }));
  EXPECT_EQ(store_.post_likers.size(), 1u);
  EXPECT_TRUE(Do(kBookmarkPostAnswered, [&] { return store_.bookmarkPost(*post, true); }));
  EXPECT_TRUE(post->bookmarked);
  EXPECT_TRUE(
      Do(kSetPinnedPostAnswered, [&] { return store_.setPinnedPost(*channel_, post.get()); }));
  EXPECT_TRUE(Do(kRemovePostAnswered, [&] { return store_.removePost(post->id); }));
  EXPECT_FALSE(channel_->post_list.FindById(post->id));

  Topic topic_draft;
  topic_draft.text = "泡茶的水溫";
  EXPECT_TRUE(Do(kSendTopicAnswered, [&] { return store_.sendTopic(*channel_, topic_draft); }));
  ASSERT_EQ(channel_->topics.size(), 1u);
  const RefPtr<Topic> topic = channel_->topics.At(0);
  topic_draft.root_id = topic->id;
  EXPECT_TRUE(Do(kSendTopicAnswered, [&] { return store_.sendTopic(*channel_, topic_draft); }));
  EXPECT_TRUE(Do(kTopicListAnswered, [&] { return store_.getTopicList(*channel_, nullptr, {}); }));
  EXPECT_TRUE(
      Do(kTopicListAnswered, [&] { return store_.getTopicList(*channel_, topic.get(), {}); }));
  ASSERT_EQ(topic->replies.size(), 1u);
  EXPECT_EQ(topic->replies.At(0)->sender->uid, store_.GetUid());
  EXPECT_TRUE(Do(kLikeTopicAnswered, [&] { return store_.likeTopic(*topic->replies.At(0), 1); }));
  EXPECT_TRUE(topic->replies.At(0)->liked);
  EXPECT_TRUE(
      Do(kTopicLikerListAnswered, [&] { return store_.getTopicLikerList(*topic, 50, ""); }));
  EXPECT_TRUE(Do(kRemoveTopicAnswered, [&] { return store_.removeTopic(*topic); }));
  EXPECT_TRUE(channel_->topics.empty());
}

TEST_F(CommunityCallsTest, Votes) {
  VoteEvent draft;
  draft.channel_id = channel_->id;
  draft.name = "喝什麼？";
  for (const char* text : {"綠茶", "紅茶"}) {
    const auto option = MakeRef<VoteOption>();
    option->text = text;
    draft.options.Add(option);
  }
  EXPECT_TRUE(Do(kSubmitVoteEventAnswered, [&] { return store_.submitVoteEvent(draft); }));
  ASSERT_EQ(store_.votes.size(), 1u);
  const RefPtr<VoteEvent> vote = store_.votes.At(0);
  EXPECT_TRUE(Do(kVoteAnswered, [&] { return store_.vote(*vote, {vote->options.At(1)}); }));
  EXPECT_TRUE(
      Do(kVoteEventListAnswered, [&] { return store_.getVoteEventList(nullptr, vote->id, 1); }));
  EXPECT_EQ(vote->options.At(1)->votes, 1);
  EXPECT_TRUE(vote->options.At(1)->user_voted);
  EXPECT_TRUE(Do(kVoteResultListAnswered, [&] { return store_.getVoteResultList(*vote, 50, ""); }));
  EXPECT_EQ(store_.vote_results.size(), 1u);
}

TEST_F(CommunityCallsTest, Classes) {
  Schedule draft;
  draft.channel_id = channel_->id;
  draft.name = "泡茶入門";
  draft.start_time = AddSeconds(LocalTimeNow(), 3600);
  draft.est_hours = 1;
  EXPECT_TRUE(Do(kSubmitScheduleAnswered, [&] { return store_.submitSchedule(draft); }));
  EXPECT_TRUE(Do(kScheduleListChanged, [&] { return store_.getScheduleList(channel_.get()); }));
  const auto found = std::ranges::find(store_.schedules, channel_, &Schedule::channel);
  ASSERT_NE(found, store_.schedules.end());
  const RefPtr<Schedule> schedule = *found;
  EXPECT_TRUE(Do(kSignupScheduleAnswered, [&] { return store_.signupSchedule(*schedule, ""); }));
  EXPECT_TRUE(
      Do(kSignupUsersAnswered, [&] { return store_.getSignupUsers(*schedule, "", 0, 50); }));
  EXPECT_EQ(store_.users.size(), 1u);
  EXPECT_TRUE(Do(kScheduleStatusChanged,
                 [&] { return store_.setScheduleStatus(*schedule, ScheduleStatus::kLive); }));
  EXPECT_TRUE(schedule->IsLive());
  ASSERT_TRUE(store_.FindScheduleChatSession(schedule->id));
  EXPECT_TRUE(
      Do(kLiveStreamChanged, [&] { return store_.setLiveStreamStatus(*schedule, true, ""); }));
  EXPECT_THAT(schedule->video_url, testing::EndsWith(".m3u8"));
  EXPECT_NE(schedule->upload_key, "");
  EXPECT_TRUE(Do(kScheduleAnswered, [&] { return store_.getSchedule(schedule->id); }));
  EXPECT_TRUE(schedule->room);

  Material material;
  material.text = "講義";
  EXPECT_TRUE(Do(kSendMaterialAnswered, [&] { return store_.sendMaterial(*schedule, material); }));
  EXPECT_EQ(schedule->material_count, 1);
  EXPECT_TRUE(Do(kMaterialListChanged, [&] { return store_.getMaterialList(*schedule, {}); }));
  ASSERT_EQ(schedule->materials.size(), 1u);
  EXPECT_TRUE(Do(kRemoveMaterialAnswered,
                 [&] { return store_.removeMaterial(schedule->materials.At(0)->id); }));
  EXPECT_EQ(schedule->material_count, 0);
}

TEST_F(CommunityCallsTest, Quizzes) {
  EXPECT_TRUE(Do(kQuizTypeListAnswered, [&] { return store_.getQuizTypeList(0); }));
  EXPECT_FALSE(store_.quiz_types.empty());
  EXPECT_TRUE(Do(kQuizAnnouncementListAnswered, [&] { return store_.getQuizAnnouncementList(); }));
  EXPECT_TRUE(Do(kQuizActivityListAnswered, [&] { return store_.getQuizActivityList(); }));
  EXPECT_TRUE(Do(kSetQuizBankListAnswered,
                 [&] { return store_.setQuizBankList("茶葉小考", channel_->id, 1, 2); }));
  EXPECT_TRUE(
      Do(kQuizBankListAnswered, [&] { return store_.getChannelQuizBankList(channel_->id); }));
  ASSERT_EQ(store_.quiz_banks.size(), 1u);
  const std::string bank = store_.quiz_banks.At(0)->id;
  EXPECT_TRUE(Do(kQuizListAnswered, [&] { return store_.setQuiz(bank, "哪個是綠茶？", 1); }));
  ASSERT_FALSE(store_.quiz_lists.empty());
  ASSERT_FALSE(store_.quiz_lists.At(0)->questions.empty());
  const RefPtr<Quiz> quiz = store_.quiz_lists.At(0)->questions.At(0);
  for (const char* text : {"龍井", "普洱"}) {
    const auto option = MakeRef<QuizOption>();
    option->text = text;
    quiz->options.Add(option);
  }
  quiz->answer = 1;
  EXPECT_TRUE(Do(kSubmitQuizOptionAnswered, [&] { return store_.submitQuizOption(*quiz); }));
  EXPECT_TRUE(Do(kQuizListAnswered, [&] { return store_.getQuizList(bank); }));
  EXPECT_EQ(store_.quiz_lists.At(0)->questions.At(0)->options.size(), 2u);
  EXPECT_TRUE(
      Do(kUpdatePostQuizBankAnswered, [&] { return store_.updatePostQuizBank(bank, true); }));
  EXPECT_TRUE(Do(kSendQuizLogAnswered, [&] { return store_.sendQuizLog(bank, 100, 0, 0, 0); }));
  EXPECT_TRUE(Do(kQuizLogRanksAnswered, [&] { return store_.getQuizLogRanks(bank); }));
  EXPECT_EQ(store_.quiz_ranks.size(), 1u);
  EXPECT_TRUE(Do(kSubmitQuizResponseAnswered,
                 [&] { return store_.submitQuizResponse(bank, quiz->id, 2, "普洱也綠"); }));
  EXPECT_TRUE(Do(kQuizResponseAnswered, [&] { return store_.getQuizResponse(bank, quiz->id); }));
  EXPECT_EQ(store_.quiz_responses.size(), 1u);
  EXPECT_TRUE(Do(kDelQuizBankListAnswered, [&] { return store_.delQuizBankList(bank); }));
  EXPECT_TRUE(store_.quiz_banks.empty());

  EXPECT_TRUE(Do(kSetStudyCardTitleAnswered,
                 [&] { return store_.setStudyCardTitle("", channel_->id, "六大茶類"); }));
  EXPECT_TRUE(Do(kStudyCardListAnswered, [&] { return store_.getStudyCardList(channel_->id); }));
  ASSERT_EQ(store_.study_cards.size(), 1u);
  const std::string set = store_.study_cards.At(0)->id;
  EXPECT_TRUE(Do(kSetStudyCardContentAnswered,
                 [&] { return store_.setStudyCardContent("", set, "綠茶", "不發酵", 0); }));
  EXPECT_TRUE(
      Do(kStudyCardContentListAnswered, [&] { return store_.getStudyCardContentList(set); }));
  ASSERT_EQ(store_.study_card_pages.size(), 1u);
  EXPECT_TRUE(
      Do(kEvaluateStudyCardListAnswered, [&] { return store_.evaluateStudyCardList(set, 4); }));
  EXPECT_EQ(store_.study_cards.At(0)->difficulty, 4);
  EXPECT_TRUE(Do(kRemoveStudyCardAnswered, [&] { return store_.removeStudyCard(set); }));
  EXPECT_TRUE(store_.study_cards.empty());
}

TEST_F(CommunityCallsTest, ThingsToOwn) {
  EXPECT_TRUE(Do(kItemListAnswered, [&] { return store_.getItemList(false); }));
  EXPECT_TRUE(Do(kPoolListAnswered, [&] { return store_.getPoolList(false); }));
  ASSERT_FALSE(store_.pools.empty());
  const int32_t rods = store_.user.rods;
  ASSERT_GT(rods, 0);
  const UIEvent caught =
      client_.Ask(kDrawPrizeAnswered, [&] { return store_.drawPrize(*store_.pools.At(0)); });
  EXPECT_EQ(caught.value, 1);
  EXPECT_EQ(store_.user.rods, rods - 1);

  Item share;
  share.type = ItemType::kStock;
  share.sub_type = "1006";
  share.name = "松風紙業";
  share.value = 999;  // the most that it may cost
  const int32_t coins = store_.user.coins;
  EXPECT_TRUE(Do(kBuyItemAnswered, [&] { return store_.buyItem(share); }));
  EXPECT_LT(store_.user.coins, coins);
  const auto find_share = [&] {
    RefPtr<Item> found;
    for (const RefPtr<Item>& item : store_.items) {
      if (item->sub_type == share.sub_type) found = item;
    }
    return found;
  };
  ASSERT_TRUE(find_share());
  EXPECT_TRUE(Do(kReadItemsAnswered, [&] { return store_.readItems(ItemType::kStock, ""); }));
  EXPECT_TRUE(find_share()->is_read);
  EXPECT_TRUE(Do(kSellItemAnswered, [&] { return store_.sellItem(*find_share(), 1, 0.01f); }));
  EXPECT_FALSE(find_share());

  EXPECT_TRUE(Do(kItemDeliveryListAnswered, [&] { return store_.getItemDeliveryList(); }));
  EXPECT_TRUE(Do(kSubscribeListAnswered, [&] { return store_.getSubscribeList(false); }));
  EXPECT_TRUE(Do(kBuyOneTimeUseEmojiAnswered, [&] { return store_.buyOneTimeUseEmoji(1, true); }));
  EXPECT_GT(store_.one_time_emoji_price, 0);
  EXPECT_TRUE(Do(kKeepListAnswered, [&] { return store_.queryMultiMediaList("", 1, 20); }));
  client_.Ask(kIapListAnswered, [&] { return store_.getIAPList(); });
  EXPECT_FALSE(store_.iap_products.empty());
  EXPECT_TRUE(Do(kSubscribeSummaryListAnswered, [&] {
    const std::tm now = LocalTimeNow();
    return store_.getSubscribeSummaryList(channel_->id, {0, 1, 2, 3}, SummaryGroup::kDay,
                                          AddSeconds(now, -86400), now);
  }));
  EXPECT_EQ(store_.summary->cur_members, 1);
  EXPECT_TRUE(Do(kNotificationListAnswered,
                 [&] { return store_.getNotificationList(50, nullptr, nullptr); }));
  EXPECT_TRUE(Do(kSetNotificationStatusAnswered,
                 [&] { return store_.setNotificationStatus(nullptr, NotificationStatus::kRead); }));
}

TEST_F(CommunityCallsTest, Uploads) {
  const TemporaryFolder folder;
  const std::string picture = folder / "me.png";
  const std::string film = folder / "film.mp4";
  std::ofstream(picture) << Base64Decode(kPicture);
  std::ofstream(film) << std::string(3'000'000, 'x');

  RefPtr<UploadState> upload;
  const auto send = [&](const std::string& first, const std::string& second) {
    return Do(kUploadFinished,
              [&] { return upload = store_.uploadFiles(first, second, false, false); });
  };
  EXPECT_TRUE(send(picture, ""));
  EXPECT_FALSE(upload->failed);
  EXPECT_EQ(Fetch(server_, upload->image_url).size(), std::filesystem::file_size(picture));
  EXPECT_TRUE(send(picture, film));
  EXPECT_EQ(upload->progress, 100);
  EXPECT_EQ(Fetch(server_, upload->content_url).size(), 3'000'000u);
  EXPECT_FALSE(store_.uploadFiles(folder / "missing.png", "", false, false));

  EXPECT_TRUE(
      Do(kModifyUserDataAnswered, [&] { return store_.modifyUserData(store_.user, picture); }));
  EXPECT_FALSE(store_.user.photo.empty());
}

}  // namespace
}  // namespace quorli
