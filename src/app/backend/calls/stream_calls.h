/*
 * Declares the calls that set a class's stream status and its audio room; both update the stored
 * schedule and relay the change.
 */
#pragma once

#include <string>

#include "app/backend/records/names.h"
#include "kit/base/tasks/call_handle.h"

namespace quorli {

class GameCenter;

CallHandle setLiveStreamStatus(GameCenter& store, const Schedule& schedule, bool on,
                               const std::string& play_url);
CallHandle setScheduleAudioRoom(GameCenter& store, const Schedule& schedule,
                                const std::string& audio_room_id);

}  // namespace quorli
