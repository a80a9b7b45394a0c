/*
 * Turns the times and the state of a class into texts for the user, and answers two questions
 * about signing up and tickets. The functions keep no state of their own. Those that depend on the
 * user's ticket look it up in the GameCenter at each call, so their results can change while the
 * schedule stays the same.
 */
#include "app/screens/classes/schedule_captions.h"

#include "app/backend/date_text.h"
#include "app/backend/game_center.h"
#include "app/backend/records/channel.h"
#include "app/core/markup_links.h"
#include "kit/base/date_time.h"
#include "kit/base/text_table.h"
#include "kit/ui/look.h"
#include "texts/classes.h"

namespace quorli {

std::string FormatScheduleDate(const std::tm& time) {
  if (!IsTimeSet(time) || time.tm_mday < 0) return GetText(Text::DateOpen);
  return FormatDay(Text::LongDate, time);
}

std::string FormatScheduleTime(const std::tm& time) {
  // Midnight's hour is written as 12 and not as 0.
  return FormatTimeOfDay(time, /*midnight=*/12);
}

std::string FormatScheduleMoment(const std::tm& time) {
  // A date that isn't set still gets a time after it.
  return FormatScheduleDate(time) + " " + FormatScheduleTime(time);
}

StatusCaption ScheduleStatusCaption(const Schedule& schedule) {
  switch (schedule.status) {
    case ScheduleStatus::kUpcoming:
      // The ticket is looked at first, so a booked class says so even after booking is over.
      if (GetGameCenter()->FindScheduleTicket(&schedule)) {
        return {GetText(Text::ClassIsBooked), look::kPrimary};
      }
      return {schedule.IsBookable() ? "" : GetText(Text::ClassBookingIsOver), look::kMuted};
    case ScheduleStatus::kLive: {
      // A live class without an audio room or a video address is merely running, with nothing to
      // tune in to.
      const bool is_on_air = !schedule.audio_room_id.empty() || !schedule.video_url.empty();
      return {GetText(is_on_air ? Text::ClassIsOnAir : Text::ClassIsRunning), look::kBadge};
    }
    case ScheduleStatus::kRecorded:
      return {GetText(Text::ClassIsOver), look::kMuted};
    case ScheduleStatus::kClosed:
      return {GetText(Text::ClassIsCancelled), look::kMuted};
  }
  // Reached only by a status outside the enumerators above.
  return {};
}

std::string ScheduleCountdownCaption(const Schedule& schedule, const std::tm& now) {
  constexpr int64_t kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;
  const auto seconds = static_cast<int64_t>(SecondsBetween(schedule.start_time, now));
  // Also covers a start that has already passed, where the difference is negative.
  if (seconds < kMinute) return GetText(Text::ClassBeginsNow);
  if (seconds < kHour) {
    return GetText(Text::ClassBeginsInMinutes, static_cast<int>(seconds / kMinute));
  }
  // 93784 seconds give 1 day and 2 hours, and the rest is dropped. 7384 seconds give 2 hours and 3
  // minutes.
  const auto hours = static_cast<int>(seconds % kDay / kHour);
  if (seconds >= kDay)
    return GetText(Text::ClassBeginsInDays, static_cast<int>(seconds / kDay), hours);
  return GetText(Text::ClassBeginsInHours, hours, static_cast<int>(seconds % kHour / kMinute));
}

std::string ScheduleShareText(const Schedule& schedule) {
  // Name, speaker and id are escaped because the text is markup, where a "<" in a name would be
  // read as a tag.
  return GetText(Text::SharedClass, EscapeHtml(schedule.name), EscapeHtml(schedule.speaker),
                 FormatScheduleMoment(schedule.start_time), "", EscapeHtml(schedule.id),
                 GetText(Text::LookAtClass));
}

bool NeedsNoSignup(const Channel& channel, const Schedule& schedule) {
  // A class for subscribers still counts if the channel asks no payment.
  return schedule.IsFree() && !schedule.HasDeadline() && schedule.IsBookable() &&
         !(schedule.subscriber_only && channel.NeedsPayment());
}

bool HasTicketExpired(const Schedule& schedule) {
  const RefPtr<ScheduleTicket> ticket = GetGameCenter()->FindScheduleTicket(&schedule);
  // False also for a user who never had a ticket, so it doesn't show that there is a valid one.
  return ticket && ticket->IsExpired(schedule);
}

}  // namespace quorli
