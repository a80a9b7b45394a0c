/*
 * Keeps the records shared and consistent across the lists of the store. People come from one
 * cache and posts are shared between lists, so that a change to a record shows wherever it stands.
 * Blocking is worked out anew from the blocked users and hidden ids, and marked on each chat and
 * post.
 */
#include "app/backend/store.h"

#include <unordered_map>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/item.h"
#include "app/backend/records/post.h"
#include "app/backend/records/quiz.h"
#include "app/backend/records/schedule.h"

namespace quorli {

Store::Store() = default;
Store::~Store() = default;

RefPtr<UserDataLite> Store::GetUserLite(const std::string& uid, const std::string& channel_id) {
  // Adds an empty entry for an unknown pair, which is filled at once. The same uid in two channels
  // has two records.
  RefPtr<UserDataLite>& user = user_cache_[{uid, channel_id}];
  if (!user) {
    user = MakeRef<UserDataLite>();
    user->uid = uid;
    user->channel_id = channel_id;
  }
  return user;
}

RefPtr<UserDataLite> Store::ReadUserLite(const DocNode& node, const std::string& channel_id,
                                         RecordScope scope) {
  const DocNode* uid = node.Find("uid");
  const RefPtr<UserDataLite> user = GetUserLite(std::string(uid ? uid->value() : ""), channel_id);
  // Without scope.renames the node only fills in a record that has no name yet.
  if (scope.renames || user->name.empty()) user->ReadNode(node);
  return user;
}

void Store::ResetUserData() {
  user = UserData();
  ForEachList([](auto& list) { list.Clear(); });
  payee = nullptr;
  summary = nullptr;
  drafts.clear();
  has_all_rooms = false;
  user_cache_.clear();
  blocked_uids_.clear();
}

void Store::SortAndLinkSchedules() {
  SortLatestFirst(schedules, &Schedule::start_time);
  for (const RefPtr<Schedule>& schedule : schedules) {
    // A class of a channel that the user doesn't have keeps the channel that came with it.
    const RefPtr<Channel> channel = channels.FindById(schedule->channel_id);
    if (channel) schedule->channel = channel;
    // Also set when no room is found, so that a link to a room that is gone doesn't remain.
    schedule->room = FindScheduleChatSession(schedule->id);
  }
}

void Store::ShareKnownPosts(PostList& list, const DocNode& answer) {
  // The keys are views of the ids inside the posts, which the values keep alive.
  std::unordered_map<std::string_view, RefPtr<Post>> known;
  for (const PostList* other : GetPostLists()) {
    for (const RefPtr<Post>& post : *other) known.emplace(post->id, post);
  }
  // If the list has A, another list has B, and the answer names A, B and C, only B is added here.
  for (const RefPtr<Post>& post : list) known.erase(post->id);
  for (const DocNode& child : answer.children()) {
    const DocNode* const id = child.Find("id");
    const auto found = id ? known.find(id->value()) : known.end();
    if (found == known.end()) continue;
    list.Add(found->second);
    // An id that the answer repeats is so added only once.
    known.erase(found);
  }
}

void Store::UpdatePost(const std::string& id, const DocNode& values, bool replies) {
  for (PostList* list : GetPostLists()) {
    for (const RefPtr<Post>& post : *list) {
      if (post->id != id && !(replies && post->root_id == id)) continue;
      // Each list that holds the post has to be marked, even though the record is shared and may
      // have been read already.
      list->MarkChanged();
      post->ReadNode(values);
    }
  }
}

void Store::HideItem(const std::string& id) {
  hidden_ids.insert(id);
  ApplyBlockedUsers();
}

void Store::ApplyBlockedUsers() {
  blocked_uids_.clear();
  for (const RefPtr<UserDataLite>& user : blocked_users) blocked_uids_.insert(user->uid);

  const auto mark = [this](const auto& list) {
    // Sets the mark both ways, so that unblocking somebody shows their words again.
    for (const auto& item : list) item->blocked = IsBlocked(*item);
  };
  for (const PostList* list : GetPostLists()) mark(*list);
  mark(chat_search);
  for (const RefPtr<ChatSession>& session : chat_sessions) {
    mark(session->chat_list);
    mark(session->shared_chats);
    // After the marks are set, since they may change what counts as unread.
    session->RecountUnread();
  }
  DropBlockedMentions();
}

bool Store::IsBlocked(const std::string& id, const UserDataLite& sender) const {
  return blocked_uids_.contains(sender.uid) || hidden_ids.contains(id);
}
bool Store::IsBlocked(const Chat& chat) const { return IsBlocked(chat.id, *chat.sender); }
bool Store::IsBlocked(const Post& post) const { return IsBlocked(post.id, *post.poster); }
bool Store::IsBlocked(const Topic& topic) const {
  const RefPtr<Channel> channel = channels.FindById(topic.channel_id);
  return !(channel && channel->IsManagedByUser()) && IsBlocked(topic.id, *topic.sender);
}

void Store::DropBlockedMentions() {
  // Removed rather than marked, so unblocking alone doesn't bring them back.
  notifications.RemoveIf([this](const Notification& notice) {
    const bool has_their_words =
        notice.IsMention() || notice.GetKind() == NotificationType::kContent;
    return has_their_words && blocked_uids_.contains(notice.sender_id);
  });
}

void Store::addRecentId(int32_t emoji) {
  constexpr size_t kMaxRecent = 20;
  // Taken out first, so that a repeated emoji moves to the front. A full list of 20 grows to 21 at
  // most, and one removal is enough.
  std::erase(recent_emojis, emoji);
  recent_emojis.insert(recent_emojis.begin(), emoji);
  if (recent_emojis.size() > kMaxRecent) recent_emojis.pop_back();
}

}  // namespace quorli
