// Labels of channels, and the effects that words in a chat set off.

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::getHashTagList(const std::string& channel_id) {
  return Ask({"getHashTagList", kMember, kHashTagListAnswered}, {{"channel_sn", channel_id}},
             [=, this](Answer& answer) {
               // Labels of all channels come in one list.
               for (DocNode& tag : answer.node.children()) {
                 if (tag.name() != "list") continue;
                 std::string owner = channel_id;
                 if (owner.empty()) tag.ReadField("channel_id", owner);
                 tag.set_name(owner);
               }
               for (const RefPtr<Channel>& channel : channels) {
                 if (!channel_id.empty() && channel->id != channel_id) continue;
                 channel->hashtag_list.MergeFromNode(answer.node, channel->id, /*keep=*/false);
               }
             });
}

CallHandle GameCenter::submitHashTag(const Channel& channel, const HashTag& tag) {
  const auto get_tags = [this, id = channel.id] {
    const RefPtr<Channel> known = channels.FindById(id);
    return known ? known->hashtag_list.Snapshot() : std::vector<RefPtr<HashTag>>();
  };
  const auto is_same = [text = tag.text](const HashTag& other) { return other.text == text; };
  return attempts_.Make(
      tag.id,
      {"tag " + channel.id + ' ' + tag.text, [this, id = channel.id] { return getHashTagList(id); },
       FindNewAmong(get_tags, is_same)},
      [this, tag, channel_id = channel.id](const std::string& id) {
        return Ask(
            {"submitHashTag", kMember | kBusy, kSubmitHashTagAnswered},
            {{"channel_sn", channel_id}, {"tag_sn", id}, {"text", tag.text}, {"seq", tag.seq}},
            [this](Answer& answer) {
              const DocNode* node = answer.node.Find("tag");
              const RefPtr<Channel> known = channels.FindById(answer.Sent("channel_sn"));
              if (node && known) known->hashtag_list.Take(*node);
            });
      });
}

CallHandle GameCenter::removeHashTag(const Channel& channel, const HashTag& tag) {
  return Ask({"removeHashTag", kMember | kBusy, kRemoveHashTagAnswered},
             {{"channel_sn", channel.id}, {"tag_sn", tag.id}}, [this](Answer& answer) {
               const RefPtr<Channel> known = channels.FindById(answer.Sent("channel_sn"));
               if (known) known->hashtag_list.RemoveById(answer.Sent("tag_sn"));
             });
}

CallHandle GameCenter::getChatFxEventList(bool only_when_due) {
  if (only_when_due && chat_effects.IsFresh()) return {};
  return Fill(
      chat_effects, {"getChatFxEventList", kSignature | kInBackground, kChatFxEventListAnswered},
      {},
      [this](Answer& answer) { chat_effects.MergeFromNode(answer.node, "list", /*keep=*/false); });
}

}  // namespace quorli
