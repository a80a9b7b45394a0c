// What a channel's managers do with its members, and the codes that let people in.

#include "app/backend/calls/member_calls.h"

#include <initializer_list>
#include <string_view>

#include "app/backend/calls/people_calls.h"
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

// The member's own client learns from it where they stand now.
void RelayMember(GameCenter& store, const Answer& answer) {
  DocNode body("member");
  body.WriteField("channel_sn", answer.Sent("channel_sn"));
  body.WriteField("target_uid", answer.Sent("target_uid"));
  if (answer.request->GetParam("method")) body.WriteField("method", answer.Sent("method"));
  CopyFields(answer.node, {"is_muted", "is_proxy", "grant_status"}, body);
  if (const DocNode* notice = answer.node.Find("notif")) {
    CopyFields(*notice, {"name", "text"}, body.AddChild("notif"));
  }
  store.RelayToChannel(answer.Sent("channel_sn"), RelayType::kMember, body);
}

// The user stays a manager, and their private rooms stay with them.
void HandOver(GameCenter& store, Channel& channel, const std::string& uid) {
  channel.creator = uid;
  channel.is_proxy = true;
  store.channels.MarkChanged();
}

}  // namespace

CallHandle handleChannelMember(GameCenter& store, const Channel& channel, const std::string& uid,
                               MemberAction action) {
  if (uid.empty()) return {};
  return store.Ask({"handleChannelMember", kMember | kChange, kHandleChannelMemberAnswered,
                    static_cast<int>(action)},
                   {{"channel_sn", channel.id}, {"target_uid", uid}, {"method", action}},
                   [=, &store](Answer& answer) {
                     const RefPtr<Channel> known =
                         store.channels.FindById(answer.Sent("channel_sn"));
                     if (known && action == MemberAction::kMakeOwner) HandOver(store, *known, uid);
                     RelayMember(store, answer);
                   });
}

CallHandle handleJoinRequest(GameCenter& store, const Channel& channel, const std::string& uid,
                             bool accept, const std::string& response) {
  if (uid.empty()) return {};
  return store.Ask({"handleJoinRequest", kMember | kChange, kHandleJoinRequestAnswered, -1},
                   {{"channel_sn", channel.id},
                    {"target_uid", uid},
                    {"is_accept", accept},
                    {"response", response}},
                   [=, &store](Answer& answer) {
                     answer.data = accept ? 1 : 0;
                     RelayMember(store, answer);
                     if (const DocNode* chat = answer.node.Find("chat")) store.RelayChat(*chat);
                   });
}

CallHandle channelBlockUser(GameCenter& store, const Channel& channel, const std::string& uid) {
  return store.Ask({"channelBlockUser", kMember | kChange, kBlockUserAnswered},
                   {{"channel_id", channel.id}, {"target_uid", uid}}, [&store](Answer& answer) {
                     const RefPtr<Channel> known =
                         store.channels.FindById(answer.Sent("channel_id"));
                     if (known) TakeBlockedUser(answer, known->blocked_users);
                   });
}

CallHandle channelUnblockUser(GameCenter& store, const Channel& channel, const std::string& uid) {
  return store.Ask({"channelUnblockUser", kMember | kChange, kUnblockUserAnswered},
                   {{"channel_id", channel.id}, {"target_uid", uid}}, [=, &store](Answer& answer) {
                     const RefPtr<Channel> known =
                         store.channels.FindById(answer.Sent("channel_id"));
                     if (known) known->blocked_users.RemoveById(uid);
                   });
}

CallHandle getChannelBlockedUserList(GameCenter& store, const Channel& channel) {
  const RefPtr<Channel> known = store.channels.FindById(channel.id);
  return store.Ask({.name = "getChannelBlockedUserList",
                    .event = kBlockedUserListAnswered,
                    .list = known ? &known->blocked_users : nullptr},
                   {{"channel_id", channel.id}}, [known](Answer& answer) {
                     if (!known) return;
                     known->blocked_users.MergeFromNode(answer.node, "list", /*keep=*/false);
                   });
}

// With an amount of 0 it only counts them.
CallHandle generateJoinSerials(GameCenter& store, const std::string& channel_id, int32_t amount) {
  if (channel_id.empty()) return {};
  return store.FillFor(store.join_serials, channel_id,
                       {"generateJoinSerials", kMember | (amount > 0 ? kChange : kBusy),
                        kGenerateJoinSerialsAnswered, amount},
                       {{"channel_sn", channel_id}, {"amount", amount}},
                       [=, &store](Answer& answer) {
                         if (const RefPtr<Channel> channel = store.channels.FindById(channel_id)) {
                           answer.node.ReadField("total", channel->serials_total);
                           answer.node.ReadField("used", channel->serials_used);
                         }
                         store.join_serials.MergeFromNode(answer.node, "list", /*keep=*/false);
                       });
}

CallHandle getJoinSerialList(GameCenter& store, const std::string& channel_id, int32_t max_count,
                             const std::string& last_id) {
  if (channel_id.empty()) return {};
  return store.FillFor(store.join_serials, channel_id,
                       {"getJoinSerialList", kMember, kJoinSerialListAnswered},
                       {{"channel_sn", channel_id},
                        {"max_count", max_count},
                        ApiParam::IfAny("last_serial_id", last_id)},
                       [&store](Answer& answer) {
                         store.join_serials.MergeFromNode(answer.node, "list", /*keep=*/false);
                         SortLatestFirst(store.join_serials, &JoinSerial::create_time);
                       });
}

}  // namespace quorli
