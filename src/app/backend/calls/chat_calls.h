#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <vector>

#include "app/backend/calls/page.h"
#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

enum ChatListOption : int32_t {
  kJumpToChat = 1,
  kFromSender = 4,   // the filter is a uid
  kSharedChats = 8,  // what stands in the share strip
};

// Chats of a room. With a filter they go into `chat_search`.
struct ChatQuery {
  Page page = {};
  int32_t options = 0;  // of ChatListOption
  std::string filter = {};
};

CallHandle getChatList(GameCenter& store, ChatSession& session, const ChatQuery& query);
// The reply's data is that chat, a RefPtr<Chat>, which goes into no list.
CallHandle getChat(GameCenter& store, const ChatSession& session, const std::string& id);
CallHandle getChatByDate(GameCenter& store, const ChatSession& session, const std::tm& date);
// Into a room, or into a channel whose room is not known. The reply's data is the id of the new
// chat, a std::string.
CallHandle sendChat(GameCenter& store, const Channel* channel, const ChatSession* session,
                    const Chat& draft, const std::vector<std::string>& tagged_uids = {},
                    const std::string& key = {});
// A preview of a link, behind the chat that has it.
CallHandle sendOpenGraphChat(GameCenter& store, const ChatSession& session, const Chat& root,
                             const std::string& link);
CallHandle removeChat(GameCenter& store, const Channel& channel, const Chat& chat);
CallHandle reportChat(GameCenter& store, const Chat& chat, int32_t reason);
CallHandle shareChat(GameCenter& store, const Channel& channel, const Chat& chat, bool shared);
// Null pins none.
CallHandle setPinnedChat(GameCenter& store, const ChatSession& session, const Chat* chat);

}  // namespace quorli
