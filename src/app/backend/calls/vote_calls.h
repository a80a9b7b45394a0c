/*
 * Declares the calls that list, save and cast votes and read their results, each returning a
 * handle to await.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Votes.
CallHandle getVoteEventList(GameCenter& store, const Channel* channel, const std::string& vote_id,
                            int32_t max_count);
// Returns an empty handle if the draft lacks a name or options, or while another submission is
// under way.
CallHandle submitVoteEvent(GameCenter& store, const VoteEvent& draft);
CallHandle vote(GameCenter& store, const VoteEvent& vote,
                const std::vector<RefPtr<VoteOption>>& options);
CallHandle getVoteResultList(GameCenter& store, const VoteEvent& vote, int32_t max_count,
                             const std::string& first_uid);

}  // namespace quorli
