/*
 * Declares the calls that fetch and submit schedules and change their status; their effects on the
 * store come with the answers.
 */
#pragma once

#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

// Classes: all, or those of a channel.
CallHandle getScheduleList(GameCenter& store, const Channel* channel);
CallHandle getSchedule(GameCenter& store, const std::string& schedule_id);
// Gives an empty handle if the draft has no name.
CallHandle submitSchedule(GameCenter& store, const Schedule& draft);
CallHandle setScheduleStatus(GameCenter& store, const Schedule& schedule, ScheduleStatus status);

}  // namespace quorli
