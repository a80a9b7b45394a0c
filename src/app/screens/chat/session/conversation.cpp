/*
 * Runs the list of messages or posts: it fetches pages, brings a wanted message into view, and
 * marks what the user has seen. Update does the steady work each frame, from retries to the
 * spinner, while derived classes decide what to fetch and how to find a message. Requests made
 * through FetchPage are counted in awaited_pages_, and their answers set news_, which tells
 * whether to go on, try again or explain an empty list. A wanted message stays in target_id_ until
 * it is found or given up, and each answer takes the search one step further.
 */
#include "app/screens/chat/session/conversation.h"

#include <utility>

#include "app/backend/calls/notification_calls.h"
#include "app/backend/calls/page.h"
#include "app/backend/game_center.h"
#include "app/screens/chat/session/chat_session_ui.h"
#include "platform/main_window.h"
#include "texts/chat.h"

namespace quorli {
namespace {

// The spinner waits, so that it doesn't flicker when the answer is quick.
constexpr float kSecondsBeforeSpinner = 0.5f;
// Counted from the last failed answer, which sets seconds_waited_ back to zero.
constexpr float kSecondsBetweenTries = 5;

}  // namespace

Conversation::Conversation(ChatSessionUI& screen, std::unique_ptr<MessageList> list)
    : SessionPart(screen),
      list_(std::move(list)),
      spinner_(*screen.Require("LoadingPicture")),
      no_data_(screen) {
  screen.EachFrame([this](float seconds) { Update(seconds); });
  screen.WhenLeft([this] { Reset(); });
  screen.Handle(UIEventId::kWheelTurned, [this](const UIEvent& event) {
    if (event.value > 0 && list_->IsAtTop()) FetchOlder();
    return false;
  });
  // Who is blocked and what is paid for decide what the list shows.
  screen.Listen({UIEventId::kBlockUserAnswered, UIEventId::kBlockedUserListAnswered,
                 UIEventId::kSubscribeListAnswered, UIEventId::kAddSubscriptionAnswered,
                 UIEventId::kChannelListChanged},
                [this] { list_->Refresh(); });
}

void Conversation::OnOpened() {
  // Until an answer comes, this holds back the message for an empty list as well as retries and
  // FetchMissing.
  news_ = News::kAwaited;
  asked_.clear();
  FetchNews();
}

// The answers that these wait for are dropped.
void Conversation::Reset() {
  // Dropped answers never count themselves down, and a count left above zero would block retries
  // and FetchMissing for good.
  awaited_pages_ = 0;
  asked_.clear();
  target_id_.clear();
}

void Conversation::Update(float seconds) {
  list_->Update(seconds);
  const MessageItem* const last = list_->GetLastInView();
  const MainWindow* const window = GetMainWindow();
  // A dialog may cover the list, as pictures and films do.
  const bool is_seen =
      screen_.IsEnabled() && (!window || (window->IsActive() && !window->IsCovered()));
  // While a target is sought or the list is still moving, messages only pass by and don't count as
  // read.
  if (last && target_id_.empty() && is_seen && !list_->IsOnItsWay()) {
    if (list_->IsAtRest()) MarkSeen();
    MarkReadUpTo(last->GetLastId(), seconds);
  }
  if (screen_.GetScrollCtrl().IsPulled() && list_->IsAtTop()) FetchOlder();

  seconds_waited_ += seconds;
  const bool may_retry = news_ == News::kFailed && awaited_pages_ == 0;
  if (may_retry && seconds_waited_ > kSecondsBetweenTries) FetchNews();
  // Asked again in each frame in which nothing is awaited, so gaps are filled one request after
  // another.
  if (news_ == News::kHere && awaited_pages_ == 0) FetchMissing();
  const bool is_late = awaited_pages_ > 0 && seconds_waited_ > kSecondsBeforeSpinner;
  const bool is_below = list_->IsAtGap() && target_id_.empty();
  const Rect& area = screen_.Require("ItemPanel")->bounds();
  const int margin = spinner_.height() / 4;
  spinner_.SetVisible(is_late && (list_->IsAtTop() || is_below || !target_id_.empty()));
  spinner_.SetTop(is_below ? area.bottom - spinner_.height() - margin : area.top + margin);
  ShowNoData();
}

void Conversation::MarkSeen() {
  bool has_news = false;
  for (const MessageItem& row : list_->GetItemsInView()) {
    const bool is_seen = !row.outgoing && list_->IsReadable(row);
    // The exchange yields the old value, so a row counts as news only once. The call below is made
    // in the frame that first shows something unseen, not in those after it.
    if (is_seen) has_news |= !std::exchange(row.record->is_seen, true);
  }
  if (has_news) MarkSeenNotifications(*GetGameCenter());
}

void Conversation::ShowNoData() {
  const bool is_shown = list_->IsEmpty() && news_ != News::kAwaited;
  if (is_shown) {
    const NoDataMessage message =
        news_ == News::kFailed
            ? NoDataMessage{"offline", GetText(Text::Offline), GetText(Text::OfflineHint)}
            : ExplainEmptiness();
    // This runs each frame, so the message is set only when it differs from the one shown.
    if (shown_message_ != message) no_data_->SetMessage(shown_message_ = message);
    const Rect& area = screen_.Require("ItemPanel")->bounds();
    no_data_->CenterAt((area.left + area.right) / 2, (area.top + area.bottom) / 2);
  }
  if (is_shown || no_data_.IfMade()) no_data_->SetVisible(is_shown);
}

// --- Fetching ---

void Conversation::FetchOlder() {
  if (news_ == News::kFailed) return;  // the next try comes by itself
  const std::string oldest = GetOldestId();
  if (oldest.empty() || !AskOnce(oldest)) return;
  // With nothing to show yet, this hides the message for an empty list while the page is on its
  // way.
  if (list_->IsEmpty()) news_ = News::kAwaited;
  FetchPage({.last_id = oldest});
}

void Conversation::FetchPage(const Page& page, bool is_jump) {
  ++awaited_pages_;
  seconds_waited_ = 0;
  screen_.Await(Fetch(page, is_jump), [this](const Reply& reply) {
    --awaited_pages_;
    // Lets the same pages be asked for again after a failure.
    if (!reply.answered()) asked_.clear();
    // With two pages awaited, a failure of the first leaves news_ as it was, and the second answer
    // decides.
    if (!reply.answered() && awaited_pages_ > 0) return;  // something else is to be shown by now
    seconds_waited_ = 0;
    news_ = reply.answered() ? News::kHere : News::kFailed;
    // Otherwise the list, still pulled, would ask again at once.
    UI_ScrollCtrl& scroll = screen_.GetScrollCtrl();
    const Point pointer = screen_.manager().desktop().pointer();
    if (scroll.IsPulled()) scroll.TouchUp(pointer.x, pointer.y);
    if (awaited_pages_ == 0) OnPagesAwaited(/*have_come=*/news_ == News::kHere);
    list_->Refresh();
    // Takes the next step towards a target that this page may have brought, or brought closer.
    SeekTarget();
  });
}

// --- Showing a message ---

void Conversation::Show(const std::string& id, MessageList::Motion motion) {
  target_id_ = id;
  target_motion_ = motion;
  // An empty id means the end, which needs no search. Any other id given while the screen is
  // hidden stays in target_id_ until an answer comes with the screen visible.
  if (id.empty() && screen_.IsVisible()) return list_->ShowEnd(motion);
  SeekTarget();
}

// Shows the target, or takes one step towards it; the next one follows the answer.
void Conversation::SeekTarget() {
  if (target_id_.empty() || !screen_.IsVisible()) return;
  if (MessageItem* const item = Find(target_id_)) {
    // Cleared first, so that later answers don't pull the user back here.
    target_id_.clear();
    return list_->Show(*item, target_motion_);
  }
  const bool is_offline = news_ == News::kFailed;
  // Offline with an empty list, the target is kept: Update tries again, and ShowNoData already
  // tells the user why nothing is there.
  if (awaited_pages_ > 0 || (is_offline && list_->IsEmpty())) return;
  // False means that there is nothing more to ask for, so the message counts as gone.
  if (!is_offline && FetchTarget(target_id_)) return;
  target_id_.clear();
  asked_.clear();
  const int32_t gone = screen_.is_board() ? Text::PostIsGone : Text::MessageIsGone;
  screen_.ShowNotice(is_offline ? Text::Offline : gone);
}

}  // namespace quorli
