#pragma once

#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Rooms: all, or those of a channel.
CallHandle getChatSessionList(GameCenter& store, const Channel* channel);
CallHandle getPublicChatSessionList(GameCenter& store, const std::string& channel_ids,
                                    const std::string& last_read_time);
// Fetches the members' read marks; with `throttled`, at most once a minute.
CallHandle getLastChatList(GameCenter& store, RefPtr<ChatSession> session, bool throttled);
// With `busy` the user sees the spinner.
CallHandle joinChat(GameCenter& store, const Channel& channel, SessionType type,
                    const std::string& peer_uid, bool busy = true);
CallHandle setChatSessionPinned(GameCenter& store, const ChatSession& session, bool pinned);
CallHandle setChatSessionHidden(GameCenter& store, const ChatSession& session, bool hidden);
CallHandle setChatSessionMuted(GameCenter& store, const ChatSession& session, bool muted);

}  // namespace quorli
