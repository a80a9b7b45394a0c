#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/backend/records/chat.h"
#include "app/backend/records/schedule.h"
#include "app/backend/records/server_time.h"
#include "kit/base/date_time.h"
#include "kit/base/text_table.h"
#include "messenger/buddy_chat_client.h"

namespace quorli {
namespace {

using enum UIEventId;

constexpr int kMinute = 60;
constexpr int kHour = 60 * kMinute;

std::tm EndOf(const Schedule& schedule) {
  return AddSeconds(schedule.start_time, int64_t{schedule.hours} * kHour);
}

}  // namespace

CallHandle GameCenter::getScheduleList(const Channel* channel) {
  const float seconds = schedules.countdown;
  const CallHandle call = Fill(schedules, {"getScheduleList", kMember, kScheduleListChanged},
                               {ApiParam::IfAny("channel_sn", channel ? channel->id : "")},
                               [this](Answer& answer) { TakeSchedules(answer); });
  if (channel) schedules.countdown = seconds;  // the others aren't put off by it
  return call;
}

void GameCenter::TakeSchedules(const Answer& answer) {
  struct Known {
    RefPtr<Schedule> schedule;
    ScheduleStatus status;
    std::string stream;
  };
  const auto stream_of = [](const Schedule& schedule) {
    return schedule.stream_state + ' ' + schedule.video_url;
  };
  std::vector<Known> known;
  for (const RefPtr<Schedule>& schedule : schedules) {
    known.push_back({schedule, schedule->status, stream_of(*schedule)});
  }
  schedules.MergeFromNode(answer.node, "list", /*keep=*/false);
  // The list of one channel says nothing about the others.
  const std::string& asked = answer.Sent("channel_sn");
  for (const auto& [schedule, status, stream] : known) {
    const bool is_elsewhere = !asked.empty() && schedule->channel_id != asked;
    if (is_elsewhere && !schedules.FindById(schedule->id)) schedules.Add(schedule);
  }
  SortAndLinkSchedules();
  RefreshScheduleReminders();

  // Its relay may have been missed.
  for (const auto& [schedule, status, stream] : known) {
    const bool has_ended_here = status == ScheduleStatus::kRecorded && schedule->IsLive() &&
                                IsEarlier(EndOf(*schedule), LocalTimeNow()) &&
                                !(schedule->channel && schedule->channel->IsManagedByUser());
    if (has_ended_here) schedule->status = status;
    if (schedule->status != status) {
      TellScheduleStatus(schedule);
    } else if (stream_of(*schedule) != stream) {
      PostEvent(kLiveStreamChanged, kRelayedChange, schedule);
    }
  }
}

void GameCenter::TellScheduleStatus(const RefPtr<Schedule>& schedule) {
  chat_sessions.MakeDue();  // the class's room comes and goes with it
  if (schedule->status == ScheduleStatus::kRecorded) {
    PostEvent(kPlayerWindowChanged, kPlayerToBeStopped);
  }
  PostEvent(kScheduleStatusChanged, 1, schedule);
}

// Also of a channel that the user doesn't have; it comes along.
CallHandle GameCenter::getSchedule(const std::string& schedule_id) {
  return Ask({"getSchedule", kMember, kScheduleAnswered}, {{"schedule_sn", schedule_id}},
             [this](Answer& answer) {
               const DocNode* node = answer.node.Find("schedule");
               if (!node) return;
               const RefPtr<Schedule> schedule = schedules.Take(*node);
               if (const DocNode* room = answer.node.Find("session")) TakeSession(*room);
               SortAndLinkSchedules();
               if (schedule->room) messenger_->JoinSession(schedule->room->id);
               const DocNode* channel = answer.node.Find("channel");
               if (!schedule->channel && channel) {
                 schedule->channel = MakeRef<Channel>();
                 schedule->channel->ReadNode(*channel);
               }
               answer.data = schedule;
             });
}

CallHandle GameCenter::submitSchedule(const Schedule& draft) {
  if (submission_ || draft.name.empty()) return {};
  const auto send = [=, this](const std::string& id) {
    return Submit({"submitSchedule", kMember | kBusy, kSubmitScheduleAnswered},
                  {{"channel_sn", draft.channel_id},
                   {"schedule_sn", id},
                   {"name", draft.name},
                   {"text", draft.text},
                   {"speaker", draft.speaker},
                   {"theme", draft.theme},
                   {"start_time", draft.start_time},
                   {"book_time", draft.book_time},
                   {"price", draft.price},
                   {"est_hours", draft.est_hours},
                   {"subscriber_only", draft.subscriber_only},
                   {"material_sharable", draft.material_sharable},
                   {"valid_days", draft.valid_days}},
                  [this](Answer& answer) {
                    const DocNode* node = answer.node.Find("schedule");
                    if (!node) return;
                    const RefPtr<Schedule> schedule = schedules.Take(*node);
                    SortAndLinkSchedules();
                    RefreshScheduleReminders();
                    DocNode body("schedule");
                    schedule->WriteNode(body, kRelayed);
                    RelaySchedule(*schedule, RelayType::kSchedule, body);
                  });
  };
  const auto is_same = [name = draft.name, channel = draft.channel_id](const Schedule& other) {
    return other.channel_id == channel && other.name == name;
  };
  return attempts_.Make(draft.id,
                        {"class " + draft.channel_id + ' ' + draft.name,
                         [this] { return getScheduleList(nullptr); }, FindNew(schedules, is_same)},
                        send);
}

CallHandle GameCenter::setScheduleStatus(const Schedule& schedule, ScheduleStatus status) {
  return Ask(
      {"setScheduleStatus", kMember | kBusy, kScheduleStatusChanged},
      {{"channel_sn", schedule.channel_id}, {"schedule_sn", schedule.id}, {"status", status}},
      [=, this](Answer& answer) {
        const RefPtr<Schedule> known = schedules.FindById(answer.Sent("schedule_sn"));
        if (known && channels.FindById(known->channel_id)) {
          known->status = status;
          schedules.MarkChanged();
          chat_sessions.MakeDue();
          const DocNode* const start = answer.node.Find("start_time");
          if (status == ScheduleStatus::kLive && start) {
            known->start_time = ReadServerTime(start->value());
          }
          known->ReadLiveStream(answer.node);
          DocNode body("schedule");
          body.WriteField("status", status);
          RelaySchedule(*known, RelayType::kSchedule, body);
          answer.data = known;
        }
        if (const DocNode* session = answer.node.Find("session")) TakeSession(*session);
        SortAndLinkSchedules();
        RefreshScheduleReminders();
      });
}

// To the members of the class's channel.
void GameCenter::RelaySchedule(const Schedule& schedule, RelayType type, DocNode& body) {
  body.WriteField("schedule_sn", schedule.id);
  body.WriteField("channel_sn", schedule.channel_id);
  RelayToChannel(schedule.channel_id, type, body);
}

void GameCenter::RefreshScheduleReminders() {
  if (!host_.remind) return;
  if (otp_.empty()) return host_.remind({});  // nobody is signed in
  constexpr size_t kMaxReminders = 20;
  const std::tm now = LocalTimeNow();
  std::vector<Reminder> reminders;
  const auto add = [&](const std::tm& when, int minutes, TextId<2> text, const Schedule& schedule) {
    const std::tm time = AddSeconds(when, -minutes * kMinute);
    if (IsEarlier(now, time)) {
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
  std::ranges::stable_sort(reminders, IsEarlier, &Reminder::time);
  if (reminders.size() > kMaxReminders) reminders.resize(kMaxReminders);
  host_.remind(std::move(reminders));
}

void GameCenter::CheckLiveSchedules() {
  constexpr int kWarnedBefore = 10 * kMinute;
  const std::tm now = LocalTimeNow();
  for (const RefPtr<Schedule>& schedule : schedules.Snapshot()) {
    if (!schedule->IsLive() || !MayWatch(*schedule)) continue;
    const std::tm end = EndOf(*schedule);
    if (IsEarlier(end, now)) {
      schedule->status = ScheduleStatus::kRecorded;
      TellScheduleStatus(schedule);
      const RefPtr<Channel> channel = channels.FindById(schedule->channel_id);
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
  notice->id = last ? last->id + " " : "";
  notice->seq = room->last_chat_seq;
  room->AddChat(notice);
  PostEvent(kChatListChanged, 1, room);
}

}  // namespace quorli
