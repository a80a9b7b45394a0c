/*
 * Builds the server calls for votes: listing them, saving a draft, casting a ballot and reading
 * the results. Answers are merged into `store.votes` and `store.vote_results`, and callers await
 * the returned handle. Saving takes the vote out of the answer and hands it on as the reply's
 * data; for a repeated answer it also asks for that vote again through the list call.
 */
#include "app/backend/calls/vote_calls.h"

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/post.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

// A null channel sends an empty "channel_sn", so that a vote can be asked for by its id alone, as
// submitVoteEvent does.
CallHandle getVoteEventList(GameCenter& store, const Channel* channel, const std::string& vote_id,
                            int32_t max_count) {
  return store.Ask(
      {.name = "getVoteEventList", .event = kVoteEventListAnswered, .list = &store.votes},
      {{"channel_sn", channel ? channel->id : ""},
       {"event_sn", vote_id},
       {"max_events", max_count}},
      [&store](Answer& answer) { store.votes.MergeFromNode(answer.node, "list", /*keep=*/true); });
}

CallHandle submitVoteEvent(GameCenter& store, const VoteEvent& draft) {
  // The empty handle tells the caller that nothing was sent.
  if (store.IsSubmitting() || draft.name.empty() || draft.options.empty()) return {};
  ApiParams params{{"channel_sn", draft.channel_id},
                   {"event_sn", draft.id},
                   {"name", draft.name},
                   {"expired_time", draft.expired_time},
                   {"start_time", draft.start_time},
                   {"end_time", draft.end_time},
                   {"multi_vote", draft.multi_vote},
                   {"notif_status", draft.notif_status}};
  // Options are numbered from 1 in the draft's order: three of them go as "option1" to "option3".
  for (size_t i = 0; i < draft.options.size(); ++i) {
    params.emplace_back("option" + std::to_string(i + 1), draft.options.At(i)->text);
  }
  return store.Submit({"submitVoteEvent", kMember | kChange, kSubmitVoteEventAnswered}, params,
                      [&store](Answer& answer) {
                        const DocNode* node = answer.node.Find("event");
                        // Without an "event" the store stays as it was, and the reply carries no
                        // vote.
                        if (!node) return;
                        const RefPtr<VoteEvent> vote = store.votes.Take(*node);
                        answer.data = vote;
                        if (answer.is_repeated) getVoteEventList(store, nullptr, vote->id, 1);
                      });
}

CallHandle vote(GameCenter& store, const VoteEvent& vote,
                const std::vector<RefPtr<VoteOption>>& options) {
  ApiParams params{
      {"channel_sn", vote.channel_id}, {"event_sn", vote.id}, {"edition", vote.edition}};
  // The ballot names options by id, where submitVoteEvent sends their texts. The numbers only tell
  // the parameters apart. With no options chosen, none of these are sent.
  for (size_t i = 0; i < options.size(); ++i) {
    params.emplace_back("option_sn" + std::to_string(i + 1), options[i]->id);
  }
  // The last text contains the vote's id, so it differs from one vote to the next.
  return store.Ask({"vote", kMember | kChange, kVoteAnswered, {}, {}, "vote " + vote.id}, params);
}

CallHandle getVoteResultList(GameCenter& store, const VoteEvent& vote, int32_t max_count,
                             const std::string& first_uid) {
  return store.FillFor(
      store.vote_results, vote.id, {"getVoteResultList", kMember, kVoteResultListAnswered},
      {{"event_sn", vote.id}, {"first_uid", first_uid}, {"max_count", max_count}},
      [=, &store](Answer& answer) {
        // An empty `first_uid` asks for the start of the list, which replaces the old results; a
        // later page is added to them.
        store.vote_results.MergeFromNode(answer.node, "list", /*keep=*/!first_uid.empty());
      });
}

}  // namespace quorli
