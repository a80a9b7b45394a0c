// Labels of channels, and the effects that words in a chat set off.

#include "app/backend/calls/hash_tag_calls.h"

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle getHashTagList(GameCenter& store, const std::string& channel_id) {
  const RefPtr<Channel> asked = store.channels.FindById(channel_id);  // null for all
  // The list to fill belongs to the channel, so the lambda holds the channel too and the pointer
  // stays good until the answer. The owner inside the loop is another variable, the id of the
  // tag's channel.
  return store.Ask({.name = "getHashTagList",
                    .event = kHashTagListAnswered,
                    .list = asked ? &asked->hashtag_list : nullptr},
                   {{"channel_sn", channel_id}}, [=, &store, owner = asked](Answer& answer) {
                     // Labels of all channels come in one list.
                     for (DocNode& tag : answer.node.children()) {
                       if (tag.name() != "list") continue;
                       std::string owner = channel_id;
                       if (owner.empty()) tag.ReadField("channel_id", owner);
                       // Renaming sorts the shared list by channel, as the merge below picks nodes
                       // by name: a node "list" with channel_id 12 becomes "12" and is then read
                       // by channel 12 alone. If one channel was asked for, its id names them all.
                       tag.set_name(owner);
                     }
                     for (const RefPtr<Channel>& channel : store.channels) {
                       // With keep false, merging a channel that wasn't asked for would find no
                       // nodes of its name and empty its labels.
                       if (!channel_id.empty() && channel->id != channel_id) continue;
                       channel->hashtag_list.MergeFromNode(answer.node, channel->id,
                                                           /*keep=*/false);
                     }
                   });
}

CallHandle submitHashTag(GameCenter& store, const Channel& channel, const HashTag& tag) {
  return store.Ask(
      {"submitHashTag", kMember | kChange, kSubmitHashTagAnswered},
      {{"channel_sn", channel.id}, {"tag_sn", tag.id}, {"text", tag.text}, {"seq", tag.seq}},
      [&store](Answer& answer) {
        const DocNode* node = answer.node.Find("tag");
        const RefPtr<Channel> known = store.channels.FindById(answer.Sent("channel_sn"));
        if (node && known) known->hashtag_list.Take(*node);
        // After a repeat the one tag in the answer may not tell the whole state, so the channel's
        // labels are fetched again.
        if (answer.is_repeated) getHashTagList(store, answer.Sent("channel_sn"));
      });
}

CallHandle removeHashTag(GameCenter& store, const Channel& channel, const HashTag& tag) {
  return store.Ask({"removeHashTag", kMember | kChange, kRemoveHashTagAnswered},
                   {{"channel_sn", channel.id}, {"tag_sn", tag.id}}, [&store](Answer& answer) {
                     const RefPtr<Channel> known =
                         store.channels.FindById(answer.Sent("channel_sn"));
                     // The ids come from the request, as the channel and tag passed in needn't
                     // outlive the call.
                     if (known) known->hashtag_list.RemoveById(answer.Sent("tag_sn"));
                   });
}

CallHandle getChatFxEventList(GameCenter& store, bool only_when_due) {
  // While the list is fresh no request goes out, and the caller gets an empty handle.
  if (only_when_due && store.chat_effects.IsFresh()) return {};
  return store.Fill(store.chat_effects,
                    {"getChatFxEventList", kSignature | kInBackground, kChatFxEventListAnswered},
                    {}, [&store](Answer& answer) {
                      store.chat_effects.MergeFromNode(answer.node, "list", /*keep=*/false);
                    });
}

}  // namespace quorli
