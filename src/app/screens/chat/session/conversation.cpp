#include "app/screens/chat/session/conversation.h"

#include <utility>

#include "app/screens/chat/session/chat_session_ui.h"
#include "texts/chat.h"

namespace quorli {
namespace {

constexpr int kMaxJump = 1000;  // messages
// The spinner waits, so that it doesn't flicker when the answer is quick.
constexpr float kSecondsBeforeSpinner = 0.5f;
constexpr float kSecondsBetweenTries = 5;

}  // namespace

Conversation::Conversation(ChatSessionUI& screen, std::unique_ptr<MessageList> list,
                           NoDataMessage when_empty)
    : SessionPart(screen),
      list_(std::move(list)),
      when_empty_(std::move(when_empty)),
      offline_{"offline", GetText(Text::Offline), GetText(Text::OfflineHint)},
      spinner_(*screen.Require("LoadingPicture")),
      no_data_(screen) {
  screen.EachFrame([this](float seconds) { Update(seconds); });
  screen.WhenLeft([this] { Conversation::Reset(); });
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
  news_ = News::kAwaited;
  FetchNews();
}

// The answers that these wait for are dropped.
void Conversation::Reset() {
  is_fetching_news_ = is_fetching_older_ = false;
  awaited_id_.clear();
  deferred_id_.clear();
}

void Conversation::Update(float seconds) {
  list_->Update(seconds);
  const MessageItem* const last = list_->GetLastInView();
  if (last && awaited_id_.empty() && deferred_id_.empty()) MarkReadUpTo(last->GetLastId());
  if (screen_.GetScrollCtrl().IsPulled() && list_->IsAtTop()) FetchOlder();

  seconds_waited_ += seconds;
  const bool may_retry = news_ == News::kFailed && !is_fetching_news_;
  if (may_retry && seconds_waited_ > kSecondsBetweenTries) FetchNews();
  const bool is_late = news_ == News::kAwaited && seconds_waited_ > kSecondsBeforeSpinner;
  spinner_.SetVisible((is_late && list_->IsEmpty()) || is_fetching_older_ || !awaited_id_.empty());
  spinner_.SetTop(screen_.Require("ItemPanel")->top() + spinner_.height() / 4);
  ShowNoData();
}

void Conversation::ShowNoData() {
  const bool is_shown = list_->IsEmpty() && news_ != News::kAwaited;
  const NoDataMessage* const message = news_ == News::kFailed ? &offline_ : &when_empty_;
  if (is_shown) {
    if (std::exchange(shown_message_, message) != message) no_data_->SetMessage(*message);
    const Rect& area = screen_.Require("ItemPanel")->bounds();
    no_data_->CenterAt((area.left + area.right) / 2, (area.top + area.bottom) / 2);
  }
  if (is_shown || no_data_.IfMade()) no_data_->SetVisible(is_shown);
}

// --- Fetching ---

void Conversation::FetchNews() {
  seconds_waited_ = 0;
  is_fetching_news_ = true;
  const std::string known = GetIdBeforeNews();
  const Page page = known.empty() ? Page() : Page{.max_count = 0, .first_id = known};
  screen_.Await(Fetch(page, /*is_jump=*/false), [this, number = ++fetches_](const Reply& reply) {
    if (number != fetches_) return;  // something else is to be shown by now
    is_fetching_news_ = false;
    seconds_waited_ = 0;
    news_ = reply.answered() ? News::kHere : News::kFailed;
    list_->Refresh();
    if (reply.answered() && !deferred_id_.empty()) {
      Conversation::Show(std::exchange(deferred_id_, ""), MessageList::Motion::kJump);
    }
  });
}

void Conversation::FetchOlder() {
  const std::string oldest = GetOldestId();
  if (oldest.empty() || std::exchange(is_fetching_older_, true)) return;
  awaited_id_.clear();
  screen_.Await(Fetch({.last_id = oldest}, /*is_jump=*/false), [this](const Reply&) {
    is_fetching_older_ = false;
    // Otherwise the list, still pulled, would ask again at once.
    UI_ScrollCtrl& scroll = screen_.GetScrollCtrl();
    const Point pointer = screen_.manager().desktop().pointer();
    if (scroll.IsPulled()) scroll.TouchUp(pointer.x, pointer.y);
    list_->Refresh();
  });
}

void Conversation::Show(const std::string& id, MessageList::Motion motion) {
  if (id == awaited_id_ && !id.empty()) return;
  awaited_id_.clear();
  deferred_id_.clear();
  if (!screen_.IsVisible()) return ShowAfterNews(id);
  if (id.empty()) return list_->ShowEnd(motion);
  if (MessageItem* const item = list_->Find(id)) return list_->Show(*item, motion);
  const std::string oldest = GetOldestId();
  if (!oldest.empty() && id > oldest) {
    return is_fetching_news_ ? ShowAfterNews(id) : screen_.ShowNotice(Text::MessageIsGone);
  }

  awaited_id_ = id;
  const Page page{.max_count = kMaxJump, .first_id = id, .last_id = oldest};
  screen_.Await(Fetch(page, /*is_jump=*/true), [this, id](const Reply&) {
    list_->Refresh();
    if (awaited_id_ != id) return;
    awaited_id_.clear();
    MessageItem* const item = list_->Find(id);
    if (!item) return screen_.ShowNotice(Text::MessageIsGone);
    list_->Show(*item, MessageList::Motion::kScroll);
  });
}

}  // namespace quorli
