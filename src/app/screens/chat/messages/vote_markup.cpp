/*
 * Builds the markup of a vote out of shared pieces: title, numbered options, bars, count and link.
 * BuildVoteMessage writes what announces a vote, without results; FindVote gets from such a
 * message back to the vote by the id in its text, and BuildVoteMarkup then shows it with its
 * counts.
 */
#include "app/screens/chat/messages/vote_markup.h"

#include <algorithm>

#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/backend/records/member_markup.h"
#include "app/core/markup_links.h"
#include "kit/base/date_time.h"
#include "kit/base/documents/doc_node.h"
#include "kit/base/text_table.h"
#include "texts/common.h"
#include "texts/votes.h"

namespace quorli {
namespace {

// The picture of a bar is twice as long as what is shown of it: its left half is full, its right
// half empty.
constexpr const char* kBarPicture = "bar_yellow.png";
constexpr int kBarLength = 370;

// Adds up in 64 bits and caps the sum, as several large counts would overflow an int. A negative
// count adds nothing.
int CountVotes(const VoteEvent& vote) {
  int64_t total = 0;
  for (const RefPtr<VoteOption>& option : vote.options) total += std::max(option->votes, 0);
  return static_cast<int>(std::min<int64_t>(total, INT32_MAX));
}

std::string BuildTitle(const VoteEvent& vote) {
  return GetText(Text::VoteTitle, MarkupLinks(vote.name));
}

std::string BuildOptionText(const VoteEvent& vote, size_t index, bool has_links) {
  const std::string& text = vote.options.At(index)->text;
  return GetText(Text::VoteOption, static_cast<int>(index + 1),
                 has_links ? MarkupLinks(text) : EscapeHtml(text));
}

}  // namespace

bool MayVote(const VoteEvent& vote) {
  return vote.IsOpen() &&
         std::ranges::none_of(vote.options, [](const auto& option) { return option->user_voted; });
}

std::string FormatVoteDate(const std::tm& time) {
  if (!IsTimeSet(time)) return GetText(Text::DateOpen);
  return FormatDay(Text::LongDate, time);
}

std::string BuildVoteOption(const VoteEvent& vote, size_t index, bool has_links) {
  const int votes = std::max(vote.options.At(index)->votes, 0);
  // At least 1, as a vote that nobody has taken part in would otherwise mean a division by 0.
  const int total = std::max(CountVotes(vote), 1);
  // The product needs 64 bits: 370 times 6 million votes is more than an int holds. Shares are
  // rounded down, so three options with one vote each show 33 percent, 99 in all.
  const auto share_of = [&](int64_t whole) { return static_cast<int>(whole * votes / total); };
  // With 3 of 4 votes the bar's share is 277, so the first 370 - 277 = 93 of the picture are
  // skipped: 277 full are left in view, then 93 empty.
  return BuildOptionText(vote, index, has_links) + GetText(Text::VoteBar, kBarPicture,
                                                           kBarLength - share_of(kBarLength),
                                                           kBarLength, votes, share_of(100));
}

std::string BuildVoteCount(const VoteEvent& vote, bool is_own) {
  const char* const icon = is_own ? "people_small_w.png" : "people_small_grey.png";
  return GetText(Text::VoteCount, icon, CountVotes(vote));
}

std::string BuildVoteMessage(const VoteEvent& vote) {
  std::string markup = BuildTitle(vote);
  for (size_t i = 0; i < vote.options.size(); ++i)
    markup += BuildOptionText(vote, i, /*has_links=*/true);
  return markup + BuildVoteLink(vote.id);
}

std::string BuildVoteLink(std::string_view vote_id) {
  return GetText(Text::VoteLink, EscapeHtml(vote_id), "vote_white.png", GetText(Text::GoToVote));
}

// Anybody can write the mark of a vote, also into a preview, and others forward it.
RefPtr<VoteEvent> FindVote(const MessageRecord& message) {
  if (message->type == ContentType::kCaption) return nullptr;
  const std::string_view id = FindVoteId(message->text);
  const RefPtr<VoteEvent> vote = id.empty() ? nullptr : GetGameCenter()->votes.FindById(id);
  // The mark alone proves nothing: the message's author must have made the vote, and for this very
  // channel. Otherwise the message keeps its own text.
  const bool is_makers =
      vote && vote->creator == message.author().uid && vote->channel_id == message.channel_id();
  return is_makers ? vote : nullptr;
}

std::string BuildShortText(const MessageRecord& message) {
  const RefPtr<VoteEvent> vote = FindVote(message);
  return vote ? BuildVoteMessage(*vote) : message->text;
}

std::string BuildVoteMarkup(const VoteEvent& vote, bool is_own) {
  std::string markup = BuildTitle(vote);
  for (size_t i = 0; i < vote.options.size(); ++i)
    markup += BuildVoteOption(vote, i, /*has_links=*/true);
  markup += BuildVoteCount(vote, is_own);
  // The link stays after the user has voted: it leads to the details.
  const char* const icon = is_own ? "vote_white.png" : "vote_blue.png";
  // Closed votes and those the user has taken part in offer the result instead.
  return markup + GetText(Text::VoteLink, EscapeHtml(vote.id), icon,
                          GetText(MayVote(vote) ? Text::GoToVote : Text::SeeVoteResult));
}

}  // namespace quorli
