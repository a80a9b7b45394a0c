#pragma once

#include <cstdint>
#include <string>

#include "app/backend/records/names.h"
#include "app/backend/records/user.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;
struct Answer;

// How `searchUsers` finds people. By a uid it finds that one.
enum class UserSearch : int32_t { kByName = 0, kByUid = 1, kByEmail = 2 };

CallHandle blockUser(GameCenter& store, const std::string& uid);
CallHandle unblockUser(GameCenter& store, const std::string& uid);
CallHandle getBlockedUserList(GameCenter& store);
// Members of a channel, page by page, into `users`.
CallHandle searchUsers(GameCenter& store, const Channel& channel, UserSearch type,
                       const std::string& filter, int32_t start_index, int32_t page_size);
CallHandle sendCustomMail(GameCenter& store, const std::string& receiver,
                          const std::string& subject, const std::string& content);
// Takes in whom an answer names as blocked.
void TakeBlockedUser(const Answer& answer, GCArray<UserDataLite>& list);

}  // namespace quorli
