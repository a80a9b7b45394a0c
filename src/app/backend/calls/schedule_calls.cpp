/*
 * Fetches, submits and changes the schedules of classes, and brings the answers into the one list
 * that the store shares. Handlers first take what the answer holds, then sort and link the
 * schedules, because links to rooms and channels are read afterwards. Changes made by this user
 * are also relayed to others, with a body built after the stored schedule has been updated.
 * Fetching the list compares it with what was known before, so that screens hear of changes that
 * no relay told them about.
 */
#include "app/backend/calls/schedule_calls.h"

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
#include "platform/service.h"

namespace quorli {
namespace {

using enum UIEventId;

// Works in four steps: note the old state, merge the answer, put back what the answer didn't
// cover, then compare. The order matters, since after the merge the old values are gone.
void TakeSchedules(GameCenter& store, const Answer& answer) {
  struct Known {
    // The pointer keeps a schedule alive even if the merge drops it from the list. Status and
    // stream are copies, because the merge can change the schedule itself.
    RefPtr<Schedule> schedule;
    ScheduleStatus status;
    std::string stream;
  };
  const auto stream_of = [](const Schedule& schedule) {
    // Joins both values into one text, so a change of either shows in a single comparison. A
    // stream that stays "started" but gains a URL counts as changed.
    return schedule.stream_state + ' ' + schedule.video_url;
  };
  std::vector<Known> known;
  for (const RefPtr<Schedule>& schedule : store.schedules) {
    known.push_back({schedule, schedule->status, stream_of(*schedule)});
  }
  store.schedules.MergeFromNode(answer.node, "list", /*keep=*/false);
  // The list of one channel says nothing about the others.
  const std::string& asked = answer.Sent("channel_sn");
  for (const auto& [schedule, status, stream] : known) {
    // If channel 7 was asked for, a schedule of channel 9 that the merge dropped is added again,
    // while one of channel 7 stays away. If no channel was sent, the answer covers all of them and
    // nothing is put back.
    const bool is_elsewhere = !asked.empty() && schedule->channel_id != asked;
    if (is_elsewhere && !store.schedules.FindById(schedule->id)) store.schedules.Add(schedule);
  }
  // Comes after the loop, so that schedules put back are sorted and linked too, and before the
  // next one, which reads their channels.
  store.SortAndLinkSchedules();
  store.RefreshScheduleReminders();

  // Tells the screens of changes whose relay may have been missed.
  for (const auto& [schedule, status, stream] : known) {
    // A class recorded here stays recorded if the answer still calls it live after its end, unless
    // the user manages the channel. With an end at 10:00 and a server time of 10:05, the old
    // status is restored before the comparison, so no status change is told.
    const bool has_ended_here = status == ScheduleStatus::kRecorded && schedule->IsLive() &&
                                IsEarlier(schedule->GetEndTime(), store.GetServerNow()) &&
                                !(schedule->channel && schedule->channel->IsManagedByUser());
    if (has_ended_here) schedule->status = status;
    // At most one of the two is told for a schedule: a new status goes first, and a new stream
    // counts only if the status is the same.
    if (schedule->status != status) {
      store.TellScheduleStatus(schedule);
    } else if (stream_of(*schedule) != stream) {
      PostServiceEvent(kLiveStreamChanged, kRelayedChange, schedule);
    }
  }
}

}  // namespace

// Null asks for the schedules of all channels. The handler learns from the sent channel_sn which
// of the two it was.
CallHandle getScheduleList(GameCenter& store, const Channel* channel) {
  // Read before Fill, so that a call for one channel can restore it. After a call for all, the
  // countdown stays as Fill left it.
  const float seconds = store.schedules.countdown;
  const CallHandle call =
      store.Fill(store.schedules, {"getScheduleList", kMember, kScheduleListChanged},
                 {ApiParam::IfAny("channel_sn", channel ? channel->id : "")},
                 [&store](Answer& answer) { TakeSchedules(store, answer); });
  if (channel) store.schedules.countdown = seconds;  // the others aren't put off by it
  return call;
}

// Also of a channel that the user doesn't have; it comes along.
CallHandle getSchedule(GameCenter& store, const std::string& schedule_id) {
  return store.Ask({"getSchedule", kMember, kScheduleAnswered}, {{"schedule_sn", schedule_id}},
                   [&store](Answer& answer) {
                     const DocNode* node = answer.node.Find("schedule");
                     // Without a schedule in the answer nothing is stored, and answer.data isn't
                     // set.
                     if (!node) return;
                     const RefPtr<Schedule> schedule = store.schedules.Take(*node);
                     // The room has to be in the store before the schedules are linked, because
                     // schedule->room is used right after that.
                     if (const DocNode* room = answer.node.Find("session")) {
                       store.TakeSession(*room);
                     }
                     store.SortAndLinkSchedules();
                     if (schedule->room) store.JoinRoom(*schedule->room);
                     const DocNode* channel = answer.node.Find("channel");
                     // Used only if linking found no channel. This one hangs on the schedule alone
                     // and isn't added to store.channels, so setScheduleStatus won't find it
                     // there.
                     if (!schedule->channel && channel) {
                       schedule->channel = MakeRef<Channel>();
                       schedule->channel->ReadNode(*channel);
                     }
                     answer.data = schedule;
                   });
}

CallHandle submitSchedule(GameCenter& store, const Schedule& draft) {
  // Gives an empty handle and sends nothing while another submission is running or if the draft
  // has no name.
  if (store.IsSubmitting() || draft.name.empty()) return {};
  return store.Submit({"submitSchedule", kMember | kChange, kSubmitScheduleAnswered},
                      {{"channel_sn", draft.channel_id},
                       {"schedule_sn", draft.id},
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
                      [&store](Answer& answer) {
                        const DocNode* node = answer.node.Find("schedule");
                        if (!node) return;
                        const RefPtr<Schedule> schedule = store.schedules.Take(*node);
                        store.SortAndLinkSchedules();
                        store.RefreshScheduleReminders();
                        // The relay is written from the stored schedule, thus from what the server
                        // answered and not from the draft.
                        DocNode body("schedule");
                        schedule->WriteNode(body, kRelayed);
                        store.RelaySchedule(*schedule, RelayType::kSchedule, body);
                      });
}

// The local status changes when the answer arrives, not when the call is made.
CallHandle setScheduleStatus(GameCenter& store, const Schedule& schedule, ScheduleStatus status) {
  return store.Ask(
      {"setScheduleStatus", kMember | kChange, kScheduleStatusChanged},
      {{"channel_sn", schedule.channel_id}, {"schedule_sn", schedule.id}, {"status", status}},
      [=, &store](Answer& answer) {
        // Looked up again by the id that was sent, since the caller's schedule may be gone by now.
        const RefPtr<Schedule> known = store.schedules.FindById(answer.Sent("schedule_sn"));
        // Without a known schedule in a known channel there is no local change, no relay and no
        // answer.data. The session below is taken all the same.
        if (known && store.channels.FindById(known->channel_id)) {
          known->status = status;
          store.schedules.MarkChanged();
          store.chat_sessions.MakeDue();
          // The pairs hold pointers, so writing *time changes the schedule itself. Times are
          // replaced only when the class goes live, and one that the answer lacks stays as it was.
          for (const auto& [name, time] : {std::pair("start_time", &known->start_time),
                                           std::pair("book_time", &known->book_time)}) {
            const DocNode* const node = answer.node.Find(name);
            if (status == ScheduleStatus::kLive && node) *time = ReadServerTime(node->value());
          }
          known->ReadLiveStream(answer.node);
          DocNode body("schedule");
          body.WriteField("status", status);
          store.RelaySchedule(*known, RelayType::kSchedule, body);
          answer.data = known;
        }
        // Taken before linking, as in getSchedule.
        if (const DocNode* session = answer.node.Find("session")) store.TakeSession(*session);
        store.SortAndLinkSchedules();
        store.RefreshScheduleReminders();
      });
}

}  // namespace quorli
