#pragma once

#include <ctime>
#include <string>
#include <string_view>

#include "app/backend/records/post.h"
#include "app/screens/chat/messages/message_record.h"

namespace quorli {

// Whether the vote is open and the user hasn't voted yet.
bool MayVote(const VoteEvent& vote);
std::string FormatVoteDate(const std::tm& time);

// The option's number and text, and under it its bar. In a message, addresses and stocks are links.
std::string BuildVoteOption(const VoteEvent& vote, size_t index, bool has_links);
// Icons in the user's own bubbles are darker.
std::string BuildVoteCount(const VoteEvent& vote, bool is_own);

// The text of the message that announces a new vote. It ends with the link.
std::string BuildVoteMessage(const VoteEvent& vote);
std::string BuildVoteLink(std::string_view vote_id);
// What is shown in place of that message once the vote is loaded.
std::string BuildVoteMarkup(const VoteEvent& vote, bool is_own);
// The vote that its maker announces with a message. Null for other messages, and until it is
// loaded.
RefPtr<VoteEvent> FindVote(const MessageRecord& message);
// What a message says when it is found: its text, or that of its vote.
std::string BuildShortText(const MessageRecord& message);

}  // namespace quorli
