#pragma once

#include <string>

#include "app/backend/records/schedule.h"
#include "app/core/screen/custom_ui.h"
#include "app/core/screen/lazy_screen.h"

namespace quorli {

class LiveScheduleEditUI;
class ScheduleEditBase;
class ScheduleEditUI;
enum class LiveType;

// Opens the page of a class. Any screen can have one.
class ClassDoor {
 public:
  explicit ClassDoor(CustomUI& screen) : screen_(screen), editor_(screen), live_editor_(screen) {}

  // Without a schedule, a new class is planned.
  void Open(const RefPtr<Channel>& channel, const RefPtr<Schedule>& schedule);
  // The same, but inside a hosting program on the smaller page of live classes.
  void OpenForHost(const RefPtr<Channel>& channel, const RefPtr<Schedule>& schedule);
  // Fetches the class first, so it may be one that the store doesn't know.
  void OpenById(const std::string& schedule_id);
  // Returns whether it is a link to a class, as ScheduleShareText makes them.
  bool OpenLink(const std::string& link);
  void PlanLiveClass(const RefPtr<Channel>& channel, LiveType type);

 private:
  void Show(ScheduleEditBase& editor, const RefPtr<Channel>& channel,
            const RefPtr<Schedule>& schedule);

  CustomUI& screen_;
  LazyScreen<ScheduleEditUI> editor_;
  LazyScreen<LiveScheduleEditUI> live_editor_;
};

}  // namespace quorli
