#pragma once

#include <cstdint>
#include <ctime>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "app/backend/records/names.h"
#include "app/backend/records/room_draft.h"
#include "app/backend/records/user.h"
#include "kit/base/date_time.h"
#include "kit/base/gc_array.h"

namespace quorli {

// What the program knows: the user, and everything the server has told about their community.
// Screens read it, answers and other members change it. It belongs to the main thread.
class Store {
 public:
  Store();
  Store(const Store&) = delete;
  Store& operator=(const Store&) = delete;

  // The user; they stay known after signing out.
  UserData user;
  const std::string& GetUid() const { return user.uid; }

  // One record for each person and channel. An empty channel is how they look everywhere else.
  RefPtr<UserDataLite> GetUserLite(const std::string& uid, const std::string& channel_id);
  // Relayed data never overwrites what the server has sent.
  RefPtr<UserDataLite> ReadUserLite(const DocNode& node, const std::string& channel_id,
                                    RecordScope scope = kAnswer);

  // The numbers are the seconds after which a list is out of date.

  // Channels and their members.
  GCArray<Channel> channels{60};  // those of the user
  GCArray<Channel> channel_search{60};
  GCArray<Channel> channel_ranks{60};
  GCArray<Subscriber> users;
  GCArray<JoinSerial> join_serials;
  GCArray<ExAppInfo> ex_apps;
  GCArray<UserDataLite> blocked_users{60};

  // Chats.
  GCArray<ChatSession> chat_sessions{60};
  bool has_all_rooms = false;  // whether the server has said by now which ones there are
  GCArray<ChatSession> public_chat_sessions;
  GCArray<Chat> chat_search;
  GCArray<ChatFxEvent> chat_effects{590};

  // Posts, votes, and what the user keeps.
  PostList posts;  // of all channels
  PostList post_search;
  GCArray<PostLiker> post_likers;
  GCArray<VoteEvent> votes;
  GCArray<VoteResult> vote_results;
  GCArray<Keep> keeps;
  GCArray<NimbraMedia> media;

  // Classes, and what the user pays for.
  GCArray<Schedule> schedules{300};  // the latest first
  GCArray<ScheduleTicket> schedule_tickets{310};
  GCArray<Subscription> subscriptions{300};
  GCArray<Notification> notifications{60};
  RefPtr<Payee> payee;
  RefPtr<SubscribeSummaryReport> summary;

  // What the user owns and can win.
  GCArray<Item> items{320};
  GCArray<ItemDelivery> item_deliveries;
  GCArray<Pool> pools{330};
  GCArray<IAP_Product> iap_products;

  // Quizzes and study cards.
  GCArray<QuizTemp> quiz_temps;
  GCArray<QuizType> quiz_types;
  GCArray<QuizAnnouncement> quiz_announcements;
  GCArray<QuizActivity> quiz_activities;
  GCArray<QuizBank> quiz_banks;
  GCArray<QuizList> quiz_lists;
  GCArray<QuizLog> quiz_logs;   // the user's own
  GCArray<QuizLog> quiz_ranks;  // everybody's, of one bank
  GCArray<QuizResponse> quiz_responses;
  GCArray<QuizReward> quiz_rewards;
  GCArray<StudyCardList> study_cards;
  GCArray<StudyCardContentList> study_card_pages;

  std::map<std::string, RoomDraft> drafts;  // by the room's id
  // What others have written, and the user was told that saving again replaces.
  std::string replaced_text;

  // What belongs to this computer rather than to the user.
  std::set<std::string> hidden_ids;    // chats and posts that are not to be seen
  std::vector<int32_t> recent_emojis;  // the latest first
  std::vector<IAPRecord> iap_records;

  // Forgets the user and all that was theirs.
  void ResetUserData();
  // Calls `visit` with each list above.
  template <class Visit>
  void ForEachList(const Visit& visit);

  // Rooms.
  // Managers have a private room with each member: `member` selects it.
  RefPtr<ChatSession> FindChannelChatSession(const Channel* channel, SessionType type,
                                             std::string_view member = {}) const;
  RefPtr<ChatSession> FindScheduleChatSession(std::string_view schedule_id) const;
  // The room that somebody has named or quoted the user in. Null when the notification is about
  // something else, or the room is gone.
  RefPtr<ChatSession> FindRoomOf(const Notification& notification) const;
  RefPtr<ChatFxEvent> FindChatFxForText(std::string_view text) const;
  // They and what was said there are to be fetched anew.
  void RefreshRooms();
  // A class's room goes with the class, others with the user's membership. What was to be sent
  // there is kept, in case it comes back.
  bool IsRoomGone(std::string_view id) const;

  // Classes.
  // Returns the class that the user can watch now, or else the next one.
  RefPtr<Schedule> FindChannelCurrentSchedule(const Channel* channel) const;
  bool MayWatch(const Schedule& schedule) const;
  RefPtr<ScheduleTicket> FindScheduleTicket(const Schedule* schedule) const;
  int CountLiveSchedules(std::string_view channel_id, bool with_media) const;
  void SortAndLinkSchedules();

  // Channels.
  RefPtr<Subscription> FindChannelSubscription(Channel* channel) const;
  std::vector<RefPtr<Channel>> GetManagedChannels() const;
  std::set<std::string> GetJoinedChannelIds() const;
  bool IsShareTargetChannel(const Channel* channel) const;

  int CountUnreadNotifications() const;
  int CountUnreadItems(ItemType type) const;

  // A post is one record, in whatever lists it stands: all posts, those found, and its channel's.
  std::vector<PostList*> GetPostLists();
  RefPtr<Post> FindPost(std::string_view id);
  // Call it before the list takes in the answer, so that it gets the records that others have.
  void ShareKnownPosts(PostList& list, const DocNode& answer);
  // The list of all posts for an empty id; null for a channel that the user doesn't have.
  PostList* GetPostListFor(std::string_view channel_id);
  static std::vector<RefPtr<Post>> GetPostReplies(const PostList& list, std::string_view post_id);
  // Takes in new values for a post, and for its replies when asked to.
  void UpdatePost(const std::string& id, const DocNode& values, bool replies);

  // The user doesn't want to see that chat or post any more.
  void HideItem(const std::string& id);
  // Sets `blocked` on all chats and posts of blocked people, and on hidden ones.
  void ApplyBlockedUsers();
  // Leaves out the notifications by which blocked people would still speak to the user.
  void DropBlockedMentions();
  bool IsBlocked(const Chat& chat) const;
  bool IsBlocked(const Post& post) const;
  bool IsBlocked(const Topic& topic) const;  // not for managers: others couldn't remove it

  void addRecentId(int32_t emoji);

 protected:
  ~Store();

 private:
  bool IsBlocked(const std::string& id, const UserDataLite& sender) const;

  std::map<std::pair<std::string, std::string>, RefPtr<UserDataLite>> user_cache_;
  std::unordered_set<std::string> blocked_uids_;
};

template <class T, class Owner>
void SortLatestFirst(GCArray<T>& list, std::tm Owner::* time) {
  list.Sort([time](const T& a, const T& b) { return IsEarlier(b.*time, a.*time); });
}

template <class Visit>
void Store::ForEachList(const Visit& visit) {
  const auto visit_all = [&](auto&... lists) { (visit(lists), ...); };
  visit_all(channels, channel_search, channel_ranks, users, join_serials, ex_apps, blocked_users);
  visit_all(chat_sessions, public_chat_sessions, chat_search, chat_effects);
  visit_all(posts, post_search, post_likers, votes, vote_results, keeps, media);
  visit_all(schedules, schedule_tickets, subscriptions, notifications);
  visit_all(items, item_deliveries, pools, iap_products);
  visit_all(quiz_temps, quiz_types, quiz_announcements, quiz_activities, quiz_banks, quiz_lists,
            quiz_logs, quiz_ranks, quiz_responses, quiz_rewards, study_cards, study_card_pages);
}

}  // namespace quorli
