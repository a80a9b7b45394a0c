#pragma once

#include <ctime>
#include <string>

#include "app/backend/records/schedule.h"
#include "kit/graphics/color.h"

namespace quorli {

// "2025年7月12日", or "未定" for a date that isn't set.
std::string FormatScheduleDate(const std::tm& time);
// "下午8:05"
std::string FormatScheduleTime(const std::tm& time);
// Both, with a blank between them.
std::string FormatScheduleMoment(const std::tm& time);

struct StatusCaption {
  std::string text;  // empty for a class that is simply open for signing up
  Color color;
};
StatusCaption ScheduleStatusCaption(const Schedule& schedule);

// How long it is until the class begins.
std::string ScheduleCountdownCaption(const Schedule& schedule, const std::tm& now);

// A message in markup that links to the class.
std::string ScheduleShareText(const Schedule& schedule);

// A free class needs no ticket beforehand: the user gets one on the way in.
bool NeedsNoSignup(const Channel& channel, const Schedule& schedule);

// Whether the user had a ticket for the recording, and its days are over.
bool HasTicketExpired(const Schedule& schedule);

}  // namespace quorli
