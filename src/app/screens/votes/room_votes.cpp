/*
 * Connects a chat session with votes: it offers a new one in the composer, keeps those in view up
 * to date and opens one when its link is clicked. The constructor registers the handlers that
 * drive most of this. The votes live in the game centre's store, so a link is looked up there
 * first, and the server is asked only when the store doesn't have the vote.
 */
#include "app/screens/votes/room_votes.h"

#include <memory>
#include <string_view>
#include <utility>

#include "app/backend/calls/vote_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/member_markup.h"
#include "app/backend/refusals.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/compose/chat_message_draft.h"
#include "app/screens/chat/messages/message_list.h"
#include "app/screens/chat/messages/vote_markup.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "app/screens/chat/session/composer.h"
#include "app/screens/votes/vote_edit_ui.h"
#include "app/screens/votes/vote_result_ui.h"
#include "texts/votes.h"

namespace quorli {

RoomVotes::RoomVotes(ChatSessionUI& screen)
    : SessionPart(screen), editor_(screen), result_(screen) {
  // A screen without a composer gets no menu entry, but still handles the event.
  if (Composer* const composer = screen.FindPart<Composer>()) {
    composer->input().AddFeature(
        ChatFeature::kVote,
        {Text::StartVote, [this] { screen_.SendEvent(UIEventId::kNewVoteRequested); }});
  }
  screen.Handle(UIEventId::kNewVoteRequested, [this](const UIEvent&) {
    MakeVote();
    return true;
  });
  screen.Listen(UIEventId::kVoteEventListAnswered, [this] {
    // The answer may change the height of a message that shows a vote.
    screen_.list().LayOutInView();
    FetchWantedVote();
  });
  screen.WhenHidden([this] { Reset(); });
  screen.EachFrame([this](float seconds) { RefreshInView(seconds); });
}

// Others vote while the messages are read.
void RoomVotes::RefreshInView(float seconds) {
  constexpr float kSecondsBetweenCalls = 15;
  seconds_current_ += seconds;
  if (seconds_current_ > kSecondsBetweenCalls) {
    seconds_current_ = 0;
    current_ids_.clear();
  }
  GameCenter& store = *GetGameCenter();
  for (const MessageItem& item : screen_.list().GetItemsInView()) {
    const std::string id(FindVoteId(item.record->text));
    // insert() tells whether the id is new, so a vote is asked for once until the set is cleared,
    // however many messages in view lead to it.
    if (id.empty() || !current_ids_.insert(id).second) continue;
    getVoteEventList(store, store.channels.FindById(item.record.channel_id()).get(), id, 1);
  }
}

// Nobody finds a vote without the message that leads to it.
void RoomVotes::MakeVote() {
  const auto announce = [](const VoteEvent& vote) {
    ChatMessageDraft message;
    message.text = BuildVoteMessage(vote);
    return message;
  };
  const auto share_later = screen_.GetLateSender();
  // Both handlers hold copies, so they share the flag by pointer. Once a late answer has sent the
  // message, closing the form with success mustn't send a second one.
  const auto is_announced = std::make_shared<bool>(false);  // its maker may go on changing it
  editor_->SetVote(nullptr, screen_.channel(), [=](const VoteEvent& vote) {
    *is_announced = true;
    share_later(announce(vote));
  });
  screen_.SlideOutTo(*editor_, [=, this] {
    if (!*is_announced) screen_.ShareDraft(announce(*editor_->vote()));
  });
}

bool RoomVotes::OnLink(MessageItem&, const std::string& link) {
  constexpr std::string_view kScheme = "vote:";
  if (!link.starts_with(kScheme)) return false;
  // From "vote:42" this leaves 42 as the id.
  wanted_id_ = link.substr(kScheme.size());
  FetchWantedVote();
  return true;
}

// Returns false when the store doesn't have it.
bool RoomVotes::ShowVote(const std::string& id) {
  const RefPtr<VoteEvent> vote = GetGameCenter()->votes.FindById(id);
  if (!vote) return false;
  result_->SetVote(vote);
  screen_.SlideOutTo(*result_);
  return true;
}

void RoomVotes::FetchWantedVote() {
  GameCenter& store = *GetGameCenter();
  if (wanted_id_.empty() || ShowVote(wanted_id_)) return;
  const std::string id = std::exchange(wanted_id_, {});
  screen_.Await(
      getVoteEventList(store, screen_.channel().get(), id, 1), [this, id](const Reply& reply) {
        if (ShowVote(id)) return;
        // An answer that succeeded without bringing the vote is explained as gone; a failed call
        // keeps its own reason.
        const Reply gone{static_cast<int64_t>(CommonRefusal::kGone)};
        screen_.ShowNotice(ExplainFailure(reply.ok() ? gone : reply, Text::VoteUnavailable));
      });
}

}  // namespace quorli
