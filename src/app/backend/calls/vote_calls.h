#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Votes.
CallHandle getVoteEventList(GameCenter& store, const Channel* channel, const std::string& vote_id,
                            int32_t max_count);
// `on_stored` also runs when that becomes known only after the call has ended in doubt.
using VoteHandler = std::function<void(const RefPtr<VoteEvent>& stored)>;
CallHandle submitVoteEvent(GameCenter& store, const VoteEvent& draft, VoteHandler on_stored = {});
CallHandle vote(GameCenter& store, const VoteEvent& vote,
                const std::vector<RefPtr<VoteOption>>& options);
CallHandle getVoteResultList(GameCenter& store, const VoteEvent& vote, int32_t max_count,
                             const std::string& first_uid);

}  // namespace quorli
