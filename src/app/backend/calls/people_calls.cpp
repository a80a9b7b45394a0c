// Other people: whom the user blocks or looks for, and the ones behind the program.

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::blockUser(const std::string& uid) {
  return Ask({"blockUser", kMember | kBusy, kBlockUserAnswered}, {{"target_uid", uid}},
             [this](Answer& answer) {
               TakeBlockedUser(answer, blocked_users);
               ApplyBlockedUsers();
               blocked_users.MakeDue();  // answers to two changes may overtake each other
               chat_sessions.MakeDue();
             });
}

// Somebody without a uid would stand for everybody who has none.
void GameCenter::TakeBlockedUser(const Answer& answer, GCArray<UserDataLite>& list) {
  const DocNode* const target = answer.node.Find("target");
  const DocNode* const uid = target ? target->Find("uid") : nullptr;
  if (uid && !uid->value().empty()) list.Take(*target);
}

CallHandle GameCenter::unblockUser(const std::string& uid) {
  return Ask({"unblockUser", kMember | kBusy, kUnblockUserAnswered}, {{"target_uid", uid}},
             [=, this](Answer&) {
               blocked_users.RemoveById(uid);
               ApplyBlockedUsers();
               blocked_users.MakeDue();  // answers to two changes may overtake each other
               chat_sessions.MakeDue();
             });
}

CallHandle GameCenter::getBlockedUserList() {
  return Fill(blocked_users, {"getBlockedUserList", kMember, kBlockedUserListAnswered}, {},
              [this](Answer& answer) {
                blocked_users.MergeFromNode(answer.node, "list", /*keep=*/false);
                ApplyBlockedUsers();
              });
}

CallHandle GameCenter::searchUsers(const Channel& channel, UserSearch type,
                                   const std::string& filter, int32_t start_index,
                                   int32_t page_size) {
  const std::string subject =
      channel.id + ' ' + std::to_string(static_cast<int>(type)) + ' ' + filter;
  return FillFor(users, subject,
                 {"searchUsers", SessionIfAny() | kChecksum | kSignature, kSearchUsersAnswered, 0},
                 {{"channel_sn", channel.id},
                  {"filter", filter},
                  {"start_index", start_index},
                  {"max_users", page_size},
                  {"type", type}},
                 [=, this](Answer& answer) {
                   users.MergeFromNode(answer.node, "user_list", /*keep=*/start_index > 0);
                   answer.data = static_cast<int>(type);
                 });
}

CallHandle GameCenter::sendCustomMail(const std::string& receiver, const std::string& subject,
                                      const std::string& content) {
  return Ask(
      {"sendCustomMail", SessionIfAny() | kChecksum | kSignature | kBusy, kSendCustomMailAnswered},
      {{"content", content},
       {"model", host_.device_model},
       {"currentVersion", QUORLI_VERSION},
       {"os", host_.system_version},
       {"receiver", receiver},
       {"subject", subject},
       {"device_type", kDeviceType},
       {"device_token", GetDeviceToken()},
       {"device_id", host_.device_id}});
}

}  // namespace quorli
