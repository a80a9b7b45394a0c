#include "app/screens/chat/messages/chat_list.h"

#include <algorithm>

#include "app/backend/calls/page.h"
#include "app/backend/date_text.h"
#include "kit/ui/control.h"

namespace quorli {
namespace {

std::string GetDayText(const MessageItem& row) {
  return FormatDateText(row.record->create_time, kWholeDays | kWithWeekday);
}

}  // namespace

ChatList::ChatList(KW_Project& project, UI_ScrollCtrl& scroll)
    : MessageList(project, scroll, std::make_unique<ChatPainter>(project)) {
  list().draw_above = [this] { DrawPinnedDay(); };
}

void ChatList::Open(RefPtr<ChatSession> session) {
  if (session != session_) Clear();
  session_ = std::move(session);
  read_before_.reset();
  seen_id_.clear();
  place_ = kEndOfRoom;
  if (session_ && session_->unread_count > 0) {
    read_before_ = session_->last_read_chat;
    place_ = read_before_->empty() ? kStartOfRoom : *read_before_;
  } else if (session_) {
    seen_id_ = session_->last_read_chat;  // without a line, nobody knows yet of what came since
  }
  is_waiting_ = session_ && !session_->KnowsWhereToReadOn();
  SeekStart(read_before_.has_value());
  chat_painter().counts_readers = session_ && session_->type != SessionType::kOwnerRoom;
  ends_at_newest_ = !session_;
  Refresh();
}

void ChatList::TakeNewMessages() {
  const bool is_start_same = last_chat_ && session_->chat_list.At(next_ - 1) == last_chat_;
  if (!is_start_same || spans_gap_) return Refresh();
  Append([this] { AddChats(); });
}

// --- What is loaded ---

void ChatList::ListAround(const std::string& id) {
  place_ = id;
  ends_at_newest_ = false;
  Refresh();
}

void ChatList::WaitFor(const std::string& id) {
  is_waiting_ = true;
  SeekStart(false);
  ListAround(id);
}

void ChatList::KeepPageInView() {
  const auto in_view = GetItemsInView();
  const auto row = std::ranges::find_if(in_view, [](const auto& row) { return !row.outgoing; });
  const RefPtr<Chat> first = row != in_view.end() ? (*row).record.chat : nullptr;
  std::string last = kEndOfRoom;
  if (first && !FollowsEnd()) {
    for (const RefPtr<Chat>& chat : session_->chat_list) {
      if (chat->seq < first->seq + Page().max_count) last = chat->id;
    }
  }
  session_->DropOthers(first ? first->id : kEndOfRoom, last);
  Refresh();
}

bool ChatList::LacksNewer() const {
  if (!last_chat_) return false;
  const RefPtr<Chat> next = session_->chat_list.At(next_);
  return next ? HasGapBetween(*last_chat_, *next) : last_chat_->seq < session_->last_chat_seq;
}

bool ChatList::IsNearNewest(const RefPtr<Chat>& chat) const {
  return !chat || session_->last_chat_seq - chat->seq <= Page().max_count;
}

// --- What is read ---

bool ChatList::ShowsWhereToReadOn() const {
  if (IsEmpty() || session_->unread_count == 0) return session_->unread_count == 0;
  const std::string& read = session_->last_read_chat;
  return (!LacksOlder() || first_chat_->id <= read) && IsReadOnFrom(read);
}

void ChatList::MarkUnread() {
  if (FollowsEnd() || session_->unread_count == 0) return;
  read_before_ = session_->last_read_chat;
  SeekStart(false);
  Refresh();
}

const MessageItem* ChatList::GetFirstUnseen() const {
  const MessageItem* first = nullptr;
  if (seen_id_.empty() || IsEmpty()) return first;
  const MessageItem& last = items().back();
  const bool ends_with_unsent_photo = last.outgoing && last.HasPicture();
  for (const MessageItem& row : items() | std::views::reverse) {
    if (row.outgoing) continue;
    if (row.record->id <= seen_id_) break;
    // The user's own last text has passed the photos below it, and may be out of view.
    const bool has_moved = ends_with_unsent_photo && !first && !row.HasPicture();
    if (!row.is_own || has_moved) first = &row;
  }
  return first;
}

// The day is pinned to the top while the user scrolls, and a moment longer. At rest it would hide
// what is written there.
void ChatList::Update(float seconds) {
  constexpr float kSecondsPinned = 1.5f;
  constexpr float kSecondsFading = 0.3f;
  MessageList::Update(seconds);
  const bool is_read_on = IsScrolling() && !FollowsEnd();
  seconds_at_rest_ = is_read_on ? 0 : seconds_at_rest_ + seconds;
  chat_painter().pinned_day_opacity =
      std::clamp((kSecondsPinned - seconds_at_rest_) / kSecondsFading, 0.0f, 1.0f);
}

void ChatList::FillItems() {
  first_unread_ = nullptr;
  first_chat_ = last_chat_ = nullptr;
  if (!session_) return;
  is_locked_ = IsLockedForUser(*session_);
  const GCArray<Chat>& chats = session_->chat_list;
  next_ = is_waiting_ ? chats.size() : session_->FindStretch(place_);
  // Behind the last gap there may be nothing but what the user has just sent.
  while (place_ == kEndOfRoom && next_ > 0 && !is_waiting_ && IsNearNewest(chats.At(next_ - 1))) {
    next_ = session_->FindStretch(chats.At(next_ - 1)->id);
  }
  first_chat_ = chats.At(next_);
  AddChats();
}

void ChatList::AddChats() {
  const GCArray<Chat>& chats = session_->chat_list;
  for (; next_ < chats.size(); ++next_) {
    const RefPtr<Chat> chat = chats.At(next_);
    if (last_chat_ && HasGapBetween(*last_chat_, *chat)) break;
    Add(chat);
    last_chat_ = chat;
  }
  // News that are still to be fetched don't keep the list from following them, nor does what has
  // come before they do.
  if (!last_chat_ || last_chat_->id < place_) {
    ends_at_newest_ = place_ == kEndOfRoom && IsNearNewest(last_chat_);
  }
  ends_at_newest_ |= !LacksNewer();
  if (last_chat_) place_ = last_chat_->id;
  // Without a line the user's own messages may come before the news in front of them.
  spans_gap_ = next_ < chats.size() && KeepsUp();
  if (spans_gap_) {
    for (const RefPtr<Chat>& chat : chats | std::views::drop(next_)) Add(chat);
  }
  AddOutgoing(OutboxAddress::Of(*session_));
}

void ChatList::OnRowAdded(MessageItem& row, const MessageItem* previous) {
  const bool begins_day =
      !previous || !IsSameDay(row.record->create_time, previous->record->create_time);
  row.day = begins_day ? GetDayText(row) : "";
  // Behind a gap, there are others before it.
  const bool follows_read =
      read_before_ && first_chat_ && (!LacksOlder() || first_chat_->id <= *read_before_);
  row.is_first_unread =
      !first_unread_ && follows_read && !row.is_own && row.record->id > *read_before_;
  if (row.is_first_unread) first_unread_ = RefPtr(&row);
}

std::optional<int> ChatList::GetStartPosition() const {
  if (!first_unread_) return std::nullopt;
  return first_unread_->y - chat_painter().GetLineHeight();
}

// That of the uppermost message, until the next day's label pushes it away.
void ChatList::DrawPinnedDay() const {
  const auto rows = list().GetItemsInView();
  const float opacity = chat_painter().pinned_day_opacity;
  if (rows.empty() || opacity == 0) return;
  const MessageItem& uppermost = Cast(rows.front());
  if (!uppermost.day.empty() && GetPlace(uppermost).top >= panel().top()) return;
  const ChatPainter& painter = chat_painter();
  int top = panel().top() + painter.GetGap();
  for (const RefPtr<ListItem>& row : rows.subspan(1)) {
    if (!Cast(row).day.empty())
      top = std::min(top, GetPlace(Cast(row)).top - painter.GetDayLabelHeight());
  }
  painter.DrawDay(GetDayText(uppermost), top, opacity);
}

}  // namespace quorli
