#include "app/screens/chat/messages/chat_list.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <unordered_map>

#include "app/backend/date_text.h"
#include "app/core/list/item_painter.h"
#include "kit/ui/controls/scrollbar.h"
#include "kit/ui/layout/project.h"
#include "kit/ui/motion/scroll_ctrl.h"

namespace quorli {
namespace {

bool IsSameDay(const std::tm& a, const std::tm& b) {
  return a.tm_year == b.tm_year && a.tm_mon == b.tm_mon && a.tm_mday == b.tm_mday;
}

}  // namespace

// An item is as wide as the list; its controls have their places in it.
ChatList::ChatList(KW_Project& project, UI_ScrollCtrl& scroll)
    : panel_(*project.Find("ItemPanel")),
      bar_(*project.Find<KW_Scrollbar>("ScrollBar")),
      scroll_(scroll),
      list_({.panel = &panel_, .item = &panel_, .bar = &bar_}, scroll),
      painter_(project) {
  list_.draw_item = [this](ListItem& item, const ItemPainter& painter) {
    const bool is_pressed = painter.pressed_part() != kNoPart || marked_.get() == &item;
    painter_.Draw(Cast(item), list_.GetPlace(item), is_pressed);
  };
  list_.draw_above = [this] { DrawDayOnTop(); };
  list_.on_tap = [this](ListItem& item, int) {
    const auto hit = painter_.HitTest(Cast(item), list_.GetPlace(item), list_.pointer());
    if (on_tap) on_tap(Cast(item), hit);
  };
}

// --- What is in it ---

void ChatList::Open(RefPtr<ChatSession> session) {
  const bool is_new = session != session_;
  if (is_new) list_.Clear();
  session_ = std::move(session);
  read_before_.reset();
  is_going_to_end_ = false;
  if (session_ && session_->unread_count > 0) read_before_ = session_->last_read_chat;
  is_at_start_ = read_before_.has_value();
  painter_.counts_readers = session_ && session_->type != SessionType::kOwnerRoom;
  Refresh();
}

void ChatList::Refresh() {
  const Places places = GetPlacesInSight();
  const bool was_at_end = FollowsEnd();
  FillItems();
  SetLines();
  LayOut(places, was_at_end, Way::kScroll);
}

// Items that are known already keep their layout. What belongs to another message is shown with it,
// and not at all while that one isn't known.
void ChatList::FillItems() {
  std::unordered_map<const Chat*, RefPtr<ChatItem>> known;
  for (const RefPtr<ListItem>& listed : list_.items()) {
    ChatItem& item = Cast(*listed);
    known.emplace(item.chat.get(), &item);
    for (const auto& part : std::exchange(item.parts, {})) known.emplace(part->chat.get(), part);
  }
  list_.items().clear();
  if (!session_) return;
  const bool is_locked = IsLockedForUser(*session_);
  const auto add = [&](const RefPtr<Chat>& chat, const RefPtr<OutgoingChat>& outgoing) {
    const auto found = known.find(chat.get());
    const auto item = found != known.end() ? found->second : MakeRef<ChatItem>(chat, outgoing);
    item->is_locked = is_locked;
    const bool is_part = !chat->root_id.empty() || (outgoing && outgoing->root);
    ChatItem* const root = is_part ? FindRoot(*item) : nullptr;
    if (root && item->CanBePart()) {
      root->parts.push_back(item);
    } else if (root || !is_part) {
      list_.items().push_back(item);
    }
  };
  for (const RefPtr<Chat>& chat : session_->chat_list) {
    if (!chat->IsHidden()) add(chat, nullptr);
  }
  for (const RefPtr<OutgoingChat>& outgoing : ChatOutbox::Get().GetChats(*session_)) {
    if (!outgoing->IsStored()) add(outgoing->chat, outgoing);
  }
}

ChatItem* ChatList::FindRoot(const ChatItem& part) const {
  if (!part.chat->root_id.empty()) return Find(part.chat->root_id);
  const auto root = std::ranges::find(list_.items(), part.outgoing->root->chat,
                                      [](const auto& item) { return Cast(*item).chat; });
  return root == list_.items().end() ? nullptr : &Cast(**root);
}

// The lines above the first message of a day, and above the first new one.
void ChatList::SetLines() {
  bool has_new_line = false;
  for (size_t i = 0; i < size(); ++i) {
    const Chat& chat = *item(i).chat;
    const bool begins_day = i == 0 || !IsSameDay(chat.create_time, item(i - 1).chat->create_time);
    item(i).day = begins_day ? FormatDateText(chat.create_time, kWholeDays | kWithWeekday) : "";
    item(i).is_first_unread =
        !has_new_line && read_before_ && !item(i).is_own && chat.id > *read_before_;
    has_new_line |= item(i).is_first_unread;
  }
}

// What is still on its way has no id.
ChatItem* ChatList::Find(std::string_view id) const {
  if (id.empty()) return nullptr;
  const auto found = std::ranges::find(
      list_.items(), id, [](const auto& item) -> auto& { return Cast(*item).chat->id; });
  return found == list_.items().end() ? nullptr : &Cast(**found);
}

// --- Where everything stands ---

bool ChatList::IsInSight(const ListItem& item) const {
  const Rect place = list_.GetPlace(item);
  return place.top < panel_.bottom() && place.bottom > panel_.top();
}

ChatList::Places ChatList::GetPlacesInSight() const {
  Places places;
  for (const RefPtr<ListItem>& item : list_.items()) {
    if (IsInSight(*item)) places.emplace_back(item, item->y + Cast(*item).shape.bubble.top);
  }
  return places;
}

void ChatList::LayOut() { LayOut(GetPlacesInSight(), FollowsEnd(), Way::kJump); }

void ChatList::LayOut(const Places& before, bool was_at_end, Way way_to_end) {
  for (const RefPtr<ListItem>& item : list_.items()) painter_.Measure(Cast(*item));
  list_.Place();
  if (is_at_start_ && ShowFirstUnread()) return;
  if (before.empty()) {
    GoToEnd(Way::kJump);
  } else if (was_at_end) {
    GoToEnd(way_to_end);
  } else {
    StayAt(before);
  }
}

// The newest that is still there stays in its place.
void ChatList::StayAt(const Places& before) {
  for (const auto& [item, old_top] : before | std::views::reverse) {
    if (std::ranges::find(list_.items(), item) == list_.items().end()) continue;
    bar_.SetValue(bar_.value() + item->y + Cast(*item).shape.bubble.top - old_top);
    return;
  }
}

bool ChatList::ShowFirstUnread() {
  for (size_t i = 0; i < size(); ++i) {
    if (!item(i).is_first_unread) continue;
    MoveTo(item(i).y - painter_.GetLineHeight(), Way::kJump);
    return true;
  }
  return false;
}

void ChatList::Update(float seconds) {
  list_.Update(seconds);
  if (scroll_.IsPressed() || IsAtEnd()) is_going_to_end_ = false;
  if (scroll_.IsPressed() || scroll_.IsMoving()) is_at_start_ = false;
  LoadPictures();
}

// Those that can be seen, one after the other from the newest on.
void ChatList::LoadPictures() {
  bool has_grown = false;
  for (const RefPtr<ListItem>& item : list_.items() | std::views::reverse) {
    if (!IsInSight(*item)) continue;
    const int height = item->height;
    const bool is_loading = item->LoadPicture();
    painter_.Measure(Cast(*item));
    has_grown |= item->height != height;
    if (is_loading) break;
  }
  if (has_grown) LayOut();
}

const ChatItem* ChatList::GetLastInSight() const {
  const auto last = std::ranges::find_if(list_.items() | std::views::reverse,
                                         [&](const auto& item) { return IsInSight(*item); });
  return last == list_.items().rend() ? nullptr : &Cast(**last);
}

ChatList::Touched ChatList::HitTest(Point point) const {
  const RefPtr<ListItem> item = list_.HitTest(point).item;
  if (!item) return {};
  return {RefPtr(&Cast(*item)), painter_.HitTest(Cast(*item), list_.GetPlace(*item), point)};
}

// --- Moving ---

bool ChatList::IsAtEnd() const { return bar_.value() >= bar_.max(); }

void ChatList::ShowEnd(Way way) {
  is_at_start_ = false;
  GoToEnd(way);
}

void ChatList::GoToEnd(Way way) {
  is_going_to_end_ = way == Way::kScroll;
  MoveTo(bar_.max(), way);
}

void ChatList::Show(const ChatItem& item, Way way) {
  is_at_start_ = is_going_to_end_ = false;
  MoveTo(item.y + (item.height - panel_.height()) / 2, way);
}

// No way takes longer than a moment.
void ChatList::MoveTo(int value, Way way) {
  constexpr float kSeconds = 0.2f;
  if (way == Way::kJump) return bar_.SetValue(value);
  const int distance = std::max(std::abs(value - bar_.value()), panel_.height());
  scroll_.ScrollTo(value, static_cast<float>(distance) / kSeconds);
}

// The day of the uppermost message stays in sight, until the next day pushes it away.
void ChatList::DrawDayOnTop() const {
  const int gap = painter_.GetGap();
  const ChatItem* shown = nullptr;
  int top = panel_.top() + gap;
  for (const RefPtr<ListItem>& item : list_.items()) {
    if (Cast(*item).day.empty()) continue;
    const int own_top = list_.GetPlace(*item).top;
    if (own_top >= panel_.top()) {
      top = std::min(top, own_top - painter_.GetDayLabelHeight());
      break;
    }
    shown = &Cast(*item);
  }
  if (shown) painter_.DrawDay(shown->day, top);
}

}  // namespace quorli
