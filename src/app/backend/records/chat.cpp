#include "app/backend/records/chat.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "app/backend/game_center.h"
#include "app/backend/host_hooks.h"
#include "app/backend/records/chat_fields.h"
#include "app/backend/records/record_io.h"
#include "kit/base/date_time.h"

namespace quorli {

template class Record<Chat, ContentData>;
template class Record<UserLastChat>;
template class Record<ChatSession, ImageData>;
template class Record<ChatFxEvent>;

void ChatSession::ReadNode(const DocNode& node, RecordScope scope) {
  const auto known = std::tuple(last_chat_seq, last_chat_text, last_chat_time);
  Record::ReadNode(node, scope);
  if (last_chat_seq < std::get<0>(known)) {
    std::tie(last_chat_seq, last_chat_text, last_chat_time) = known;
  }
}

void ChatSession::AddChat(RefPtr<Chat> chat) {
  chat_list.AddById(std::move(chat));
  const RefPtr<Chat> last = chat_list.At(chat_list.size() - 1);
  last_chat_text = last->display_text;
  last_chat_time = last->create_time;
  last_chat_seq = last->seq;
  RecountUnread();
}

RefPtr<Chat> ChatSession::FindChat(const std::string& chat_id) const {
  const auto found = std::ranges::lower_bound(chat_list, chat_id, {},
                                              [](const auto& chat) -> auto& { return chat->id; });
  return found != chat_list.end() && (*found)->id == chat_id ? *found : nullptr;
}

void ChatSession::RecountUnread() {
  if (last_read_seq < 0) return;
  unread_count = std::max(0, last_chat_seq - last_read_seq);
  AppReportUnread(*this);
}

void ChatSession::SetUserLastChat(const std::string& user_id, const std::string& chat_id) {
  RefPtr<UserLastChat> member = last_reads.FindById(user_id);
  if (!member) {
    member = MakeRef<UserLastChat>();
    member->user_id = user_id;
    last_reads.Add(member);
  }
  if (member->last_chat_id >= chat_id) return;
  const std::string behind = std::exchange(member->last_chat_id, chat_id);
  RecountReadCounts(behind, chat_id);
}

void ChatSession::RecountReadCounts() {
  if (!chat_list.empty()) RecountReadCounts("", chat_list.At(chat_list.size() - 1)->id);
}

void ChatSession::RecountReadCounts(const std::string& behind, const std::string& up_to) {
  const std::string& uid = GetGameCenter()->GetUid();
  std::vector<std::string_view> read_ids;
  for (const RefPtr<UserLastChat>& member : last_reads) {
    if (member->user_id != uid) read_ids.push_back(member->last_chat_id);
  }
  std::ranges::sort(read_ids);

  const auto id_of = [](const RefPtr<Chat>& chat) -> const std::string& { return chat->id; };
  const auto first = std::ranges::upper_bound(chat_list, behind, {}, id_of);
  const auto last = std::ranges::upper_bound(first, chat_list.end(), up_to, {}, id_of);
  for (const RefPtr<Chat>& chat : std::ranges::subrange(first, last)) {
    if (chat->sender->uid != uid) continue;
    const auto readers = std::ranges::lower_bound(read_ids, std::string_view(chat->id));
    chat->read_count = static_cast<int32_t>(read_ids.end() - readers);
  }
}

void ChatSession::MarkReadUpTo(const std::string& chat_id) {
  // Nobody else knows of a local chat; its id is that of the one before it and a blank.
  const std::string id = chat_id.substr(0, chat_id.find(' '));
  if (id <= last_read_chat) return;
  last_read_chat = id;
  const RefPtr<Chat> chat = FindChat(id);
  if (!chat) return;
  GetGameCenter()->SendChatRead(*this, *chat);
  last_read_seq = chat->seq;
  RecountUnread();
}

void ChatSession::SetShared(const std::string& chat_id, bool shared) {
  const RefPtr<Chat> chat = chat_list.FindById(chat_id);
  if (chat) chat->shared = shared;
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
  std::string id;
  for (const RefPtr<Chat>& chat : chat_list) {
    if (chat->is_local) continue;
    if (before && chat->seq - before->seq > 1) id = before->id;
    before = chat.get();
  }
  return id.empty() && before ? before->id : id;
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
