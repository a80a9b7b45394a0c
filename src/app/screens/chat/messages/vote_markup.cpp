#include "app/screens/chat/messages/vote_markup.h"

#include <algorithm>

#include "app/screens/chat/messages/markup_links.h"
#include "kit/base/text_table.h"
#include "texts/chat.h"

namespace quorli {
namespace {

// The picture of a bar is twice as long as what is shown of it: its left half is full, its right
// half empty.
constexpr const char* kBarPicture = "bar_yellow.png";
constexpr int kBarLength = 370;

}  // namespace

std::string_view FindVoteId(std::string_view markup) {
  constexpr std::string_view kStart = "<a href=vote:";
  const size_t start = markup.find(kStart);
  if (start == std::string_view::npos) return {};
  const std::string_view rest = markup.substr(start + kStart.size());
  return rest.substr(0, rest.find('>'));
}

std::string BuildVoteMarkup(const VoteEvent& vote, bool is_own) {
  int total = 0;
  for (const RefPtr<VoteOption>& option : vote.options) total += option->votes;
  std::string markup = GetText(Text::VoteTitle, EscapeHtml(vote.name));
  int number = 0;
  for (const RefPtr<VoteOption>& option : vote.options) {
    const int full = total > 0 ? kBarLength * option->votes / total : 0;
    const int percent = total > 0 ? 100 * option->votes / total : 0;
    markup += GetText(Text::VoteOption, ++number, EscapeHtml(option->text));
    markup +=
        GetText(Text::VoteBar, kBarPicture, kBarLength - full, kBarLength, option->votes, percent);
  }
  markup +=
      GetText(Text::VoteCount, is_own ? "people_small_w.png" : "people_small_grey.png", total);
  // The link stays after the user has voted: it leads to the details.
  const bool may_vote = vote.IsOpen() && std::ranges::none_of(vote.options, [](const auto& option) {
                          return option->user_voted;
                        });
  const std::string id = EscapeHtml(vote.id);
  const char* const icon = is_own ? "vote_white.png" : "vote_blue.png";
  return markup +
         (may_vote ? GetText(Text::VoteLink, id, icon) : GetText(Text::VoteResultLink, id, icon));
}

}  // namespace quorli
