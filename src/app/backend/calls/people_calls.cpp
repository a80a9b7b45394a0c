// Blocking and finding people, and reports to the makers of the program.

#include "app/backend/calls/people_calls.h"

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"

namespace quorli {
namespace {

using enum UIEventId;

// Fetches the list of blocked people and the rooms anew after a change, even if no answer came: it
// may have been made. Nobody has told the user which messages of a blocked person were recalled or
// shared.
CallHandle LookAgain(GameCenter& store, const CallHandle& call) {
  if (!call) return call;
  call.Then([&store](const Reply&) {
    store.blocked_users.MakeDue();
    store.RefreshRooms();
  });
  return call;
}

}  // namespace

// Somebody without a uid would stand for everybody who has none.
void TakeBlockedUser(const Answer& answer, GCArray<UserDataLite>& list) {
  const DocNode* const target = answer.node.Find("target");
  const DocNode* const uid = target ? target->Find("uid") : nullptr;
  if (uid && !uid->value().empty()) list.Take(*target);
}

CallHandle blockUser(GameCenter& store, const std::string& uid) {
  return LookAgain(store, store.Ask({"blockUser", kMember | kChange, kBlockUserAnswered},
                                    {{"target_uid", uid}}, [&store](Answer& answer) {
                                      TakeBlockedUser(answer, store.blocked_users);
                                      store.ApplyBlockedUsers();
                                    }));
}

CallHandle unblockUser(GameCenter& store, const std::string& uid) {
  return LookAgain(store, store.Ask({"unblockUser", kMember | kChange, kUnblockUserAnswered},
                                    {{"target_uid", uid}}, [=, &store](Answer&) {
                                      store.blocked_users.RemoveById(uid);
                                      store.ApplyBlockedUsers();
                                    }));
}

CallHandle getBlockedUserList(GameCenter& store) {
  return store.Fill(store.blocked_users, {"getBlockedUserList", kMember, kBlockedUserListAnswered},
                    {}, [&store](Answer& answer) {
                      store.blocked_users.MergeFromNode(answer.node, "list", /*keep=*/false);
                      store.ApplyBlockedUsers();
                    });
}

CallHandle searchUsers(GameCenter& store, const Channel& channel, UserSearch type,
                       const std::string& filter, int32_t start_index, int32_t page_size) {
  const std::string subject =
      channel.id + ' ' + std::to_string(static_cast<int>(type)) + ' ' + filter;
  return store.FillFor(
      store.users, subject,
      {"searchUsers", store.SessionIfAny() | kChecksum | kSignature, kSearchUsersAnswered, 0},
      {{"channel_sn", channel.id},
       {"filter", filter},
       {"start_index", start_index},
       {"max_users", page_size},
       {"type", type}},
      [=, &store](Answer& answer) {
        store.users.MergeFromNode(answer.node, "user_list", /*keep=*/start_index > 0);
        answer.data = static_cast<int>(type);
      });
}

CallHandle sendCustomMail(GameCenter& store, const std::string& receiver,
                          const std::string& subject, const std::string& content) {
  return store.Ask({"sendCustomMail", store.SessionIfAny() | kChecksum | kSignature | kChange,
                    kSendCustomMailAnswered},
                   {{"content", content},
                    {"model", store.host().device_model},
                    {"currentVersion", QUORLI_VERSION},
                    {"os", store.host().system_version},
                    {"receiver", receiver},
                    {"subject", subject},
                    {"device_type", kDeviceType},
                    {"device_token", store.GetDeviceToken()},
                    {"device_id", store.host().device_id}});
}

}  // namespace quorli
