// The channels' forums.

#include "app/backend/calls/topic_calls.h"

#include <utility>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/post.h"

namespace quorli {
namespace {

using enum UIEventId;

// The topics at the top of the channel's forum, or the replies to one of them. Null for a channel
// or topic that is not known any more.
GCArray<Topic>* GetTopicListFor(GameCenter& store, const std::string& channel_id,
                                const std::string& root_id) {
  // The result points into the channel or the root topic, so use it at once and don't keep it
  // beyond the handler.
  const RefPtr<Channel> channel = store.channels.FindById(channel_id);
  if (!channel) return nullptr;
  if (root_id.empty()) return &channel->topics;
  // Searches only the topics at the top, so a reply can't serve as the root of further replies.
  const RefPtr<Topic> root = channel->topics.FindById(root_id);
  return root ? &root->replies : nullptr;
}

// Brings the fields of an answer into the stored topic. The ids come from what was sent, while the
// caller passes root_id because not all calls send it. A topic that has gone from its list is
// skipped.
void UpdateTopic(GameCenter& store, const std::string& root_id, const Answer& answer) {
  GCArray<Topic>* const list = GetTopicListFor(store, answer.Sent("channel_sn"), root_id);
  const RefPtr<Topic> topic = list ? list->FindById(answer.Sent("topic_sn")) : nullptr;
  if (!topic) return;
  topic->ReadNode(answer.node);
  list->MarkChanged();
}

}  // namespace

CallHandle getTopicList(GameCenter& store, Channel& channel, Topic* root, const Page& page,
                        bool is_seen) {
  // A page that starts from a known topic is added to the list. Without either id the answer
  // replaces the list.
  const bool keep = !page.first_id.empty() || !page.last_id.empty();
  // The handler uses this reference when the answer comes. Its `owners` hold the channel and the
  // root until then; without them the list could be gone.
  GCArray<Topic>& list = root ? root->replies : channel.topics;
  return store.Fill(list,
                    {"getTopicList", kMembersOnly | kSession | kSignature, kTopicListAnswered},
                    {{"channel_sn", channel.id},
                     {"max_count", page.max_count},
                     ApiParam::IfAny("first_topic_sn", page.first_id),
                     ApiParam::IfAny("last_topic_sn", page.last_id),
                     ApiParam::IfAny("root_topic_sn", root ? root->id : ""),
                     ApiParam::IfAny("is_unseen", is_seen ? "" : "1")},
                    [=, &list, owners = std::pair(RefPtr(&channel), RefPtr(root))](Answer& answer) {
                      list.MergeFromNode(answer.node, "topic_list", keep);
                      const DocNode* const now = answer.node.Find("info");
                      // Replies come with the current state of their root, so it is brought up to
                      // date as well.
                      if (root && now) root->ReadNode(*now);
                    });
}

// An empty draft id makes a new topic, and a filled one changes an existing topic. A filled root
// id makes it a reply.
CallHandle sendTopic(GameCenter& store, const Channel& channel, const Topic& draft) {
  return store.Ask(
      {"sendTopic", kMember | kChange, kSendTopicAnswered},
      {{"channel_sn", channel.id},
       {"type", draft.type},
       {"text", draft.text},
       {"image_url", draft.image_path},
       {"content_url", draft.content},
       ApiParam::IfAny("topic_sn", draft.id),
       ApiParam::IfAny("root_sn", draft.root_id)},
      [&store, is_new = draft.id.empty()](Answer& answer) {
        const DocNode* node = answer.node.Find("info");
        if (!node) return;
        // Read into a topic of its own first, because its root_id decides which list the stored
        // one belongs in.
        Topic sent;
        sent.ReadNode(*node);
        // Set before the list is looked up, so listeners get the id even if the channel is no
        // longer known.
        answer.data = sent.id;
        GCArray<Topic>* list = GetTopicListFor(store, answer.Sent("channel_sn"), sent.root_id);
        const RefPtr<Topic> stored = list ? list->Take(*node) : nullptr;
        // Managers also change what others have written.
        if (stored && is_new) stored->sender = store.UpdateOwnEntry();
        // Only a repeated answer goes on to fetch the list again.
        if (!stored || !answer.is_repeated) return;
        // The answer replaces the list.
        const auto count = static_cast<int32_t>(list->size()) + Page().max_count;
        // Can't be null here: `stored` is set only if the channel was found just above.
        const RefPtr<Channel> known = store.channels.FindById(answer.Sent("channel_sn"));
        getTopicList(store, *known, known->topics.FindById(sent.root_id).get(),
                     {.max_count = count}, /*is_seen=*/false);
      });
}

// A like_type of 0 or more sets a like, and a negative one takes it back.
CallHandle likeTopic(GameCenter& store, const Topic& topic, int32_t like_type) {
  return store.Ask(
      {"likeTopic", kMember | kOnce, kLikeTopicAnswered, {}, {}, "like " + topic.id},
      {{"topic_sn", topic.id}, {"channel_sn", topic.channel_id}, {"like_type", like_type}},
      [=, &store, root_id = topic.root_id](Answer& answer) {
        // Written into the answer before UpdateTopic, which reads the topic from that same node.
        // So 0 gives liked = true and -1 gives false.
        answer.node.WriteField("liked", like_type >= 0);
        UpdateTopic(store, root_id, answer);
      });
}

CallHandle getTopicLikerList(GameCenter& store, const Topic& topic, int32_t max_count,
                             const std::string& first_uid) {
  // The likers of one topic at a time are held, with its id as the key.
  return store.FillFor(store.post_likers, topic.id,
                       {"getTopicLikerList", kMember, kTopicLikerListAnswered},
                       {{"topic_sn", topic.id},
                        {"channel_sn", topic.channel_id},
                        {"first_liker_uid", first_uid},
                        {"max_count", max_count}},
                       [=, &store, root_id = topic.root_id](Answer& answer) {
                         // Without a first_uid the list starts anew; with one, the likers already
                         // there are kept.
                         store.post_likers.MergeFromNode(answer.node, "liker_list",
                                                         /*keep=*/!first_uid.empty());
                         // The same answer also refreshes the topic itself. The handler has its
                         // own copy of root_id, as the caller's topic may be gone.
                         UpdateTopic(store, root_id, answer);
                       });
}

CallHandle removeTopic(GameCenter& store, const Topic& topic) {
  // A topic without an id was never stored by the server, so there is nothing to remove.
  if (topic.id.empty()) return {};
  return store.Ask(
      {"removeTopic", kMember | kChange, kRemoveTopicAnswered, false},
      {{"topic_sn", topic.id}, {"channel_sn", topic.channel_id}, {"root_sn", topic.root_id}},
      [&store](Answer& answer) {
        const std::string& root_id = answer.Sent("root_sn");
        GCArray<Topic>* list = GetTopicListFor(store, answer.Sent("channel_sn"), root_id);
        // Tells listeners whether a topic at the top was removed (true) or a reply (false). Set
        // before the check below, so it holds even if the list is gone.
        answer.data = root_id.empty();
        if (!list) return;
        list->RemoveById(answer.Sent("topic_sn"));
      });
}

}  // namespace quorli
