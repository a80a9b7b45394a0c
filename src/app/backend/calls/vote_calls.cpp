#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/post.h"
#include "kit/base/date_time.h"

namespace quorli {
namespace {

using enum UIEventId;

}  // namespace

CallHandle GameCenter::getVoteEventList(const Channel* channel, const std::string& vote_id,
                                        int32_t max_count) {
  return Ask({"getVoteEventList", kMember, kVoteEventListAnswered},
             {{"channel_sn", channel ? channel->id : ""},
              {"event_sn", vote_id},
              {"max_events", max_count}},
             [this](Answer& answer) { votes.MergeFromNode(answer.node, "list", /*keep=*/true); });
}

CallHandle GameCenter::submitVoteEvent(const VoteEvent& draft) {
  if (submission_ || draft.name.empty() || draft.options.empty()) return {};
  const auto send = [=, this](const std::string& id) {
    ApiParams params{{"channel_sn", draft.channel_id},
                     {"event_sn", id},
                     {"name", draft.name},
                     {"expired_time", draft.expired_time},
                     {"start_time", draft.start_time},
                     {"end_time", draft.end_time},
                     {"multi_vote", draft.multi_vote},
                     {"notif_status", draft.notif_status}};
    for (size_t i = 0; i < draft.options.size(); ++i) {
      params.emplace_back("option" + std::to_string(i + 1), draft.options.At(i)->text);
    }
    return Submit({"submitVoteEvent", kMember | kBusy, kSubmitVoteEventAnswered}, params,
                  [this](Answer& answer) {
                    const DocNode* node = answer.node.Find("event");
                    if (node) answer.data = votes.Take(*node);
                  });
  };
  // Older votes of the same name may not have been fetched yet. Clocks may differ by an hour.
  const auto is_same = [=, this, start = AddSeconds(LocalTimeNow(), -3600)](const VoteEvent& vote) {
    return vote.creator == GetUid() && vote.channel_id == draft.channel_id &&
           vote.name == draft.name && IsEarlier(start, vote.create_time);
  };
  const RefPtr<Channel> channel = channels.FindById(draft.channel_id);
  return attempts_.Make(
      draft.id,
      {"vote " + draft.channel_id + ' ' + draft.name,
       [=, this] { return getVoteEventList(channel.get(), "", 0); }, FindNew(votes, is_same)},
      send);
}

CallHandle GameCenter::vote(const VoteEvent& vote, const std::vector<RefPtr<VoteOption>>& options) {
  ApiParams params{{"channel_sn", vote.channel_id}, {"event_sn", vote.id}};
  for (size_t i = 0; i < options.size(); ++i) {
    params.emplace_back("option_sn" + std::to_string(i + 1), options[i]->id);
  }
  return Ask({"vote", kMember | kBusy, kVoteAnswered}, params);
}

CallHandle GameCenter::getVoteResultList(const VoteEvent& vote, int32_t max_count,
                                         const std::string& first_uid) {
  return FillFor(vote_results, vote.id, {"getVoteResultList", kMember, kVoteResultListAnswered},
                 {{"event_sn", vote.id}, {"first_uid", first_uid}, {"max_count", max_count}},
                 [=, this](Answer& answer) {
                   vote_results.MergeFromNode(answer.node, "list", /*keep=*/!first_uid.empty());
                 });
}

}  // namespace quorli
