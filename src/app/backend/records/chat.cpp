#include "app/backend/records/chat.h"

#include <algorithm>
#include <ranges>
#include <tuple>
#include <utility>
#include <vector>

#include "app/backend/calls/page.h"
#include "app/backend/game_center.h"
#include "app/backend/host_hooks.h"
#include "app/backend/records/chat_fields.h"
#include "app/backend/records/post.h"
#include "app/backend/records/record_io.h"
#include "kit/base/date_time.h"
#include "kit/base/text_table.h"

namespace quorli {
namespace {

constexpr auto IdentityOf = [](const auto& record) -> auto& { return record->identity(); };

bool IsOwn(const Chat& chat) { return chat.sender->uid == GetGameCenter()->GetUid(); }

// Further pictures of a chat count with it.
bool CountsAsUnread(const Chat& chat) {
  return !chat.IsHidden() && chat.root_id.empty() && !IsOwn(chat);
}

}  // namespace

template class Record<Chat, ContentData>;
template class Record<UserLastChat>;
template class Record<ChatSession, ImageData>;
template class Record<ChatFxEvent>;

Chat::Chat(std::string channel_id) : channel_id(std::move(channel_id)) {}
Chat::Chat(const Chat& other) = default;
Chat& Chat::operator=(const Chat& other) = default;
Chat::~Chat() = default;

void Chat::AfterRead(const DocNode& node) {
  ContentData::AfterRead(node);
  DropHiddenText();
  // Further pictures are shown without a text.
  const bool is_picture = type == ContentType::kVideo || !image_path.empty();
  if (!root_id.empty() && is_picture && type != ContentType::kCaption) text.clear();
}

void Chat::Empty() {
  using enum ContentType;
  hidden = true;
  shared = false;
  const bool is_further_picture =
      !root_id.empty() && (type == kPicture || type == kVideo || type == kAnimation);
  type = is_further_picture ? kPicture : kText;
  text.clear();
  display_text.clear();
  content.clear();
  reply_post = nullptr;
  reply_chat = nullptr;
  SetImagePath("");
}

bool HasGapBetween(const Chat& earlier, const Chat& later) {
  return int64_t{later.seq} - earlier.seq > 1;
}

void ChatSession::ReadNode(const DocNode& node, RecordScope scope) {
  const auto known = std::tuple(last_chat_seq, last_chat_text, last_chat_time);
  Record::ReadNode(node, scope);
  if (last_chat_seq < std::get<0>(known)) {
    std::tie(last_chat_seq, last_chat_text, last_chat_time) = known;
  }
}

void ChatSession::AddChat(RefPtr<Chat> chat) {
  // A part may come after its message was removed.
  const RefPtr<Chat> root = FindChat(chat->root_id);
  if (root && root->hidden) chat->Empty();
  const bool is_own = IsOwn(*chat);
  // Only the server knows how many of the missed chats are unread: some may be from blocked people.
  if (chat->seq > last_chat_seq + 1) GetGameCenter()->chat_sessions.MakeDue();
  chat_list.AddById(std::move(chat));
  if (is_own) RecountReadCounts();
  UpdateLastChat();
}

RefPtr<Chat> ChatSession::FindLastShownChat() const {
  const RefPtr<Chat> newest = chat_list.At(chat_list.size() - 1);
  if (!newest || newest->seq < last_chat_seq) return nullptr;
  const auto chats = chat_list | std::views::reverse;
  const auto last = std::ranges::find(chats, false, [](const auto& chat) { return chat->blocked; });
  return last != chats.end() ? *last : nullptr;
}

void ChatSession::UpdateLastChat() {
  if (const RefPtr<Chat> last = FindLastShownChat()) {
    last_chat_text = last->hidden ? GetText(Text::DeletedMessage) : last->display_text;
    last_chat_time = last->create_time;
  }
  if (!chat_list.empty()) {
    last_chat_seq = std::max(last_chat_seq, chat_list.At(chat_list.size() - 1)->seq);
  }
  RecountUnread();
}

RefPtr<Chat> ChatSession::RemoveChat(const std::string& chat_id, const DocNode& removal) {
  const RefPtr<Chat> removed = FindChat(chat_id);
  // Nobody knows whether the server has counted this chat among those that the user doesn't see.
  if (removed && counted_unseen_ > 0) GetGameCenter()->chat_sessions.MakeDue();
  chat_list.MarkChanged();
  const auto empty_removed = [&](const RefPtr<Chat>& chat) {
    if (chat && (chat->id == chat_id || chat->root_id == chat_id)) chat->Empty();
  };
  for (const RefPtr<Chat>& chat : chat_list) {
    empty_removed(chat);
    empty_removed(chat->reply_chat);
  }
  if (removed) removal.ReadField("text", removed->text);
  if (pinned_chat_id == chat_id) pinned_chat_id.clear();
  UpdateLastChat();
  return removed;
}

RefPtr<Chat> ChatSession::FindChat(const std::string& chat_id) const {
  const auto found = std::ranges::lower_bound(chat_list, chat_id, {}, IdentityOf);
  return found != chat_list.end() && (*found)->id == chat_id ? *found : nullptr;
}

void ChatSession::RecountUnread() {
  if (last_read_seq < 0) return;
  const auto count_hidden_behind = [this](int32_t seq) {
    const auto is_behind = [=](const auto& chat) { return chat->seq > seq; };
    const auto behind = chat_list | std::views::reverse | std::views::take_while(is_behind);
    return static_cast<int32_t>(
        std::ranges::count_if(behind, [](const auto& chat) { return !CountsAsUnread(*chat); }));
  };
  const int32_t hidden = count_hidden_behind(last_read_seq);
  const int32_t hidden_since = count_hidden_behind(std::max(last_read_seq, counted_seq_));
  const int32_t unseen = std::max(hidden, hidden_since + counted_unseen_);
  unread_count = std::max(0, std::max(last_chat_seq, last_read_seq) - last_read_seq - unseen);
  AppReportUnread(*this);
}

void ChatSession::TakeUnreadCount(const ChatSession& answered) {
  counted_seq_ = answered.last_chat_seq;
  const int32_t unread = answered.last_chat_seq - answered.last_read_seq;
  const bool is_counted = answered.last_read_seq >= 0;
  counted_unseen_ = is_counted ? std::max(0, unread - answered.unread_count) : 0;
  // The server may not know yet how far the user has read.
  ForgetUnseen(answered.last_read_seq, last_read_seq);
  RecountUnread();
}

void ChatSession::ForgetUnseen(int32_t from, int32_t to) {
  const auto seen = std::ranges::count_if(chat_list, [=](const auto& chat) {
    return chat->seq > from && chat->seq <= to && !chat->is_local && CountsAsUnread(*chat);
  });
  const int32_t left = counted_unseen_ - (to - from - static_cast<int32_t>(seen));
  counted_unseen_ = to < counted_seq_ ? std::max(0, left) : 0;
}

void ChatSession::SetUserLastChat(const std::string& user_id, const std::string& chat_id) {
  const auto place = std::ranges::lower_bound(last_reads, user_id, {}, IdentityOf);
  const bool is_known = place != last_reads.end() && (*place)->user_id == user_id;
  const RefPtr<UserLastChat> member = is_known ? *place : MakeRef<UserLastChat>();
  if (!is_known) {
    member->user_id = user_id;
    last_reads.AddById(member);
  }
  if (member->last_chat_id >= chat_id) return;
  const std::string behind = std::exchange(member->last_chat_id, chat_id);
  if (user_id == GetGameCenter()->GetUid()) return;
  // A large room has many readers at once, so not all marks are counted for each of them.
  const auto first = std::ranges::upper_bound(chat_list, behind, {}, IdentityOf);
  const auto last = std::ranges::upper_bound(first, chat_list.end(), chat_id, {}, IdentityOf);
  for (const RefPtr<Chat>& chat : std::ranges::subrange(first, last)) {
    if (IsOwn(*chat)) chat->read_count = std::max(chat->read_count, ++chat->read_marks);
  }
}

void ChatSession::RecountReadCounts() {
  const std::string& uid = GetGameCenter()->GetUid();
  std::vector<std::string_view> read_ids;
  for (const RefPtr<UserLastChat>& member : last_reads) {
    if (member->user_id != uid) read_ids.push_back(member->last_chat_id);
  }
  std::ranges::sort(read_ids);
  for (const RefPtr<Chat>& chat : chat_list) {
    if (!IsOwn(*chat)) continue;
    const auto readers = std::ranges::lower_bound(read_ids, std::string_view(chat->id));
    chat->read_marks = static_cast<int32_t>(read_ids.end() - readers);
    chat->read_count = std::max(chat->read_count, chat->read_marks);
  }
}

void ChatSession::MarkReadUpTo(const std::string& chat_id) {
  // Nobody else knows of a local chat; its id is that of the one before it and a blank.
  const std::string id = chat_id.substr(0, chat_id.find(' '));
  const auto seen = std::ranges::lower_bound(chat_list, id, {}, IdentityOf);
  if (seen == chat_list.end() || (*seen)->id != id) {
    last_read_chat = std::max(last_read_chat, id);
    return;
  }
  // The mark goes on past chats of which nothing is seen: removed ones, and those of blocked
  // people.
  const auto next = std::find_if_not(seen + 1, chat_list.end(),
                                     [](const auto& chat) { return chat->IsHidden(); });
  const Chat& last = **(next - 1);
  if (last.id <= last_read_chat) return;
  TakeReadMark(last.id, last.seq);
  GetGameCenter()->SendChatRead(*this, last);
}

void ChatSession::TakeReadMark(const std::string& chat_id, int32_t seq) {
  if (chat_id <= last_read_chat) return;
  last_read_chat = chat_id;
  seq = std::max(last_read_seq, seq);
  ForgetUnseen(std::exchange(last_read_seq, seq), seq);
  RecountUnread();
}

bool ChatSession::IsNew(const Chat& chat) const {
  return chat.seq > last_read_seq && !chat.is_seen && CountsAsUnread(chat);
}

bool ChatSession::HasNewsBehind(const Chat& chat) const {
  if (unread_count == 0 || chat_list.empty()) return false;
  if (chat_list.At(chat_list.size() - 1)->seq < last_chat_seq) return true;
  const int32_t known_seq = std::max(chat.seq, last_read_seq);
  const auto is_behind = [=](const auto& other) { return other->seq > known_seq; };
  return std::ranges::any_of(chat_list | std::views::reverse | std::views::take_while(is_behind),
                             [this](const auto& other) { return IsNew(*other); });
}

void ChatSession::SetShared(const std::string& chat_id, bool shared) {
  const RefPtr<Chat> chat = FindChat(chat_id);
  if (chat) chat->shared = shared;
  chat_list.MarkChanged();
  if (!shared) {
    shared_chats.RemoveById(chat_id);
  } else if (chat && !shared_chats.FindById(chat_id)) {
    shared_chats.AddById(chat);
  }
}

void ChatSession::AfterRead(const DocNode& node) {
  if (node.Find("chat_list")) chat_list.SortById(/*ascending=*/true);
}

std::string ChatSession::GetChatIdBeforeGap() const {
  const Chat* before = nullptr;
  for (const RefPtr<Chat>& chat : chat_list) {
    if (chat->is_local) continue;
    if (before && int64_t{chat->seq} - before->seq > 1) break;
    before = chat.get();
  }
  return before ? before->id : "";
}

size_t ChatSession::FindStretch(const std::string& chat_id) const {
  const auto place = std::ranges::lower_bound(chat_list, chat_id, {}, IdentityOf);
  size_t index = place - chat_list.begin();
  if (index == chat_list.size() && index > 0) --index;
  while (index > 0 && !HasGapBetween(*chat_list.At(index - 1), *chat_list.At(index))) --index;
  return index;
}

bool ChatSession::KnowsWhereToReadOn() const {
  if (chat_list.empty()) return false;
  if (unread_count == 0) {
    return last_chat_seq - chat_list.At(chat_list.size() - 1)->seq < Page().max_count;
  }
  return last_read_chat.empty() ? chat_list.At(0)->seq <= 1 : bool(FindChat(last_read_chat));
}

void ChatSession::DropOthers(const std::string& first, const std::string& last) {
  TakeUnreadCount(*this);  // what stays doesn't tell how many are unread
  chat_list.RemoveIf([&](const Chat& chat) { return chat.id < first || chat.id > last; });
}

bool ChatFxEvent::MatchesText(std::string_view text) const {
  return std::ranges::any_of(keywords, [=](const std::string& keyword) {
    return text.find(keyword) != std::string_view::npos;
  });
}

bool ChatFxEvent::IsActiveNow() const {
  return IsTimeInRange(LocalTimeNow(), start_time, end_time);
}

}  // namespace quorli
