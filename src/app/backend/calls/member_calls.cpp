// What a channel's managers do with its members, and the codes that let people in.

#include <initializer_list>
#include <string_view>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"

namespace quorli {
namespace {

using enum UIEventId;

void CopyFields(const DocNode& from, std::initializer_list<std::string_view> keys, DocNode& to) {
  for (const std::string_view key : keys) {
    if (const DocNode* field = from.Find(key)) to.WriteField(key, field->value());
  }
}

}  // namespace

// The member's own client learns from it where they stand now.
void GameCenter::RelayMember(const Answer& answer) {
  DocNode body("member");
  body.WriteField("channel_sn", answer.Sent("channel_sn"));
  body.WriteField("target_uid", answer.Sent("target_uid"));
  if (answer.request->GetParam("method")) body.WriteField("method", answer.Sent("method"));
  CopyFields(answer.node, {"is_muted", "is_proxy", "grant_status"}, body);
  if (const DocNode* notice = answer.node.Find("notif")) {
    CopyFields(*notice, {"name", "text"}, body.AddChild("notif"));
  }
  RelayToChannel(answer.Sent("channel_sn"), RelayType::kMember, body);
}

CallHandle GameCenter::handleChannelMember(const Channel& channel, const std::string& uid,
                                           MemberAction action) {
  if (uid.empty()) return {};
  return Ask({"handleChannelMember", kMember | kBusy, kHandleChannelMemberAnswered,
              static_cast<int>(action)},
             {{"channel_sn", channel.id}, {"target_uid", uid}, {"method", action}},
             [=, this](Answer& answer) {
               const RefPtr<Channel> known = channels.FindById(answer.Sent("channel_sn"));
               if (known && action == MemberAction::kMakeOwner) HandOver(*known, uid);
               RelayMember(answer);
             });
}

// The user stays a manager, and their private rooms stay with them.
void GameCenter::HandOver(Channel& channel, const std::string& uid) {
  channel.creator = uid;
  channel.is_proxy = true;
  channels.MarkChanged();
}

CallHandle GameCenter::handleJoinRequest(const Channel& channel, const std::string& uid,
                                         bool accept, const std::string& response) {
  if (uid.empty()) return {};
  return Ask({"handleJoinRequest", kMember | kBusy, kHandleJoinRequestAnswered, -1},
             {{"channel_sn", channel.id},
              {"target_uid", uid},
              {"is_accept", accept},
              {"response", response}},
             [=, this](Answer& answer) {
               answer.data = accept ? 1 : 0;
               RelayMember(answer);
               if (const DocNode* chat = answer.node.Find("chat")) RelayChat(*chat);
             });
}

CallHandle GameCenter::channelBlockUser(const Channel& channel, const std::string& uid) {
  return Ask({"channelBlockUser", kMember | kBusy, kBlockUserAnswered},
             {{"channel_id", channel.id}, {"target_uid", uid}}, [this](Answer& answer) {
               const RefPtr<Channel> known = channels.FindById(answer.Sent("channel_id"));
               if (known) TakeBlockedUser(answer, known->blocked_users);
             });
}

CallHandle GameCenter::channelUnblockUser(const Channel& channel, const std::string& uid) {
  return Ask({"channelUnblockUser", kMember | kBusy, kUnblockUserAnswered},
             {{"channel_id", channel.id}, {"target_uid", uid}}, [=, this](Answer& answer) {
               const RefPtr<Channel> known = channels.FindById(answer.Sent("channel_id"));
               if (known) known->blocked_users.RemoveById(uid);
             });
}

CallHandle GameCenter::getChannelBlockedUserList(const Channel& channel) {
  return Ask({"getChannelBlockedUserList", kMember, kBlockedUserListAnswered},
             {{"channel_id", channel.id}}, [this](Answer& answer) {
               const RefPtr<Channel> known = channels.FindById(answer.Sent("channel_id"));
               if (known) known->blocked_users.MergeFromNode(answer.node, "list", /*keep=*/false);
             });
}

CallHandle GameCenter::generateJoinSerials(const std::string& channel_id, int32_t amount) {
  if (channel_id.empty()) return {};
  const auto ask = [=, this](int32_t amount) {
    return FillFor(join_serials, channel_id,
                   {"generateJoinSerials", kMember | kBusy, kGenerateJoinSerialsAnswered, amount},
                   {{"channel_sn", channel_id}, {"amount", amount}}, [=, this](Answer& answer) {
                     if (const RefPtr<Channel> channel = channels.FindById(channel_id)) {
                       answer.node.ReadField("total", channel->serials_total);
                       answer.node.ReadField("used", channel->serials_used);
                     }
                     join_serials.MergeFromNode(answer.node, "list", /*keep=*/false);
                   });
  };
  if (amount == 0) return ask(0);  // only counts them
  const auto count = [=, this] {
    const RefPtr<Channel> channel = channels.FindById(channel_id);
    return channel ? channel->serials_total : 0;
  };
  const auto find = [=, total = count() + amount] { return count() >= total ? "made" : ""; };
  return attempts_.Make("", {"serials " + channel_id, [=] { return ask(0); }, find},
                        [=, this](const std::string& made) {
                          return made.empty() ? ask(amount)
                                              : getJoinSerialList(channel_id, amount, "");
                        });
}

CallHandle GameCenter::getJoinSerialList(const std::string& channel_id, int32_t max_count,
                                         const std::string& last_id) {
  if (channel_id.empty()) return {};
  return FillFor(join_serials, channel_id, {"getJoinSerialList", kMember, kJoinSerialListAnswered},
                 {{"channel_sn", channel_id},
                  {"max_count", max_count},
                  ApiParam::IfAny("last_serial_id", last_id)},
                 [this](Answer& answer) {
                   join_serials.MergeFromNode(answer.node, "list", /*keep=*/false);
                   SortLatestFirst(join_serials, &JoinSerial::create_time);
                 });
}

}  // namespace quorli
