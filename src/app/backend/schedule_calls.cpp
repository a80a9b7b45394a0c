/*
 * Changes the status of classes and acts on their times. CheckLiveSchedules warns in the class's
 * room before the end and marks the class as recorded after it; for a manager it also goes through
 * setScheduleStatus, which tells the server and then the channel's members.
 * RefreshScheduleReminders hands the host a list built from the same start and end times, so it
 * has to run again when these or a status change.
 */
#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "app/backend/game_center.h"
#include "kit/base/date_time.h"
#include "kit/base/text_table.h"

namespace quorli {
namespace {

constexpr int kMinute = 60;
constexpr int kHour = 60 * kMinute;

// A class of 2 hours that starts at 14:00 ends at 16:00. The hours are widened first, so that the
// product is computed in 64 bits.
std::tm EndOf(const Schedule& schedule) {
  return AddSeconds(schedule.start_time, int64_t{schedule.hours} * kHour);
}

}  // namespace

bool GameCenter::setScheduleStatus(const Schedule& schedule, ScheduleStatus status) {
  if (!IsSignedIn()) return false;
  const auto request = MakeRequest("setScheduleStatus", kSigned,
                                   {{"channel_sn", schedule.channel_id},
                                    {"schedule_sn", schedule.id},
                                    {"status", static_cast<int32_t>(status)}});
  return Send(request, true, [this, status](Answer& answer) {
    RefPtr<Schedule> changed;
    if (answer.Succeeded()) {
      // Looked up again by the id that was sent, since the schedule passed in may be gone by the
      // time the answer comes. If the class or its channel is no longer known, nothing is changed
      // or relayed, and the event carries null.
      changed = schedules.FindById(answer.Sent("schedule_sn"));
      if (!channels.FindById(answer.Sent("channel_sn"))) changed = nullptr;
      if (changed) {
        changed->status = status;
        // The end is counted from start_time, so a class that goes live takes the server's actual
        // start.
        if (changed->IsLive()) answer.node.ReadField("start_time", changed->start_time);
        DocNode body("schedule");
        body.WriteField("schedule_sn", changed->id);
        body.WriteField("channel_sn", changed->channel_id);
        body.WriteField("status", status);
        RelayToChannel(changed->channel_id, RelayType::kSchedule, body);
      }
      if (const DocNode* session = answer.node.Find("session")) TakeSession(*session);
      RefreshScheduleReminders();
    }
    PostEvent(UIEventId::kScheduleStatusChanged, answer.state, changed);
  });
}

void GameCenter::RefreshScheduleReminders() {
  if (!host_.remind) return;
  constexpr size_t kMaxReminders = 20;
  const std::tm now = LocalTimeNow();
  std::vector<Reminder> reminders;
  const auto add = [&](const std::tm& when, int minutes, int32_t text, const Schedule& schedule) {
    const std::tm time = AddSeconds(when, -minutes * kMinute);
    // Times already past are left out: for a class at 14:00, 13:30 and 13:50 are wanted, but at
    // 13:40 only the second is added. An upcoming class takes up to two of the 20 places, which
    // are filled in the order of the list.
    if (IsEarlier(now, time) && reminders.size() < kMaxReminders) {
      reminders.push_back({time, GetText(text, schedule.name, minutes)});
    }
  };
  for (const RefPtr<Schedule>& schedule : schedules) {
    if (schedule->status == ScheduleStatus::kUpcoming && MayWatch(*schedule)) {
      add(schedule->start_time, 30, Text::ScheduleBeginsSoon, *schedule);
      add(schedule->start_time, 10, Text::ScheduleBeginsSoon, *schedule);
    } else if (schedule->IsLive() && MayWatch(*schedule)) {
      add(EndOf(*schedule), 10, Text::ScheduleEndsSoon, *schedule);
    }
  }
  host_.remind(std::move(reminders));
}

void GameCenter::CheckLiveSchedules() {
  constexpr int kWarnedBefore = 10 * kMinute;
  const std::tm now = LocalTimeNow();
  // Goes through a snapshot, so that the list can change while events are posted.
  for (const RefPtr<Schedule>& schedule : schedules.Snapshot()) {
    if (!schedule->IsLive() || !MayWatch(*schedule)) continue;
    const std::tm end = EndOf(*schedule);
    // For a class that ends at 16:00, the warning comes after 15:50 and the closing after 16:00.
    // Each happens once, because of end_warned and because a recorded class is skipped above.
    if (IsEarlier(end, now)) {
      schedule->status = ScheduleStatus::kRecorded;
      PostEvent(UIEventId::kScheduleStatusChanged, 1, schedule);
      PostEvent(UIEventId::kPlayerWindowChanged, kPlayerToBeStopped);
      const RefPtr<Channel> channel = channels.FindById(schedule->channel_id);
      // Everybody's copy is closed locally, but only a manager's app reports it to the server.
      if (channel->IsManagedByUser()) setScheduleStatus(*schedule, ScheduleStatus::kRecorded);
    } else if (!schedule->end_warned && IsEarlier(AddSeconds(end, -kWarnedBefore), now)) {
      schedule->end_warned = true;
      WarnOfEnd(*schedule);
    }
  }
}

// A notice in the class's room, from the owner of the channel. Nobody else gets it from here.
void GameCenter::WarnOfEnd(const Schedule& schedule) {
  const RefPtr<ChatSession> room = FindScheduleChatSession(schedule.id);
  const RefPtr<Channel> channel = channels.FindById(schedule.channel_id);
  if (!room || !channel) return;
  const auto notice = MakeRef<Chat>(room->channel_id);
  notice->is_local = true;
  notice->sender = GetUserLite(channel->creator, channel->id);
  notice->text = GetText(Text::ScheduleEndsSoon, schedule.name, 10);
  notice->display_text = notice->text;
  notice->create_time = LocalTimeNow();
  // In place right behind the last chat, without a place of its own in the count.
  const RefPtr<Chat> last = room->chat_list.At(room->chat_list.size() - 1);
  // The added space keeps this id apart from that of the last chat: "57" becomes "57 ".
  notice->id = last ? last->id + " " : "";
  notice->seq = room->last_chat_seq;
  room->AddChat(notice);
  PostEvent(UIEventId::kChatListChanged, 1, room);
}

}  // namespace quorli
