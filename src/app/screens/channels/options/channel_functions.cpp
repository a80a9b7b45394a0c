/*
 * Works out which functions a channel's menu offers, from the channel, the open session and the
 * user's role. Either argument may be null, and the conditions are built so that a missing one
 * switches off what depends on it. Each rule pairs a function with its condition, and the result
 * keeps the order of that table.
 */
#include "app/screens/channels/options/channel_functions.h"

#include "app/backend/game_center.h"
#include "app/backend/records/schedule.h"

namespace quorli {

std::vector<ChannelFunction> GetChannelFunctions(const Channel* channel,
                                                 const ChatSession* session) {
  using enum ChannelFunction;
  const GameCenter& store = *GetGameCenter();
  const bool is_class_room = session && session->type == SessionType::kScheduleRoom;
  const bool is_room = channel && session && !is_class_room;
  const bool is_group_room = is_room && session->type == SessionType::kChannelRoom;
  const bool manages = channel && channel->IsManagedByUser();
  const bool may_browse = !channel || (!is_class_room && !channel->NeedsPayment());
  // May stay null even in a class room, if the store does not hold the schedule; the class
  // functions then drop out.
  const RefPtr<Schedule> schedule =
      is_class_room ? store.schedules.FindById(session->schedule_id) : nullptr;
  // Relies on the order of the enum: statuses after kLive no longer count as current.
  const bool is_current = schedule && schedule->status <= ScheduleStatus::kLive;
  const bool has_video = is_current && !schedule->video_url.empty();

  const std::pair<ChannelFunction, bool> rules[] = {
      {kPosts, is_room},
      {kBookmarks, may_browse},
      {kSchedules, is_room},
      {kShare, is_room && channel->review_status == ReviewStatus::kApproved},
      {kPictures, may_browse},
      {kFiles, may_browse && !session},
      {kWatch, has_video},
      {kStopStream, has_video && manages},
      {kStartStream, is_current && !has_video && manages},
      {kStartClass, schedule && schedule->status == ScheduleStatus::kUpcoming && manages},
      {kEndClass, schedule && schedule->IsLive() && manages},
      {kMaterials, schedule != nullptr},
      {kMute, session && manages && (!schedule || is_current)},
      {kQuizRanks, is_group_room},
      {kVotes, is_group_room},
      {kTopics, is_group_room},
      {kStudyCards, is_room},
  };
  std::vector<ChannelFunction> functions;
  for (const auto& [function, holds] : rules) {
    // The store's mask has the last word, with one bit for each function. A mask of 5, binary 101,
    // lets through only the functions numbered 0 and 2.
    if (holds && store.function_mask >> static_cast<int>(function) & 1)
      functions.push_back(function);
  }
  return functions;
}

}  // namespace quorli
