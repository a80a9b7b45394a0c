/*
 * Turns what the user does with channels into server calls and writes the answers into the shared
 * GameCenter store. A function hands over the call's traits, event and parameters, mostly with a
 * lambda that runs later, when the answer is there. The arguments may be gone by then, so the
 * lambdas find a record again by the id that was sent, or hold a counted reference. An empty
 * handle comes back where no call was made. What other members must hear of is relayed after the
 * store has taken the change.
 */
#include "app/backend/calls/channel_calls.h"

#include <string>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/server_time.h"

namespace quorli {
namespace {

using enum UIEventId;

// A search finds the user's own channels too, and knows more than what is stored.
void ReadOwnChannels(GameCenter& store, const DocNode& answer) {
  // Children without an id, or with an id that no stored channel has, are passed over, so this
  // refreshes known records and adds none.
  for (const DocNode& node : answer.children()) {
    const DocNode* const id = node.Find("id");
    const RefPtr<Channel> own = id ? store.channels.FindById(id->value()) : nullptr;
    if (own) own->ReadNode(node);
  }
}

}  // namespace

CallHandle searchChannels(GameCenter& store, const std::string& filter, bool is_serial,
                          bool has_joined) {
  GCArray<Channel>& list = has_joined ? store.channels : store.channel_search;
  // The subject tells one search from another: the filter 42 gives "42" as plain text but "serial
  // 42" as a serial, so the two don't pass for the same search.
  return store.FillFor(
      list, is_serial ? "serial " + filter : filter,
      {"searchChannels", store.SessionIfAny() | kSignature, kChannelListChanged, has_joined},
      {{"filter", filter},
       {"is_serial", is_serial},
       {"has_joined", has_joined},
       {"has_hidden", store.hosted}},
      [&store, &list, has_joined](Answer& answer) {
        list.MergeFromNode(answer.node, "channel_list", /*keep=*/false);
        if (!has_joined) ReadOwnChannels(store, answer.node);
        // Must follow the merge, which may have dropped channels whose posts are still stored.
        if (has_joined) store.PurgeOrphanPosts();
      });
}

CallHandle getChannelRankList(GameCenter& store, bool only_when_due) {
  if (only_when_due && store.channel_ranks.IsFresh()) return {};
  return store.Fill(
      store.channel_ranks, {"getChannelRankList", kSignature, kChannelRankListAnswered}, {},
      [&store](Answer& answer) {
        store.channel_ranks.MergeFromNode(answer.node, "channel_list", /*keep=*/false);
      });
}

CallHandle joinChannel(GameCenter& store, const std::string& channel_id,
                       const std::string& join_answer, const std::string& image_url) {
  return store.Ask({"joinChannel", kMember | kChange, kJoinChannelAnswered},
                   {{"channel_sn", channel_id},
                    ApiParam::IfAny("join_answer", join_answer),
                    ApiParam::IfAny("join_image", image_url)},
                   [&store](Answer& answer) {
                     // The channel is taken in before the chat is relayed. Both parts are
                     // optional: without a channel node answer.data stays as it was, and a chat is
                     // still passed on.
                     if (const DocNode* node = answer.node.Find("channel")) {
                       answer.data = store.channels.Take(*node);
                     }
                     const DocNode* const chat = answer.node.Find("chat");
                     if (chat) store.RelayChat(*chat);
                   });
}

CallHandle leaveChannel(GameCenter& store, const Channel& channel) {
  return store.Ask({"leaveChannel", kMember | kChange, kLeaveChannelAnswered},
                   {{"channel_sn", channel.id}}, [&store](Answer& answer) {
                     // The channel goes first. In the other order its posts would still have their
                     // channel when the purge runs.
                     store.channels.RemoveById(answer.Sent("channel_sn"));
                     store.PurgeOrphanPosts();
                   });
}

CallHandle pinChannel(GameCenter& store, const Channel& channel, bool pinned) {
  return store.Ask({"pinChannel", kMember | kChange, kPinChannelAnswered},
                   {{"channel_sn", channel.id}, {"flag", pinned}}, [&store](Answer& answer) {
                     const RefPtr<Channel> known =
                         store.channels.FindById(answer.Sent("channel_sn"));
                     if (!known) return;
                     const DocNode* const time = answer.node.Find("pin_time");
                     // The server's time is kept rather than the local clock's. An answer without
                     // pin_time resets the field to a zeroed tm, so that an old pin time can't
                     // linger.
                     known->pin_time = time ? ReadServerTime(time->value()) : std::tm();
                     store.channels.MarkChanged();
                   });
}

CallHandle setChannelNotifStatus(GameCenter& store, const Channel& channel, bool on) {
  // The last text names the channel but not the new state, so switching channel 7 on and then off
  // gives "notices of 7" both times.
  return store.Ask({"setChannelNotifStatus",
                    kMember | kOnce,
                    kSetChannelNotifStatusAnswered,
                    {},
                    {},
                    "notices of " + channel.id},
                   {{"channel_sn", channel.id}, {"is_on", on}}, [=, &store](Answer& answer) {
                     const RefPtr<Channel> known =
                         store.channels.FindById(answer.Sent("channel_sn"));
                     if (known) known->notif_status = on;
                     store.channels.MarkChanged();
                   });
}

CallHandle setChannelPersonalInfo(GameCenter& store, const std::string& channel_id,
                                  const std::string& nickname, const std::string& avatar_url) {
  return store.Ask(
      {"setChannelPersonalInfo", kMember | kChange, kSetChannelPersonalInfoAnswered},
      {{"channel_sn", channel_id}, {"nickname", nickname}, {"avatar_url", avatar_url}});
}

CallHandle submitChannel(GameCenter& store, const Channel& draft) {
  // Refused with an empty handle while another submit is under way or when the name is empty, so a
  // second press can't make a second channel.
  if (store.IsSubmitting() || draft.name.empty()) return {};
  return store.Submit({"submitChannel", kMember | kChange, kSubmitChannelAnswered},
                      {{"channel_sn", draft.id},
                       {"name", draft.name},
                       {"text", draft.text},
                       {"image_url", draft.image_path},
                       {"is_public", draft.is_public},
                       {"is_searchable", draft.is_searchable},
                       {"is_hidden", draft.is_hidden},
                       {"auth_type", draft.auth_type},
                       {"price", draft.price},
                       {"pay_type", draft.pay_type},
                       {"auth_bypass_pay", draft.auth_bypass_pay},
                       {"welcome_msg", draft.welcome_msg},
                       {"join_quiz", draft.join_quiz},
                       ApiParam::IfAny("join_passwd", draft.join_passwd),
                       {"wallpaper", draft.wallpaper}},
                      [&store](Answer& answer) {
                        const DocNode* node = answer.node.Find("channel");
                        if (!node) return;
                        // Take gives back the stored record, which becomes the reply's data and
                        // the source of the relayed body. The id thus comes from there, also for a
                        // draft that had none.
                        const RefPtr<Channel> channel = store.channels.Take(*node);
                        answer.data = channel;
                        DocNode body("channel");
                        channel->WriteNode(body, kRelayed);
                        body.WriteField("channel_sn", channel->id);
                        store.RelayToChannel(channel->id, RelayType::kChannel, body);
                      });
}

CallHandle getExAppInfo(GameCenter& store) {
  return store.Ask({"getExAppInfo", kSignature | kBusy, kExAppInfoAnswered}, {},
                   [&store](Answer& answer) {
                     store.ex_apps.MergeFromNode(answer.node, "appinfo_list", /*keep=*/false);
                   });
}

CallHandle getExSubscriptionProducts(GameCenter& store, Channel& channel) {
  // The list being filled is a member of the channel, so the lambda's RefPtr also keeps that list
  // alive until the answer has been handled.
  return store.Fill(
      channel.exapp_products,
      {"getExSubscriptionProducts", kSigned | kBusy, kExSubscriptionProductsAnswered},
      {{"channel_sn", channel.id}}, [&store, asked = RefPtr(&channel)](Answer& answer) {
        // The channel may stand in both lists, or have been replaced there since the call was
        // made, so both are searched by id.
        for (const GCArray<Channel>* list : {&store.channels, &store.channel_search}) {
          const RefPtr<Channel> known = list->FindById(asked->id);
          if (known) known->ReadNode(answer.node);
        }
      });
}

}  // namespace quorli
