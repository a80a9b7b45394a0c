// Classes as time goes by: when to remind the user of them, and that they end.

#include <algorithm>
#include <utility>
#include <vector>

#include "app/backend/calls/schedule_calls.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "kit/base/date_time.h"
#include "kit/base/text_table.h"
#include "platform/service.h"

namespace quorli {
namespace {

using enum UIEventId;

constexpr int kMinute = 60;

}  // namespace

void GameCenter::TellScheduleStatus(const RefPtr<Schedule>& schedule) {
  chat_sessions.MakeDue();  // the class's room comes and goes with it
  if (schedule->status == ScheduleStatus::kRecorded) {
    PostServiceEvent(kPlayerWindowChanged, kPlayerToBeStopped);
  }
  PostServiceEvent(kScheduleStatusChanged, 1, schedule);
}

void GameCenter::RefreshScheduleReminders() {
  if (!host_.remind) return;
  if (otp_.empty()) return host_.remind({});  // nobody is signed in
  const std::tm now = LocalTimeNow();
  // What was saved may have changed since the program ended.
  const bool are_from_server = IsTimeSet(schedules.answer_time);
  std::vector<Reminder> reminders;
  // So many minutes before that time. Whoever starts the program or signs up later is reminded at
  // once, until the next reminder is due.
  const auto add = [&](const std::tm& when, int minutes, int until, TextId<2> text,
                       const Schedule& schedule) {
    const double left = SecondsBetween(when, now);
    const bool is_past = left <= minutes * kMinute;
    if (left <= until * kMinute || (is_past && !are_from_server)) return;
    const auto minutes_left = static_cast<int>(std::clamp(left / kMinute, 1.0, double(minutes)));
    reminders.push_back({AddSeconds(when, -minutes * kMinute),
                         GetText(text, schedule.name, minutes_left), schedule.id});
  };
  for (const RefPtr<Schedule>& schedule : schedules) {
    if (schedule->status == ScheduleStatus::kUpcoming && MayWatch(*schedule)) {
      add(schedule->start_time, 30, 10, Text::ScheduleBeginsSoon, *schedule);
      add(schedule->start_time, 10, 0, Text::ScheduleBeginsSoon, *schedule);
    } else if (schedule->IsLive() && MayWatch(*schedule)) {
      add(schedule->GetEndTime(), 10, 0, Text::ScheduleEndsSoon, *schedule);
    }
  }
  std::ranges::stable_sort(reminders, IsEarlier, &Reminder::time);
  if (reminders.size() > Reminder::kMaxCount) reminders.resize(Reminder::kMaxCount);
  host_.remind(std::move(reminders));
}

void GameCenter::CheckLiveSchedules() {
  constexpr int kWarnedBefore = 10 * kMinute;
  const std::tm now = GetServerNow();  // a manager's program ends the class for everybody
  for (const RefPtr<Schedule>& schedule : schedules.Snapshot()) {
    if (!schedule->IsLive() || !MayWatch(*schedule)) continue;
    const std::tm end = schedule->GetEndTime();
    if (IsEarlier(end, now)) {
      schedule->status = ScheduleStatus::kRecorded;
      TellScheduleStatus(schedule);
      const RefPtr<Channel> channel = channels.FindById(schedule->channel_id);
      if (channel && channel->IsManagedByUser()) {
        setScheduleStatus(*this, *schedule, ScheduleStatus::kRecorded);
      }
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
  notice->id = last ? last->id + " " : "";
  notice->seq = last ? last->seq : room->last_chat_seq;
  room->AddChat(notice);
  PostServiceEvent(kChatListChanged, 1, room);
}

}  // namespace quorli
