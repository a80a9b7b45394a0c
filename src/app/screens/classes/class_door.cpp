#include "app/screens/classes/class_door.h"

#include "app/backend/calls/schedule_calls.h"
#include "app/backend/game_center.h"
#include "app/screens/classes/editor/live_schedule_edit_ui.h"
#include "app/screens/classes/editor/schedule_edit_ui.h"
#include "app/screens/kept/kept_taps.h"
#include "texts/classes.h"

namespace quorli {

void ClassDoor::Open(const RefPtr<Channel>& channel, const RefPtr<Schedule>& schedule) {
  Show(*editor_, channel, schedule);
}

void ClassDoor::OpenForHost(const RefPtr<Channel>& channel, const RefPtr<Schedule>& schedule) {
  if (!GetGameCenter()->hosted) return Open(channel, schedule);
  Show(*live_editor_, channel, schedule);
}

void ClassDoor::OpenById(const std::string& schedule_id) {
  screen_.Await(getSchedule(*GetGameCenter(), schedule_id), [=, this](const Reply& reply) {
    const RefPtr<Schedule> schedule = GetGameCenter()->schedules.FindById(schedule_id);
    if (!schedule || !schedule->channel) {
      return screen_.ShowNotice(reply.answered() ? Text::ClassIsGone : Text::Offline);
    }
    Open(schedule->channel, schedule);
  });
}

bool ClassDoor::OpenLink(const std::string& link) {
  constexpr std::string_view kScheme = "sch:";
  if (!link.starts_with(kScheme)) return false;
  OpenById(link.substr(kScheme.size()));
  return true;
}

LinkOpener MakeClassLinkOpener(CustomUI& screen) {
  return [door = std::make_shared<ClassDoor>(screen)](const std::string& link) {
    return door->OpenLink(link);
  };
}

void ClassDoor::PlanLiveClass(const RefPtr<Channel>& channel, LiveType type) {
  live_editor_->SetChannel(channel);
  live_editor_->NewSchedule(type);
  screen_.SlideOutTo(*live_editor_);
}

void ClassDoor::Show(ScheduleEditBase& editor, const RefPtr<Channel>& channel,
                     const RefPtr<Schedule>& schedule) {
  editor.SetChannel(channel);
  editor.SetSchedule(schedule);
  screen_.SlideOutTo(editor);
}

}  // namespace quorli
