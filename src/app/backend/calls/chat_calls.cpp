// Chats. The server stores them before the other members hear of them.

#include "app/backend/calls/chat_calls.h"

#include <cstdio>

#include "app/backend/calls/chat_session_calls.h"
#include "app/backend/calls/content_params.h"
#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/post.h"
#include "app/backend/records/server_time.h"
#include "kit/base/string_list.h"
#include "kit/base/text_convert.h"

namespace quorli {
namespace {

using enum UIEventId;

// Runs after an answer for the room's own chat list, once the chats are in. The read marks are
// fetched too, unless the request carried last_chat_sn, and throttled, so a series of answers
// doesn't ask for them again and again.
void FollowChats(GameCenter& store, const RefPtr<ChatSession>& session, const Answer& answer) {
  store.outbox().TakeOutArrived(OutboxAddress::Of(*session));
  if (answer.Sent("last_chat_sn").empty()) getLastChatList(store, session, /*throttled=*/true);
}

// Shared by both calls that send a chat. It works from the server's copy in chat_info: give its id
// to the caller, put the chat into the room, pass it to the members, then see to the read mark and
// the effect. Without chat_info none of this happens.
void TakeSentChat(GameCenter& store, Answer& answer) {
  const RefPtr<ChatSession> session = store.chat_sessions.FindById(answer.Sent("session_sn"));
  const DocNode* node = answer.node.Find("chat_info");
  if (!node) return;
  std::string id;
  node->ReadField("id", id);
  answer.data = id;  // its parts wait for it, also when the user has left the room meanwhile
  if (!session) return;
  auto chat = MakeRef<Chat>(session->channel_id);
  chat->ReadNode(*node);
  // The room's news may have brought it meanwhile, and the user may have removed it already.
  if (const RefPtr<Chat> known = session->FindChat(chat->id)) {
    // The listed record takes the place of the new one, so the steps below use what the room holds
    // and the chat isn't listed twice.
    chat = known;
  } else {
    session->AddChat(chat);
  }

  if (answer.is_repeated) {
    store.outbox().TakeOutArrived(OutboxAddress::Of(*session));
    getChatList(store, *session, {});  // the chat may have been removed since
  }
  store.RelayChat(session->id, *chat);
  // Whoever writes in a room has read it, unless a chat is forwarded to one with unread chats.
  if (session->unread_count == 0) session->MarkReadUpTo(chat->id);

  // Only text can set off an effect. It is relayed in a body of its own after the chat, and names
  // the room and the effect but not the chat.
  const auto effect =
      chat->type == ContentType::kText ? store.FindChatFxForText(chat->text) : nullptr;
  if (!effect) return;
  DocNode effect_body("chat_info");
  effect_body.WriteField("session_sn", session->id);
  effect_body.WriteField("chatfx_id", effect->id);
  store.Relay(session->id, RelayType::kChatEffect, effect_body);
}

}  // namespace

// One request serves three uses, and the list, the event and the follow-up must agree. A filter
// wins over kSharedChats: options 8 with a filter is a search, goes into chat_search and has the
// event kChatSearchAnswered. Options 8 alone fills the room's share strip, and with neither the
// room's chat list is filled. Signed out, or for a room without an id, no call is made.
CallHandle getChatList(GameCenter& store, ChatSession& session, const ChatQuery& query) {
  if (!store.IsSignedIn() || session.id.empty()) return {};
  const bool is_search = !query.filter.empty();
  const bool is_shared = query.options & kSharedChats;
  const UIEventId event = is_search   ? kChatSearchAnswered
                          : is_shared ? kSharedChatListChanged
                                      : kChatListChanged;
  const RefPtr<ChatSession> room(&session);
  const ApiCall call{"getChatList", kSession | kSignature, event, room};
  const ApiParams params{{"channel_sn", session.channel_id},
                         {"session_sn", session.id},
                         kChecksum,
                         {"max_chats", query.page.max_count},
                         ApiParam::IfAny("first_chat_sn", query.page.first_id),
                         ApiParam::IfAny("last_chat_sn", query.page.last_id),
                         {"options", query.options},
                         ApiParam::IfAny("filter", query.filter)};
  // The list's change counter is copied now, when the call is made, so that the handler can tell
  // whether the chats changed while it was waiting.
  const auto apply = [=, changes = room->chat_list.changes, &store](Answer& answer) {
    GCArray<Chat>& list = is_search   ? store.chat_search
                          : is_shared ? room->shared_chats
                                      : room->chat_list;
    // Keep is true because an answer brings one page: chats from pages fetched earlier must stay.
    list.MergeFromNode(answer.node, "chat_list", /*keep=*/true,
                       [&] { return MakeRef<Chat>(room->channel_id); });
    // Pages may arrive out of order, so the room's lists are sorted again, lowest id first. Search
    // results keep the order they have.
    if (!is_search) list.SortById(/*ascending=*/true);
    for (const RefPtr<Chat>& chat : list) chat->blocked = store.IsBlocked(*chat);
    if (&list != &room->chat_list) return;
    // Say the counter was 5 when the call went out and is 6 here: the answer may predate the
    // change, so the list is marked outdated. The counts below are still brought up to date with
    // what there is.
    if (list.changes != changes) {
      list.is_outdated = true;
      store.chat_sessions.MakeDue();  // then the open room fetches its chats again
    }
    room->RecountReadCounts();
    room->UpdateLastChat();
    FollowChats(store, room, answer);
  };
  if (!is_search) {
    const CallHandle handle = store.Ask(call, params, apply);
    if (!is_shared) room->chat_list.call = handle;
    return handle;
  }
  // The subject names the room, the options and the filter but not the page: room 7, options 4 and
  // the filter Bob give "7 4 bob". The options matter since the same word can be a uid or a text,
  // and lower case makes Bob and bob one search.
  const std::string subject =
      session.id + ' ' + std::to_string(query.options) + ' ' + LowerAscii(query.filter);
  return store.FillFor(store.chat_search, subject, call, params, apply);
}

CallHandle getChat(GameCenter& store, const ChatSession& session, const std::string& id) {
  // Borrows the list call with a page of one chat, starting at the wanted id.
  return store.Ask({"getChatList", kMembersOnly | kSession | kSignature},
                   {{"channel_sn", session.channel_id},
                    {"session_sn", session.id},
                    kChecksum,
                    {"max_chats", 1},
                    {"first_chat_sn", id},
                    {"options", kJumpToChat}},
                   [=, &store](Answer& answer) {
                     const DocNode* node = answer.node.Find("chat_list");
                     if (!node) return;
                     const auto chat = MakeRef<Chat>(answer.Sent("channel_sn"));
                     chat->ReadNode(*node);
                     chat->blocked = store.IsBlocked(*chat);
                     // If the answer holds another chat than the wanted one, the data stays unset,
                     // so the caller can't take a neighbour for it.
                     if (chat->id == id) answer.data = chat;
                   });
}

CallHandle getChatByDate(GameCenter& store, const ChatSession& session, const std::tm& date) {
  if (session.id.empty()) return {};
  // The user's midnight is written as server time and read back into fields, which gives the
  // server's date and hour for it. With a server nine hours behind, midnight on the 5th becomes
  // 15:00 on the 4th and the text ends in "/04 15:00". In the same zone it is the bare date.
  std::tm midnight = date;
  midnight.tm_hour = midnight.tm_min = midnight.tm_sec = 0;
  std::tm start{};
  ReadDateTime(WriteServerTime(midnight), &start);
  char text[80];
  // A tm counts years from 1900 and months from 0, so 124 and 2 print as 2024/03. The length
  // returned is where the time is added.
  const int length = std::snprintf(text, sizeof text, "%04d/%02d/%02d", start.tm_year + 1900,
                                   start.tm_mon + 1, start.tm_mday);
  // In another time zone, the user's day begins at another hour of the server's.
  if (start.tm_hour + start.tm_min > 0) {
    std::snprintf(text + length, sizeof text - length, " %02d:%02d", start.tm_hour, start.tm_min);
  }
  return store.Ask({"getChatByDate", kMember, kChatByDateAnswered},
                   {{"session_sn", session.id}, {"channel_sn", session.channel_id}, {"date", text}},
                   [](Answer& answer) {
                     const DocNode* node = answer.node.Find("chat");
                     if (!node) return;
                     const auto chat = MakeRef<Chat>(answer.Sent("channel_sn"));
                     chat->ReadNode(*node);
                     answer.data = chat;
                   });
}

CallHandle sendChat(GameCenter& store, const Channel* channel, const ChatSession* session,
                    const Chat& draft, const std::vector<std::string>& tagged_uids,
                    const std::string& key) {
  if (!channel && !session) return {};
  // The parameters stand in three blocks: where to, the content, then replies, root and tags.
  // Tagged users a and b travel as one field, "a,b".
  return store.Ask(
      {"sendChat", kMember | kOnce, kSendChatAnswered, {}, key},
      WithContent({ApiParam::IfAny("channel_sn", channel ? channel->id : ""),
                   ApiParam::IfAny("session_sn", session ? session->id : "")},
                  draft,
                  {ApiParam::IfAny("reply_post_sn", draft.reply_post ? draft.reply_post->id : ""),
                   ApiParam::IfAny("reply_chat_sn", draft.reply_chat ? draft.reply_chat->id : ""),
                   ApiParam::IfAny("root_sn", draft.root_id),
                   ApiParam::IfAny("tag_users", JoinText(tagged_uids, ',')),
                   {"shared", draft.shared}}),
      [&store](Answer& answer) { TakeSentChat(store, answer); });
}

CallHandle sendOpenGraphChat(GameCenter& store, const ChatSession& session, const Chat& root,
                             const std::string& link) {
  return store.Ask({"sendOpenGraphChat", kMember | kOnce, kSendChatAnswered},
                   {{"session_sn", session.id}, {"url", link}, {"root_chat_sn", root.id}},
                   [&store](Answer& answer) { TakeSentChat(store, answer); });
}

CallHandle removeChat(GameCenter& store, const Channel& channel, const Chat& chat) {
  return store.Ask({"removeChat", kMember | kChange, kRemoveChatAnswered, false},
                   {{"chat_sn", chat.id}, {"channel_sn", channel.id}}, [&store](Answer& answer) {
                     const std::string& id = answer.Sent("chat_sn");
                     // No room was sent with the request, so the rooms are tried one by one, and
                     // the first that gives up the chat ends the search. If none has it, nothing
                     // is relayed.
                     for (const RefPtr<ChatSession>& session : store.chat_sessions) {
                       const RefPtr<Chat> removed = session->RemoveChat(id, answer.node);
                       if (!removed) continue;
                       store.chat_sessions.MarkChanged();
                       session->shared_chats.RemoveById(id);
                       DocNode body("chat");
                       body.WriteField("session_sn", session->id);
                       body.WriteField("chat_sn", id);
                       store.Relay(session->id, RelayType::kChatRemoved, body);
                       // True for an original, false for a copy, which has the id of its original
                       // in root_id.
                       answer.data = removed->root_id.empty();
                       return;
                     }
                   });
}

CallHandle reportChat(GameCenter& store, const Chat& chat, int32_t reason) {
  return store.Ask({"reportChat", kMember | kChange, kReportChatAnswered},
                   {{"chat_sn", chat.id}, {"type", reason}}, [=, &store](Answer& answer) {
                     for (const RefPtr<ChatSession>& session : store.chat_sessions) {
                       const RefPtr<Chat> known =
                           session->chat_list.FindById(answer.Sent("chat_sn"));
                       if (!known) continue;
                       known->reported = reason;
                       return;
                     }
                   });
}

// A copy stands in the share strip as what it was copied from.
CallHandle shareChat(GameCenter& store, const Channel& channel, const Chat& chat, bool shared) {
  // For a copy the id of its original is sent: chat 9 with root_id 4 sends 4. The handler reads
  // chat_sn back from the request, so the room and the relay use 4 as well.
  return store.Ask({"shareChat", kMember | kChange, kShareChatAnswered},
                   {{"chat_sn", chat.root_id.empty() ? chat.id : chat.root_id},
                    {"channel_sn", channel.id},
                    {"flag", shared}},
                   [=, &store](Answer& answer) {
                     const std::string& id = answer.Sent("chat_sn");
                     for (const RefPtr<ChatSession>& session : store.chat_sessions) {
                       const bool is_channel_room =
                           session->type == SessionType::kChannelRoom &&
                           session->channel_id == answer.Sent("channel_sn");
                       if (!is_channel_room) continue;
                       session->SetShared(id, shared);
                       DocNode body("chat");
                       body.WriteField("session_sn", session->id);
                       body.WriteField("chat_sn", id);
                       body.WriteField("shared", shared);
                       store.Relay(session->id, RelayType::kShared, body);
                     }
                   });
}

CallHandle setPinnedChat(GameCenter& store, const ChatSession& session, const Chat* chat) {
  return store.Ask(
      {"setPinnedChat", kMember | kChange, kSetPinnedChatAnswered},
      {{"session_sn", session.id}, {"chat_sn", chat ? chat->id : ""}}, [&store](Answer& answer) {
        const RefPtr<ChatSession> known = store.chat_sessions.FindById(answer.Sent("session_sn"));
        // The id that was sent is stored, not one from the answer. Unpinning sends an empty id, so
        // an empty pinned_chat_id means that nothing is pinned.
        if (known) known->pinned_chat_id = answer.Sent("chat_sn");
        store.chat_sessions.MarkChanged();
      });
}

}  // namespace quorli
