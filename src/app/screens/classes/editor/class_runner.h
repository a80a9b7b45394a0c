#pragma once

#include <functional>

#include "app/backend/records/schedule.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"
#include "app/screens/chat/session/class_chat.h"
#include "app/screens/classes/editor/live_type_select_ui.h"

namespace quorli {

class LiveSelectUI;
class TalkRoomUI;

// Why a class has kept its status.
ScreenText ExplainStatusRefusal(const Reply& reply);
// Ends or cancels a class, and closes its audio room once the server has agreed.
void EndClass(CustomUI& screen, const Schedule& schedule, ScheduleStatus status);
void AskToEndClass(CustomUI& screen, const RefPtr<Schedule>& schedule);
// Runs `start`. If the class's time is more than an hour away, the user is asked first.
void StartClass(CustomUI& screen, const Schedule& schedule, std::function<void()> start);

// The part of a class's page that prepares, starts and enters the class. The page hears of a new
// status as everybody does, by kScheduleStatusChanged.
class ClassRunner {
 public:
  explicit ClassRunner(CustomUI& screen);

  void SetClass(const RefPtr<Channel>& channel, const RefPtr<Schedule>& schedule);
  // `status` is kLive to start the class, and kUpcoming to prepare it. The first time the class is
  // set up for its type; the manager is asked when that is kNone.
  void Start(ScheduleStatus status, LiveType type);
  // Leads into the audio room, or else the class's chat, and uses the ticket.
  void Enter();

 private:
  void SetUp(LiveType type, ScheduleStatus status);
  void SetStatus(ScheduleStatus status);
  void GoIn();
  bool AttendWithoutRoom();

  void WhenDone(const CallHandle& call, std::function<void()> action);
  void CreateAudioRoom(std::function<void()> then);
  void EnterAudioRoom();
  void OpenTalkRoom();

  CustomUI& screen_;
  RefPtr<Channel> channel_;
  RefPtr<Schedule> schedule_;

  ClassChat chat_;
  LazyScreen<LiveTypeSelectUI> type_choice_;
  LazyScreen<LiveSelectUI> broadcast_choice_;
  LazyScreen<TalkRoomUI> talk_room_;
};

}  // namespace quorli
