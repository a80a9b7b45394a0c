#pragma once

#include <string>

#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "app/core/list/item_info.h"

namespace quorli {

// A room as a row. What changes while people talk is read from the records when it is drawn.
class RoomItem : public ItemInfo {
 public:
  // The room of a class has its schedule. Where rooms of all channels stand together, their names
  // tell which one is meant.
  RoomItem(RefPtr<ChatSession> session, RefPtr<Channel> channel, RefPtr<Schedule> schedule,
           bool is_among_all);

  const RefCountable* GetRecord() const override { return session.get(); }
  bool LoadPicture() override;
  Bitmap* GetPicture() const override;

  std::string GetLastText() const;
  // The same, unless something of the user's own wasn't sent.
  std::string GetRowText() const;
  std::string GetTimeText() const;
  std::string GetCountText() const;
  // What the user can read and hasn't yet.
  int CountUnread() const;

  bool IsPinned() const { return session->is_pinned; }
  bool IsClass() const { return session->type == SessionType::kScheduleRoom; }
  // A class that has ended, whose last words the user hasn't read.
  bool IsOver() const { return schedule && schedule->status > ScheduleStatus::kLive; }
  bool IsLive() const { return schedule && schedule->IsLive() && !schedule->video_url.empty(); }
  bool IsClassWithoutStream() const { return IsClass() && !IsLive(); }
  // Its picture is the face of the one at the other end.
  bool IsWithPerson() const { return session->type == SessionType::kOwnerRoom; }
  // That one is the owner of the channel.
  bool IsWithOwner() const;

  const RefPtr<ChatSession> session;
  const RefPtr<Channel> channel;
  const RefPtr<Schedule> schedule;
  std::string title;

 private:
  // Strangers can look into a class, but aren't told of what is said there.
  bool is_counted_ = true;
};

// Returns the room as a row, or null when the user has no business there. In a class that has ended
// they may still have to read what was said last.
RefPtr<RoomItem> MakeRoomItem(const RefPtr<ChatSession>& session, bool is_among_all);

// The order of the list. The latest are on top, and unless only the time counts, those with
// something to read stand above the others.
bool ComesBefore(const RoomItem& a, const RoomItem& b, bool only_by_time);

}  // namespace quorli
