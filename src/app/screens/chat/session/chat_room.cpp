#include "app/screens/chat/session/chat_room.h"

#include <algorithm>
#include <set>
#include <utility>

#include "app/backend/calls/chat_calls.h"
#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"
#include "app/backend/refusals.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "texts/chat.h"

namespace quorli {
ChatRoom::ChatRoom(ChatSessionUI& screen)
    : Conversation(screen, std::make_unique<ChatList>(screen.project(), screen.GetScrollCtrl())) {
  screen.Listen({UIEventId::kChatListChanged, UIEventId::kSendChatAnswered},
                [this](const UIEvent& event) {
                  event.value == kChatRemoved ? chats().Refresh() : chats().TakeNewMessages();
                });
  // A missed relay shows only in the list of rooms.
  screen.Listen(UIEventId::kChatSessionListAnswered, [this](const UIEvent& event) {
    if (event.value == 1 && !ComeBack()) FetchNews();
  });
  screen.Listen(UIEventId::kRefreshRequested, [this] { FetchNews(); });
}

ChatSession* ChatRoom::room() const { return screen_.session().get(); }

// --- Which room ---

// The owner has a private room with each member, and has to be told which one is meant.
bool ChatRoom::MayFindRoom() const {
  const RefPtr<Channel>& channel = screen_.channel();
  return channel && (screen_.kind() == SessionType::kChannelRoom || !channel->IsCreatedByUser());
}

void ChatRoom::FindSubject() {
  if (room() || !MayFindRoom()) return;
  screen_.TakeFoundSession(
      GetGameCenter()->FindChannelChatSession(screen_.channel().get(), screen_.kind()));
}

CallHandle ChatRoom::Join() {
  if (!MayFindRoom()) return {};
  const CallHandle call = joinChat(*GetGameCenter(), *screen_.channel(), screen_.kind(), "",
                                   /*busy=*/!is_offline());
  screen_.AwaitStep(call, [this](const Reply& reply) {
    const auto* const joined = reply.Data<RefPtr<ChatSession>>();
    if (joined && !room()) screen_.SetChatSession(*joined);
  });
  return call;
}

void ChatRoom::OnOpened() {
  if (screen_.IsReturning() && chats().session() == screen_.session()) {
    chats().Refresh();
  } else {
    chats().Open(screen_.session());
  }
  if (room() && room()->is_hidden) setChatSessionHidden(*GetGameCenter(), *room(), false);
  Conversation::OnOpened();
}

// Whoever comes back reads on elsewhere, so only a page of the newest is kept.
void ChatRoom::Reset() {
  Conversation::Reset();
  skips_to_end_ = false;
  skips_to_.clear();
  seconds_at_end_ = 0;
  chats().Open(nullptr);
  if (!room() || room()->chat_list.empty()) return;
  const GCArray<Chat>& all = room()->chat_list;
  const size_t dropped = std::max<ptrdiff_t>(std::ssize(all) - Page().max_count, 0);
  room()->DropOthers(all.At(dropped)->id, kEndOfRoom);
}

std::string ChatRoom::GetTitle() const {
  const RefPtr<Channel>& channel = screen_.channel();
  if (!channel) return GetText(Text::Chats);
  switch (screen_.kind()) {
    case SessionType::kChannelRoom:
      return channel->name + GetText(Text::Chats);
    case SessionType::kOwnerRoom: {
      const bool is_owner = room() && room()->creator != GetGameCenter()->GetUid();
      return GetText(Text::PrivateChat) + " " + (is_owner ? room()->name : channel->owner->name);
    }
    case SessionType::kScheduleRoom: {
      const RefPtr<Schedule> schedule = screen_.FindScheduleOfSession();
      return (schedule ? schedule->name : channel->name) + GetText(Text::Classroom);
    }
  }
  return "";
}

// The store has new records for a room from which the user was removed and is let in again, and the
// first one for a room that was closed to them.
bool ChatRoom::ComeBack() {
  const GameCenter& store = *GetGameCenter();
  const RefPtr<ChatSession> current =
      room()          ? store.chat_sessions.FindById(room()->id)
      : MayFindRoom() ? store.FindChannelChatSession(screen_.channel().get(), screen_.kind())
                      : nullptr;
  const RefPtr<Channel> channel = current ? store.channels.FindById(current->channel_id) : nullptr;
  if (!channel || current == screen_.session()) return false;
  screen_.SetChannel(channel);
  if (screen_.session() != current) screen_.SetChatSession(current);
  return true;
}

// --- Its chats ---

// Without a room, joining takes the place of fetching: it is waited for and retried alike.
CallHandle ChatRoom::Fetch(const Page& page, bool is_jump) {
  const RefPtr<ChatSession> room = screen_.session();
  if (!room) return Join();
  const bool is_whole =
      page.last_id.empty() && (page.first_id.empty() || page.first_id == GetOldestId());
  const bool was_outdated = is_whole && std::exchange(room->chat_list.is_outdated, false);
  const CallHandle call =
      getChatList(*GetGameCenter(), *room, {.page = page, .options = is_jump ? kJumpToChat : 0});
  if (was_outdated)
    call.Then([room](const Reply& reply) { room->chat_list.is_outdated |= !reply.ok(); });
  return call;
}

std::string ChatRoom::GetOldestId() const {
  return chats().first_chat() ? chats().first_chat()->id : "";
}

void ChatRoom::FetchNews() {
  if (!room()) {
    // Asked again only when the user has been muted, or may speak again.
    const bool is_muted = screen_.channel() && screen_.channel()->is_muted;
    if (AskOnce(is_muted ? "room while muted" : "room")) FetchPage({});
    return;
  }
  const bool is_outdated = room()->chat_list.is_outdated;
  if (is_outdated) {
    chats().KeepPageInView();
    AskOnce("");  // what was above may be asked for again
  }
  if (chats().is_waiting()) {
    const bool is_near = room()->last_chat_seq - room()->last_read_seq < Page().max_count;
    if (!target_id().empty()) return FetchAround(target_id());
    return is_near ? FetchPage({}) : FetchAround(chats().place());
  }
  const RefPtr<Chat>& known = is_outdated ? chats().first_chat() : chats().last_chat();
  FetchPage(known ? Page{.first_id = known->id} : Page());
}

void ChatRoom::FetchAround(const std::string& id) {
  if (id == kEndOfRoom) return FetchPage({});
  FetchPage({.last_id = id}, /*is_jump=*/true);
  FetchPage({.first_id = id}, /*is_jump=*/true);
}

// Without a line, whoever has gone to the end sees what is there.
void ChatRoom::OnPagesAwaited(bool have_come) {
  if (have_come || chats().place() == kEndOfRoom) chats().StopWaiting();
}

// Before the user gets there. What can't be fetched is asked for once.
void ChatRoom::FetchMissing() {
  if (!room() || chats().is_waiting()) return;
  if (chats().IsNearTop() && chats().LacksOlder()) return FetchOlder();
  if (!chats().IsNearEnd() || !chats().LacksNewer()) return;
  const std::string& last = chats().last_chat()->id;
  if (AskOnce(last + " " + std::to_string(room()->last_chat_seq))) FetchPage({.first_id = last});
}

// --- Showing one of them ---

void ChatRoom::Show(const std::string& id, MessageList::Motion motion) {
  chats().SetSeen("");
  skips_to_.clear();
  // Whoever has looked up something old comes back to where they read on, and from there to the
  // end.
  if (id.empty() && IsLookingBack()) return Conversation::Show(room()->last_read_chat, motion);
  // What lies above a place to which they were led stays unread.
  skips_to_end_ = id.empty() && (!chats().GetLastInView() || chats().ShowsWhereToReadOn());
  id.empty() && chats().LacksNewer() ? GoToNewest() : Conversation::Show(id, motion);
}

// Whether all that is in view is older than what they have yet to read.
bool ChatRoom::IsLookingBack() const {
  const auto is_older = [this](const MessageItem& row) {
    return !row.outgoing && row.GetLastId() < room()->last_read_chat;
  };
  return chats().GetLastInView() && room()->unread_count > 0 &&
         std::ranges::all_of(chats().GetItemsInView(), is_older);
}

// Nobody should miss what is meant for them on the way to the end.
void ChatRoom::ShowNext() {
  const std::string mention = IsLookingBack() ? "" : FindMentionBelow();
  const bool is_reading_on = !mention.empty() && chats().ShowsWhereToReadOn();
  Show(mention, MessageList::Motion::kScroll);
  if (is_reading_on) skips_to_ = mention;
}

// The next message that names or quotes the user, and that they haven't seen yet. Of somebody's
// answers there is only one notification, and of what isn't loaded there are only notifications.
std::string ChatRoom::FindMentionBelow() const {
  const MessageItem* const last = room() ? list().GetLastInView() : nullptr;
  if (!last) return "";
  const GameCenter& store = *GetGameCenter();
  std::set<std::string> mentions;
  for (const RefPtr<Notification>& notice : store.notifications) {
    if (notice->status != NotificationStatus::kUnread || !notice->IsMention()) continue;
    if (store.FindRoomOf(*notice) != screen_.session()) continue;
    const RefPtr<Chat> chat = room()->FindChat(notice->content_id);
    if (!chat || !chat->IsHidden()) mentions.insert(notice->content_id);
  }
  for (const RefPtr<Chat>& chat : room()->chat_list) {
    if (room()->IsNew(*chat) && store.IsMentioned(*chat)) mentions.insert(chat->id);
  }
  const auto next = mentions.upper_bound(last->record->id);
  return next == mentions.end() ? "" : *next;
}

bool ChatRoom::HasNewsBelow() const {
  const MessageItem* const last = room() ? list().GetLastInView() : nullptr;
  return last && room()->HasNewsBehind(*last->record.chat);
}

void ChatRoom::GoToNewest() {
  chats().SetSeen("");
  chats().WaitFor(kEndOfRoom);
  Conversation::OnOpened();
}

// It may be loaded without being listed, beyond a gap.
MessageItem* ChatRoom::Find(const std::string& id) {
  MessageItem* const listed = list().Find(id);
  const RefPtr<Chat> chat = room() && !listed ? room()->FindChat(id) : nullptr;
  if (!chat || chat->IsHidden()) return listed;
  const RefPtr<Chat> root = chat->root_id.empty() ? chat : room()->FindChat(chat->root_id);
  if (!root || root->IsHidden()) return nullptr;
  chats().ListAround(id);
  return list().Find(id);
}

bool ChatRoom::FetchTarget(const std::string& id) {
  if (!room() || !AskOnce(id)) return false;
  FetchAround(id);
  return true;
}

NoDataMessage ChatRoom::ExplainEmptiness() const {
  const auto* const composer = screen_.FindPart<Composer>();
  const bool may_write = composer && composer->MayWrite();
  return {"empty_messages", GetText(Text::NoMessages),
          may_write ? GetText(Text::NoMessagesHint) : ""};
}

// An answer leaves the rest unread, so that one can read on there. Whoever then stays at the end
// has done with it.
void ChatRoom::MarkReadUpTo(const std::string& newest, float seconds) {
  constexpr float kSecondsUntilDone = 30;
  if (!room()) return;
  const std::string& id = std::min(newest, chats().last_chat()->id);  // not past a gap
  chats().SetSeen(id);
  if (!skips_to_.empty() && id >= skips_to_) room()->MarkReadUpTo(std::exchange(skips_to_, ""));
  if (room()->unread_count > 0 && chats().FollowsEnd()) {
    seconds_at_end_ += seconds;
  } else {
    skips_to_end_ = false;
    seconds_at_end_ = 0;
  }
  const bool is_done = (skips_to_end_ || seconds_at_end_ > kSecondsUntilDone) && chats().IsAtEnd();
  if (is_done || chats().ShowsWhereToReadOn()) room()->MarkReadUpTo(id);
}

std::string ChatRoom::GetPinnedId() const { return room() ? room()->pinned_chat_id : ""; }

CallHandle ChatRoom::Pin(const MessageRecord& record) {
  return room() ? setPinnedChat(*GetGameCenter(), *room(), record.chat.get()) : CallHandle();
}

void ChatRoom::Send(const ChatMessageDraft& draft) {
  if (!room()) return;
  const OutboxAddress address = OutboxAddress::Of(*room());
  std::vector<OutboxEntry> entries = MakeEntries(address, draft);
  if (const MessageRecord quoted = screen_.FindPart<Composer>()->TakeQuote()) {
    OutboxEntry& first = entries.front();
    static_cast<Chat&>(*first.record).reply_chat = quoted.chat;
    static_cast<Chat&>(*first.record).reply_post = quoted.post;
    if (first.tagged_users.empty()) first.tagged_users.push_back(quoted.author().uid);
  }
  screen_.Await(GetGameCenter()->outbox().Send(address, std::move(entries)),
                [this](const Reply& reply) {
                  if (reply.ok()) return;
                  const bool is_muted = reply.Is(SendChatRefusal::kMuted);
                  is_muted ? screen_.Tell(Text::MayNotWrite)
                           : screen_.ShowNotice(ExplainFailure(reply, Text::NotSent));
                });
  chats().MarkUnread();
  chats().TakeNewMessages();
  // On its way to the end the list doesn't stop at what is new.
  if (chats().last_chat()) chats().SetSeen(chats().last_chat()->id);
  constexpr auto kScroll = MessageList::Motion::kScroll;
  chats().KeepsUp() ? chats().ShowEnd(kScroll) : GoToNewest();
}

}  // namespace quorli
