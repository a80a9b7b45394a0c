/*
 * Turns a stored room into a row of the chat list, with title, picture, last words, time and
 * count. MakeRoomItem decides whether a room gets a row at all, and ComesBefore orders the rows.
 * CountUnread serves the badge, the sorting and the choice of which finished classes stay, so a
 * change there shows in all three.
 */
#include "app/screens/chat_rooms/room_item.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/backend/outbox.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/core/refusal_text.h"
#include "app/screens/chat/messages/message_item.h"
#include "kit/base/date_time.h"

namespace quorli {

RoomItem::RoomItem(RefPtr<ChatSession> room, RefPtr<Channel> its_channel,
                   RefPtr<Schedule> its_schedule, bool is_among_all)
    : session(std::move(room)), channel(std::move(its_channel)), schedule(std::move(its_schedule)) {
  // Reads the members set above, and dereferences the channel, which MakeRoomItem has checked for
  // null.
  if (IsWithPerson()) {
    title = IsWithOwner() ? channel->owner->name : session->name;
    if (is_among_all) title += " - " + channel->name;
  } else if (schedule) {
    title = schedule->name;
    // In a class, unread messages count only for the channel's managers and for those with a
    // ticket.
    is_counted_ = channel->IsManagedByUser() || GetGameCenter()->FindScheduleTicket(schedule.get());
  } else {
    title = channel->name;
  }
}

// A former owner is named by the room itself.
bool RoomItem::IsWithOwner() const {
  const std::string& uid = GetGameCenter()->GetUid();
  return IsWithPerson() && !channel->IsCreatedByUser() &&
         (session->creator == uid || session->creator.empty());
}

bool RoomItem::LoadPicture() {
  // Chooses in the same order as GetPicture. If the two differed, the picture drawn wouldn't be
  // the one loaded.
  if (IsWithOwner()) return channel->owner->LoadAvatar();
  return IsWithPerson() ? session->LoadImage() : channel->LoadImage();
}

Bitmap* RoomItem::GetPicture() const {
  if (IsWithOwner()) return channel->owner->avatar;
  return IsWithPerson() ? session->bitmap : channel->bitmap;
}

std::string RoomItem::GetRowText() const {
  const auto unsent = GetGameCenter()->outbox().GetMessages(OutboxAddress::Of(*session));
  const auto failed = std::ranges::find_if(unsent, &OutgoingMessage::HasFailed);
  // A message that couldn't be sent matters more than the last words, so its failure takes their
  // place.
  return failed == unsent.end() ? GetLastText() : DescribeUnsent((*failed)->failure());
}

std::string RoomItem::GetLastText() const {
  // The title is already the name of the class, so the row names the channel here.
  if (IsClass() && !IsOver()) return channel->name;
  return IsLockedForUser(*session) ? "" : session->last_chat_text;
}

std::string RoomItem::GetTimeText() const {
  const std::tm& time = session->last_chat_time;
  return IsTimeSet(time) ? FormatDateText(time, kWithWeekday) : "";
}

int RoomItem::CountUnread() const {
  return is_counted_ && !IsLockedForUser(*session) ? session->unread_count : 0;
}

std::string RoomItem::GetCountText() const { return FormatBadge(CountUnread()); }

RefPtr<RoomItem> MakeRoomItem(const RefPtr<ChatSession>& session, bool is_among_all) {
  const GameCenter& store = *GetGameCenter();
  const RefPtr<Channel> channel = store.channels.FindById(session->channel_id);
  if (!channel || channel->grant_status != GrantStatus::kMember) return nullptr;
  RefPtr<Schedule> schedule;
  if (session->type == SessionType::kScheduleRoom) {
    schedule = store.schedules.FindById(session->schedule_id);
    if (!schedule || schedule->status == ScheduleStatus::kUpcoming) return nullptr;
  } else if (session->type != SessionType::kChannelRoom &&
             session->type != SessionType::kOwnerRoom) {
    return nullptr;
  }
  auto item = MakeRef<RoomItem>(session, channel, schedule, is_among_all);
  const bool has_last_words = item->CountUnread() > 0 && !session->was_missed;
  // A class that is over stays only while it has unread messages and wasn't missed: 3 unread keep
  // the row, 0 drop it.
  return item->IsOver() && !has_last_words ? nullptr : item;
}

bool ComesBefore(const RoomItem& a, const RoomItem& b, bool only_by_time) {
  const auto rank = [=](const RoomItem& item) {
    const bool has_news = !only_by_time && item.CountUnread() > 0;
    // Compared from left to right, with true above false: a pinned room without news (1, 0, 0)
    // stands above a running class with news (0, 1, 1). Sorting by time leaves the last place at 0
    // for each row.
    return std::tuple(item.IsPinned(), item.IsClass() && !item.IsOver(), has_news);
  };
  if (rank(a) != rank(b)) return rank(a) > rank(b);
  // The later last message goes first. Both directions are tested, so that only equal times reach
  // the last rule.
  if (IsEarlier(b.session->last_chat_time, a.session->last_chat_time)) return true;
  if (IsEarlier(a.session->last_chat_time, b.session->last_chat_time)) return false;
  // Two rows that are alike give false both ways, as a sort needs.
  return a.IsWithOwner() && !b.IsWithOwner();
}

}  // namespace quorli
