#pragma once

#include <string>
#include <string_view>

#include "app/backend/records/post.h"

namespace quorli {

// The id of the vote that a message is about; empty for other messages.
std::string_view FindVoteId(std::string_view markup);

// A vote as its message shows it: the options, and how many have chosen each.
std::string BuildVoteMarkup(const VoteEvent& vote, bool is_own);

}  // namespace quorli
